// Finds, loads and installs a newer file of the application. What it installs bears the signature of
// the application's maker over the file's name and content; who delivers it is no matter of trust.
import { spawn } from "node:child_process";
import { createHash, createPublicKey, verify } from "node:crypto";
import {
  accessSync,
  chmodSync,
  constants,
  createReadStream,
  createWriteStream,
  existsSync,
  lstatSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import type { MainMessageKey } from "../../i18n/main/i18n-main";
import { fetchLimited, readLimited } from "../../shell/main/fetch-limited";
import { putLink } from "./appimage-desktop";
import { getReleaseFeed } from "./release-address";

/** Set by the build: the public half of the maker's key, empty in a build that never updates itself. */
declare const APPLICATION_UPDATE_KEY: string;

export interface Offer {
  version: string;
  /** Of the file; the signature covers it, so no older file can pass for this version. */
  name: string;
  url: string;
  size: number;
  signature: Buffer;
}

const FEED_BYTES = 1024 * 1024;
const FEED_TIME = 8000;
const SIGNATURE_BYTES = 1024;
/** A slow line may take hours. */
const DOWNLOAD_TIME = 12 * 60 * 60_000;
const LARGEST_FILE = 1024 ** 3;
const ARCHITECTURE = process.arch === "arm64" ? "aarch64" : "x86_64";
/** While it is being loaded, its name tells by which process. */
const LOADED = /^\.Vrelka-Wiki-[\d.]+-\w+\.AppImage(?:\.(\d+))?\.part$/;

/** Why this run can't update itself; null when it can. */
export function findObstacle(appImage = process.env.APPIMAGE): MainMessageKey | null {
  if (!appImage) return "err.update.noAppImage";
  try {
    accessSync(dirname(appImage), constants.W_OK);
  } catch {
    return "err.update.lockedFolder";
  }
  if (!getReleaseFeed("latest")) return "err.update.noFeed";
  if (!APPLICATION_UPDATE_KEY) return "err.update.noKey";
  return null;
}

/** The published version when it is newer than `current` and there is a signed file for this machine. */
export async function findUpdate(current: string): Promise<Offer | null> {
  const feed = getReleaseFeed("latest") ?? "";
  const answer = await fetchLimited(feed, { maxBytes: FEED_BYTES, timeoutMs: FEED_TIME });
  const release: unknown = JSON.parse(answer.toString("utf8"));
  if (!isRecord(release) || release.draft === true || release.prerelease === true) return null;
  // Nothing but three numbers, which also keeps everything else out of the file's name.
  const [, version] = /^v?(\d{1,6}\.\d{1,6}\.\d{1,6})$/.exec(String(release.tag_name)) ?? [];
  if (!version || compareVersions(version, current) <= 0) return null;

  const name = `Vrelka-Wiki-${version}-${ARCHITECTURE}.AppImage`;
  const assets = Array.isArray(release.assets) ? release.assets.filter(isRecord) : [];
  const file = assets.find((asset) => asset.name === name);
  const signature = assets.find((asset) => asset.name === `${name}.sig`);
  if (!file || !signature) return null;
  const signed = await fetchLimited(String(signature.browser_download_url), {
    maxBytes: SIGNATURE_BYTES,
    timeoutMs: FEED_TIME,
    followToOtherHosts: true,
  });
  return {
    version,
    name,
    url: String(file.browser_download_url),
    size: Number(file.size) || 0,
    signature: Buffer.from(signed.toString("latin1"), "base64"),
  };
}

/** Below 0 when `a` is older. A part that is no number counts as 0. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [a, b].map((version) => version.replace(/^v/i, "").split("."));
  for (let part = 0; part < Math.max(left?.length ?? 0, right?.length ?? 0); part += 1) {
    const difference = (Number(left?.[part]) || 0) - (Number(right?.[part]) || 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

/**
 * Answers the loaded file. It lies hidden beside the running one, so that installing is one renaming,
 * and stays for the next run when it isn't installed in this one.
 */
export async function loadUpdate(
  offer: Offer,
  appImage: string,
  onPercent: (percent: number) => void,
): Promise<string> {
  const folder = dirname(appImage);
  const path = join(folder, `.${offer.name}.part`);
  // Another user could still change theirs after the check.
  const isOwn = lstatSync(path, { throwIfNoEntry: false })?.uid === process.getuid?.();
  if (isOwn && (await isGenuine(path, offer))) return path;
  removeLeftovers(folder);
  const unfinished = join(folder, `.${offer.name}.${process.pid}.part`);
  try {
    const target = createWriteStream(unfinished, { flags: "wx", flush: true });
    await pipeline(readFile(offer, onPercent), target);
    if (!(await isGenuine(unfinished, offer))) throw new Error("signature mismatch");
    // Whoever may start the old file may start the new one.
    const { mode = 0o755 } = statSync(appImage, { throwIfNoEntry: false }) ?? {};
    chmodSync(unfinished, mode & 0o777);
    renameSync(unfinished, path);
  } catch (error) {
    rmSync(unfinished, { force: true });
    throw error;
  }
  return path;
}

/** Another user, or another profile, may be loading the same file right now. */
function removeLeftovers(folder: string): void {
  for (const name of readdirSync(folder)) {
    const [found, id] = LOADED.exec(name) ?? [];
    const isLoading = id && id !== String(process.pid) && existsSync(`/proc/${id}`);
    if (found && !isLoading) rmSync(join(folder, name));
  }
}

async function* readFile(
  { url, size }: Offer,
  onPercent: (percent: number) => void,
): AsyncGenerator<Uint8Array> {
  let loaded = 0;
  let percent = 0;
  const limits = { maxBytes: LARGEST_FILE, timeoutMs: DOWNLOAD_TIME, followToOtherHosts: true };
  for await (const chunk of readLimited(url, limits)) {
    loaded += chunk.length;
    const reached = Math.min(100, Math.round((loaded / size) * 100));
    if (reached > percent) {
      percent = reached;
      onPercent(percent);
    }
    yield chunk;
  }
}

export async function isGenuine(path: string, { name, signature }: Offer): Promise<boolean> {
  if (!existsSync(path)) return false;
  const hash = createHash("sha512");
  await pipeline(createReadStream(path), hash);
  const statement = Buffer.from(`${name}\n${hash.digest("hex")}\n`);
  const key = Buffer.from(APPLICATION_UPDATE_KEY, "base64");
  return verify(null, statement, createPublicKey({ key, format: "der", type: "spki" }), signature);
}

/** Answers where the new file lies. A name without a version is the user's own and stays. */
export function replaceApplication(loaded: string, { name }: Offer, appImage: string): string {
  const isVersioned = /\d+\.\d+\.\d+/.test(basename(appImage));
  const target = isVersioned ? join(dirname(appImage), name) : appImage;
  renameSync(loaded, target);
  if (target !== appImage) leaveOldName(appImage, target);
  return target;
}

/** The new file is in its place: whatever fails here, it is the one to start. */
function leaveOldName(appImage: string, target: string): void {
  try {
    putLink(appImage, target);
  } catch {
    // Not every disk knows links.
    try {
      rmSync(appImage, { force: true });
    } catch (error) {
      console.warn("[Vrelka Wiki] Die alte Datei bleibt liegen:", messageOf(error));
    }
  }
}

/** It outlives this process, and finds nothing of it in its surroundings. */
export function startFile(path: string): void {
  const { APPIMAGE, APPDIR, ARGV0, ...env } = process.env;
  spawn(path, { env, cwd: "/", detached: true, stdio: "ignore" }).unref();
}
