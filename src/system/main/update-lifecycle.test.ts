/*
 * Runs the real update code against a small HTTP server that plays the release feed, with real
 * files, signatures and child processes. Before each test a new home folder is made, holding the
 * installed application, the published files and the state, and run() then starts an application
 * from it. publish() signs a file and makes it the latest release, which the server reads at each
 * request. The tests steer the server through shared variables and judge by the status, the files
 * beside the application and the list of requests.
 */
import { generateKeyPairSync, type KeyObject } from "node:crypto";
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, onTestFinished, vi } from "vitest";
import { signPackage } from "../../../scripts/package.mjs";
import { NEW_SHELL, type Shell } from "../../shell/main/shell";
import { ABSENT_SERVICES } from "../../shell/main/test-services";
import { setUserDataFolder, writeAppState } from "../../wiki/main/app-state";
import { compareVersions } from "./application-updater";
import { translateUpdateError } from "./update-errors";
import { createUpdates, type Updates } from "./update-lifecycle";

/**
 * Made anew for each run of the tests. The application gets the public half, and publish() signs
 * with the private one unless told otherwise.
 */
const { publicKey, privateKey } = generateKeyPairSync("ed25519");
const fileName = (version: string) =>
  `Vrelka-Wiki-${version}-${process.arch === "arm64" ? "aarch64" : "x86_64"}.AppImage`;

let home: string;
let published: string;
let server: Server;
let release: Record<string, unknown>;
let requests: string[];
/**
 * While true, the server sends half of a file and leaves the connection open. The release
 * description is still answered in full.
 */
let isServerHanging: boolean;
let updates: Updates;
let shell: Shell;
const close = vi.fn();

/**
 * Reads the variable at each call, so it follows a later run() to the new updates object.
 */
const status = () => updates.getUpdateStatusSnapshot();
const files = () => readdirSync(join(home, "apps")).sort();
const inApps = (name: string) => join(home, "apps", name);
/**
 * Plays a start of the application. The environment has to be set first, because createUpdates
 * reads APPIMAGE once. A second call stands for a restart: what was in memory is gone, while files
 * beside the application remain.
 */
const run = (name = fileName("0.1.0")) => {
  vi.stubEnv("APPIMAGE", inApps(name));
  writeFileSync(inApps(name), "old", { mode: 0o755 });
  updates = createUpdates({ version: "0.1.0", getShell: () => shell });
  shell.services.quitCanceled = updates.quitCanceled;
};

/** The file is a program that leaves a trace of its start. */
async function publish(version: string, key: KeyObject = privateKey): Promise<string> {
  const name = fileName(version);
  const file = join(published, name);
  // The script writes its working folder and two variables to a file, by which a test recognizes
  // the start. The padding is a shell comment of 300,000 characters, so even half the file is
  // about 150 kB.
  writeFileSync(
    file,
    `#!/bin/sh\necho "$PWD $APPIMAGE $APPDIR" > '${home}/started'\n${"#".repeat(300_000)}`,
  );
  // Puts the signature beside the file, so it must be done before the sizes of both are read.
  await signPackage(file, key);
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const assets = [name, `${name}.sig`].map((asset) => ({
    name: asset,
    size: readFileSync(join(published, asset)).length,
    browser_download_url: `${address}/${asset}`,
  }));
  // Replaces the release that was latest until now, while the older files stay in the folder.
  release = { tag_name: `v${version}`, assets };
  return file;
}

beforeAll(async () => {
  server = createServer((request, response) => {
    // Logged before the answer, so broken-off downloads count too.
    requests.push(request.url ?? "");
    if (request.url === "/releases/latest") return void response.end(JSON.stringify(release));
    const content = readFileSync(join(published, request.url ?? ""));
    if (isServerHanging) response.write(content.subarray(0, content.length / 2));
    else response.end(content);
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const { port } = server.address() as AddressInfo;
  vi.stubGlobal("APPLICATION_HOMEPAGE", "");
  vi.stubGlobal("APPLICATION_UPDATE_FEED", `http://127.0.0.1:${port}/releases`);
  const key = publicKey.export({ type: "spki", format: "der" }).toString("base64");
  vi.stubGlobal("APPLICATION_UPDATE_KEY", key);
  vi.spyOn(console, "error").mockImplementation(() => {});
});
afterAll(() => server.close());

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "vrelka-update-"));
  // Keeps desktop entries and other user data of the installation within the temporary home.
  vi.stubEnv("XDG_DATA_HOME", join(home, "data"));
  published = join(home, "published");
  for (const folder of ["apps", "published", "state"]) mkdirSync(join(home, folder));
  setUserDataFolder(join(home, "state"));
  // A check alone loads nothing in these tests; the one that wants automatic loading turns it on.
  writeAppState({ updateAutoDownload: false });
  requests = [];
  isServerHanging = false;
  close.mockClear();
  const desktop = { windows: () => [{ close }] };
  // The services are copied because run() writes quitCanceled into them, which would otherwise
  // change the constant that other tests use.
  shell = { ...NEW_SHELL, services: { ...ABSENT_SERVICES }, desktop } as unknown as Shell;
  run();
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

it("finds an update once, loads it once and starts it after a click", async () => {
  await publish("0.2.0");
  writeAppState({ updateAutoDownload: true });
  // The second call joins the first. The check starts the download without waiting for it, so the
  // phase is "downloading" once both calls have resolved.
  await Promise.all([updates.runUpdateCheck({ silent: true }), updates.runUpdateCheck()]);
  expect(status()).toMatchObject({ phase: "downloading", availableVersion: "0.2.0" });
  expect(await updates.installUpdateAndRestart()).toMatchObject({ reason: "update-not-ready" });
  // Joins the automatic download and resolves with it.
  expect(await updates.startUpdateDownload()).toEqual({ started: true });
  expect(status()).toMatchObject({ phase: "downloaded", downloadPercent: 100, installReady: true });
  // An update that is ready makes the check return at once, so it adds nothing to the requests
  // counted below.
  await updates.runUpdateCheck();
  expect(await updates.startUpdateDownload()).toMatchObject({ reason: "update-ready" });
  expect(requests).toEqual([
    "/releases/latest",
    `/${fileName("0.2.0")}.sig`,
    `/${fileName("0.2.0")}`,
  ]);

  expect(await updates.installUpdateAndRestart()).toEqual({ started: true });
  expect(close).toHaveBeenCalledOnce();
  expect(status().phase).toBe("installing");
  updates.quitCanceled();
  expect(status()).toMatchObject({ phase: "downloaded", installReady: true });
  // After a canceled quit this must do nothing, although an update lies ready.
  updates.startSuccessor();
  expect(readFileSync(inApps(fileName("0.1.0")), "utf8")).toBe("old");

  await updates.installUpdateAndRestart();
  // Set so that the expected output means something: the successor starts in "/" and must see
  // neither APPDIR nor APPIMAGE of the process that started it.
  vi.stubEnv("APPDIR", "/mount");
  updates.startSuccessor();
  await vi.waitFor(() => expect(readFileSync(join(home, "started"), "utf8")).toBe("/  \n"), 5000);
  // The old name leads to the new file, as does the one without a version.
  expect(files()).toEqual([fileName("0.1.0"), fileName("0.2.0"), "Vrelka-Wiki.AppImage"]);
  expect(readFileSync(inApps(fileName("0.1.0")), "utf8")).toMatch("#!/bin/sh");
});

it("takes what an earlier run has loaded, and keeps a name that the user gave", async () => {
  await publish("0.2.0");
  // The number in the name is that of the process that loads. Number 1 is running on any Linux
  // system, while 2 ** 30 = 1,073,741,824 is above what Linux gives out, so that file has no owner
  // left.
  const [theirs, dead] = [1, 2 ** 30].map((id) => `.${fileName("0.2.0")}.${id}.part`);
  for (const name of [theirs, dead]) writeFileSync(inApps(String(name)), "half");
  run("Wiki.AppImage");
  // Set by chmod because the mode given on creation is cut by the umask. 0o775 differs from the
  // 0o755 of run(), so the last checks show that the user's own mode is carried over.
  chmodSync(inApps("Wiki.AppImage"), 0o775);
  await updates.startUpdateDownload();
  // Another user's application is still loading it.
  expect(files()).toContain(theirs);
  expect(files()).not.toContain(dead);
  // The new updates object knows nothing of the finished download and has to find it on disk.
  run("Wiki.AppImage");
  requests = [];
  expect(await updates.startUpdateDownload()).toEqual({ started: true });
  expect(requests).not.toContain(`/${fileName("0.2.0")}`);
  await updates.installUpdateAndRestart();
  updates.startSuccessor();
  expect(readFileSync(inApps("Wiki.AppImage"), "utf8")).toMatch("#!/bin/sh");
  expect(statSync(inApps("Wiki.AppImage")).mode & 0o777).toBe(0o775);
  // A name without a version stays the one name; no second file with a version appears next to it.
  expect(files()).not.toContain(fileName("0.2.0"));
});

it.each<[string, () => Promise<unknown>]>([
  ["a changed byte", async () => writeFileSync(await publish("0.2.0"), "x", { flag: "r+" })],
  ["a foreign key", () => publish("0.2.0", generateKeyPairSync("ed25519").privateKey)],
  [
    "an old file under a new name",
    async () => {
      // The later call makes 0.2.0 the release. The old file and signature then take its place: a
      // pair made with the right key, so the name it was signed for has to give it away.
      const [old, next] = [await publish("0.0.9"), await publish("0.2.0")];
      for (const ending of ["", ".sig"]) {
        writeFileSync(next + ending, readFileSync(old + ending));
      }
    },
  ],
])("refuses %s and leaves nothing behind", async (_name, prepare) => {
  await prepare();
  expect(await updates.startUpdateDownload()).toMatchObject({ reason: "download-failed" });
  expect(status()).toMatchObject({
    phase: "error",
    errorCategory: "integrity",
    installReady: false,
  });
  // Neither the refused file nor a partial one is left beside the application.
  expect(files()).toEqual([fileName("0.1.0")]);
});

it("gives up on a server that has stopped sending", async () => {
  await publish("0.2.0");
  // Done while the server still answers in full, so that the download alone meets the silence.
  await updates.runUpdateCheck();
  isServerHanging = true;
  // Only the timeouts are faked. setImmediate stays real, so data from the server still arrives
  // between the steps.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const download = updates.startUpdateDownload();
  const nextEvents = () => new Promise((resolve) => setImmediate(resolve));
  // Waits until the half that the server sends has arrived; the silence begins there.
  while (status().downloadPercent !== 50) await nextEvents();
  let seconds = 0;
  // Moves the clock on by one second a turn until the download gives up, at most 60 times. Real
  // events get their turn before each step.
  for (; status().phase === "downloading" && seconds < 60; seconds += 1) {
    await nextEvents();
    vi.advanceTimersByTime(1000);
  }
  // A pause shorter than 30 seconds must not end a download.
  expect(seconds).toBeGreaterThanOrEqual(30);
  expect(await download).toMatchObject({ reason: "download-failed" });
  expect(status()).toMatchObject({ phase: "error", errorCategory: "network" });
  expect(files()).toEqual([fileName("0.1.0")]);
});

it("does not install what was changed after the download, and loads it anew", async () => {
  await publish("0.2.0");
  await updates.startUpdateDownload();
  // Opening with r+ overwrites the first byte and keeps the length, so the size can't give the
  // change away.
  writeFileSync(inApps(`.${fileName("0.2.0")}.part`), "x", { flag: "r+" });
  expect(await updates.installUpdateAndRestart()).toMatchObject({ reason: "install-start-failed" });
  expect(close).not.toHaveBeenCalled();
  // The stage is "download" although the installation was asked for: a damaged file is useless, so
  // the update no longer counts as ready and may be loaded again.
  expect(status()).toMatchObject({ errorType: "download", installReady: false });
  await publish("0.3.0");
  expect(await updates.startUpdateDownload()).toEqual({ started: true });
  expect(status().availableVersion).toBe("0.3.0");
});

// The same version, an older one, a pre-release and a tag with a path in it. The assets stay those
// of 0.2.0, so the tag alone decides.
it.each([["v0.1.0"], ["v0.0.9"], ["v0.2.0-beta.1"], ["v0.2.0/../../x"]])(
  "sees no update in %s",
  async (tag) => {
    await publish("0.2.0");
    release.tag_name = tag;
    await updates.runUpdateCheck();
    expect(status()).toMatchObject({ phase: "upToDate", availableVersion: null });
    // A check that finds nothing is still a check, and its time is kept.
    expect(status().lastCheckAt).not.toBeNull();
  },
);

it("tells of an unreachable server only who asked", async () => {
  // Nothing listens on port 1, so the connection is refused. The address is read at each check,
  // which is why changing it after createUpdates has an effect.
  vi.stubGlobal("APPLICATION_UPDATE_FEED", "http://127.0.0.1:1/releases");
  await expect(updates.runUpdateCheck({ silent: true })).rejects.toThrow();
  expect(status()).toMatchObject({ phase: "idle", errorType: null });
  const silent = updates.runUpdateCheck({ silent: true });
  // Joins the silent check that is under way and turns it into one whose failure is shown.
  await expect(updates.runUpdateCheck()).rejects.toThrow();
  // The silent call rejects as well, and without a handler that would fail the run.
  await silent.catch(() => {});
  expect(status()).toMatchObject({ phase: "error", errorType: "check", errorCategory: "network" });
});

// Parts compare as numbers, so 10 is above 9, and a missing part counts as 0. A version with a
// suffix ranks below a plain one even if its numbers are higher.
it.each([
  ["2.10.0", "2.9.3", 1],
  ["v2.9", "2.9.0", 0],
  ["2.9.3-beta", "2.9.1", -1],
])("compares %s with %s", (a, b, order) => {
  expect(Math.sign(compareVersions(a, b))).toBe(order);
});

// The address in "broken: …" holds "github", "api" and "timeout", but it is cut before matching,
// so the stage remains as category. The numeric code 23 is ignored and the word "timeout" decides.
it.each([
  [{ message: "NET::ERR_FAILED" }, "check", "network"],
  [{ message: "rate limit exceeded at GitHub" }, "check", "server"],
  [{ message: "response status 404" }, "check", "http"],
  [{ code: "EACCES", message: "EACCES: open '/home/offline/x'" }, "download", "permission"],
  [{ code: "ENOSPC", message: "ENOSPC: no space left on device, write" }, "download", "full"],
  [{ message: "broken: https://github.com/api/timeout" }, "download", "download"],
  [{ code: 23, message: "The operation was aborted due to timeout" }, "check", "network"],
] as const)("%o while at %s is told as %s", (error, stage, category) => {
  expect(translateUpdateError(error, stage).type).toBe(category);
});
