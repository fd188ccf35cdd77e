// Downloads from the catalogues of designs and languages. Nothing is fetched unless the user asks, and
// nothing is installed before it is exactly what the catalogue says and nothing more than a pack.
import { createHash } from "node:crypto";
import { messageOf } from "../../basics/common/errors";
import { isRecord } from "../../basics/common/objects";
import type { ZipEntry } from "../../basics/main/zip-directory";
import { openZip, type ZipArchive } from "../../basics/main/zip-reader";
import type { PluginManifest } from "../../plugins/common/records";
import { DownloadError, type FetchLimits, fetchLimited } from "../../shell/main/fetch-limited";
import { buildScopedCss, MAX_CSS_BYTES } from "./design-sheet";
import { asPicture, MAX_IMAGE_BYTES, MAX_THUMB_BYTES, type Picture } from "./pack-files";

const KB = 1024;
const MAX_INDEX_BYTES = 256 * KB;
const MAX_MANIFEST_BYTES = 64 * KB;
const MAX_PREVIEWS = 12;
const PLUGIN_ID = /^[a-z][a-z0-9-]{1,47}$/;
const VERSION = /^\d+\.\d+\.\d+$/;
const SHA256 = /^[0-9a-f]{64}$/;
const LANGUAGE_CODE = /^[a-z]{2,3}(?:-[A-Za-z0-9]{2,8})?$/;
/**
 * Lower-case segments joined by single slashes, each starting with a letter or digit. The group
 * captures the last ending, which isPath compares: "packs/one.zip" gives "zip", while "/one.zip"
 * and "one.ZIP" do not match.
 */
const PATH = /^[a-z0-9][a-z0-9._-]*(?:\/[a-z0-9][a-z0-9._-]*)*\.([a-z]+)$/;
const IMAGE_ENDINGS = ["png", "jpg", "jpeg", "webp"];

interface CatalogEntry {
  pluginId: string;
  label: string;
  version: string;
  /**
   * A path relative to the base address of the catalogue.
   */
  file: string;
  size: number;
  sha256: string;
}

export interface LanguageCatalogEntry extends CatalogEntry {
  code: string;
  flag: string;
  coverage: number | null;
}

export interface DesignCatalogEntry extends CatalogEntry {
  description: string;
  thumb: string | null;
  previews: string[];
}

type ValidateManifest = (
  raw: unknown,
  folder: string,
) => { manifest: PluginManifest | null; errors: string[] };

/** What tells the two kinds of packs apart. */
interface Kind<Entry extends CatalogEntry> {
  index: string;
  list: string;
  maxEntries: number;
  /**
   * Used three times: as the highest size an entry may state, as the limit of the download, and
   * times eight as the limit for opening the archive.
   */
  maxPackBytes: number;
  /** Two entries with the same key: the first valid one wins. */
  keyOf(entry: Entry): string;
  /**
   * Reads the fields that only this kind has. Undefined drops the whole entry, so a flaw that can
   * be tolerated must be replaced by a default here.
   */
  read(item: Record<string, unknown>): Omit<Entry, keyof CatalogEntry> | undefined;
  maxFiles: number;
  allowedFile: RegExp;
  permission: string;
  /**
   * The error code for a pack that fails isPurePack.
   */
  impure: string;
  isPure(manifest: PluginManifest): boolean;
  checkContent(pack: OpenPack, entry: Entry): Promise<void>;
}

export const LANGUAGES: Kind<LanguageCatalogEntry> = {
  index: "sprachen.json",
  list: "languages",
  maxEntries: 50,
  maxPackBytes: 5 * KB * KB,
  keyOf: ({ code }) => code,
  read({ code, flag, coverage }) {
    if (typeof code !== "string" || !LANGUAGE_CODE.test(code) || code === "de" || code === "en") {
      return undefined;
    }
    // A coverage outside 0 to 100 does not cost the entry its place; it becomes null. 87.6 is
    // stored as 88, and 120 as null.
    const isShare = typeof coverage === "number" && coverage >= 0 && coverage <= 100;
    return {
      code,
      flag: typeof flag === "string" && flag.length <= 8 ? flag : "",
      coverage: isShare ? Math.round(coverage) : null,
    };
  },
  maxFiles: 10,
  allowedFile: /^(?:plugin\.json|locales\/[A-Za-z0-9._-]+\.json)$/,
  permission: "language.provide",
  impure: "not-language-only",
  isPure: ({ languages }) => languages.length > 0,
  async checkContent({ manifest }, { code }) {
    // The digest only proves that the file is the one listed. This ties its content to the offer,
    // so an entry for "fr" cannot install a pack that holds only "es".
    if (!manifest.languages.some((language) => language.code === code)) {
      throw new DownloadError("wrong-language");
    }
  },
};

export const DESIGNS: Kind<DesignCatalogEntry> = {
  index: "designs.json",
  list: "designs",
  maxEntries: 100,
  maxPackBytes: 12 * KB * KB,
  keyOf: ({ pluginId }) => pluginId,
  read(item) {
    // The defaults apply to absent fields only: a description or previews of null fail the checks
    // below and drop the entry.
    const { description = "", thumb, previews = [] } = item;
    if (typeof description !== "string" || description.length > 200) return undefined;
    if (thumb !== undefined && !isPath(thumb, IMAGE_ENDINGS)) return undefined;
    const isImage = (path: unknown): path is string => isPath(path, IMAGE_ENDINGS);
    if (!Array.isArray(previews) || previews.length > MAX_PREVIEWS || !previews.every(isImage)) {
      return undefined;
    }
    return { description: description.trim(), thumb: thumb ?? null, previews };
  },
  maxFiles: 40,
  allowedFile:
    /^(?:plugin\.json|(?!.*(?:\/\/|(?:^|\/)\.\.(?:\/|$)))[A-Za-z0-9][A-Za-z0-9._/-]{0,98}\.(?:css|png|jpe?g|webp))$/,
  permission: "design.provide",
  impure: "not-design-only",
  isPure: ({ designs }) => designs.length > 0,
  async checkContent({ manifest, read }) {
    for (const { id, css, thumb, previews } of manifest.designs) {
      const text = (await read(css, MAX_CSS_BYTES)).toString("utf8");
      try {
        // The result is thrown away: the call is made for its errors, so that a sheet it refuses
        // stops the download before the installation.
        buildScopedCss(text, `${manifest.id}:${id}`);
      } catch (error) {
        throw new DownloadError("bad-css", (error as Error).message);
      }
      // The pictures are read and recognised here too, so one that is missing or broken refuses
      // the whole pack, with its path as the detail.
      for (const path of [...(thumb ? [thumb] : []), ...previews]) {
        const bytes = await read(path, MAX_IMAGE_BYTES);
        try {
          asPicture(bytes);
        } catch {
          throw new DownloadError("bad-image", path);
        }
      }
    }
  },
};

/** `base` is an address that ends in "/"; everything lies below it. */
export function createCatalogue<Entry extends CatalogEntry>(
  kind: Kind<Entry>,
  base: string,
  validateManifest: ValidateManifest,
  limits: Omit<FetchLimits, "maxBytes"> = {},
) {
  const get = async (path: string, maxBytes: number) => {
    const url = new URL(path, base).href;
    if (!url.startsWith(base)) throw new DownloadError("bad-url");
    // `maxBytes` comes after the spread, so the general limits cannot replace the one for this
    // request.
    return fetchLimited(url, { ...limits, maxBytes });
  };

  return {
    async fetchIndex(): Promise<Entry[]> {
      return parseIndex(kind, (await get(kind.index, MAX_INDEX_BYTES)).toString("utf8"));
    },

    /** Never raises: a refusal carries its code. */
    async download<Result>(
      entry: Entry,
      install: (bytes: Uint8Array) => Promise<Result>,
    ): Promise<Result | { ok: false; error: string; detail: string }> {
      try {
        // The order matters: `install` receives the very bytes that were verified, and it is not
        // called when fetching or verifying throws.
        const bytes = await get(entry.file, kind.maxPackBytes);
        await verifyArchive(kind, bytes, entry, validateManifest);
        // The await keeps a rejection of `install` inside this try. Without it the caller would
        // get the rejection instead of a refusal with the code "failed".
        return await install(bytes);
      } catch (error) {
        const detail = messageOf(error);
        return { ok: false, error: error instanceof DownloadError ? error.code : "failed", detail };
      }
    },

    async fetchImage(path: string | null | undefined, isThumb: boolean): Promise<Picture> {
      // Covers an entry without a thumb (null) as well as a preview number that is out of range
      // (undefined).
      if (!path) throw new DownloadError("unknown-image");
      const bytes = await get(path, isThumb ? MAX_THUMB_BYTES : MAX_IMAGE_BYTES);
      try {
        return asPicture(bytes);
      } catch {
        throw new DownloadError("bad-image");
      }
    },
  };
}

export function parseIndex<Entry extends CatalogEntry>(kind: Kind<Entry>, text: string): Entry[] {
  let index: unknown;
  try {
    index = JSON.parse(text);
  } catch {
    throw new DownloadError("bad-index");
  }
  // Another version number is treated like a broken file, since its entries may follow other
  // rules.
  const items = isRecord(index) && index.version === 1 ? index[kind.list] : undefined;
  if (!Array.isArray(items)) throw new DownloadError("bad-index");
  const entries = new Map<string, Entry>();
  // The cut is made before the entries are checked, so invalid ones use up places: with a limit of
  // 50, a valid entry in position 51 is not read.
  for (const item of items.slice(0, kind.maxEntries)) {
    const entry = isRecord(item) ? readEntry(kind, item) : undefined;
    // The key is taken only once an entry is valid, so a broken entry does not block a later good
    // one with the same key.
    if (entry && !entries.has(kind.keyOf(entry))) entries.set(kind.keyOf(entry), entry);
  }
  return [...entries.values()];
}

/** An entry that breaks a rule is none. */
function readEntry<Entry extends CatalogEntry>(
  kind: Kind<Entry>,
  item: Record<string, unknown>,
): Entry | undefined {
  const { pluginId, label, version, file, size, sha256 } = item;
  const own = kind.read(item);
  const isFine =
    own &&
    isMatch(pluginId, PLUGIN_ID) &&
    typeof label === "string" &&
    label.trim() !== "" &&
    label.length <= 40 &&
    isMatch(version, VERSION) &&
    isPath(file, ["zip"]) &&
    Number.isInteger(size) &&
    Number(size) > 0 &&
    Number(size) <= kind.maxPackBytes &&
    isMatch(sha256, SHA256);
  if (!isFine) return undefined;
  // Built from the checked fields alone, so anything else in the item is left behind.
  return { ...own, pluginId, label: label.trim(), version, file, size, sha256 } as unknown as Entry;
}

interface OpenPack {
  manifest: PluginManifest;
  /** Raises "bad-archive" for a file that is missing or too large. */
  read(path: string, maxBytes: number): Promise<Buffer>;
}

async function verifyArchive<Entry extends CatalogEntry>(
  kind: Kind<Entry>,
  bytes: Uint8Array,
  entry: Entry,
  validateManifest: ValidateManifest,
): Promise<PluginManifest> {
  const digest = createHash("sha256").update(bytes).digest("hex");
  // Compared before the archive is opened, so the zip reader sees only bytes that the catalogue
  // describes.
  if (bytes.length !== entry.size || digest !== entry.sha256) throw new DownloadError("mismatch");
  // For designs the limit handed over is 8 × 12 MiB = 96 MiB. Whatever goes wrong on opening is
  // reported as "bad-archive".
  const archive: ZipArchive = await openZip(bytes, { maxBytes: 8 * kind.maxPackBytes }).catch(
    () => {
      throw new DownloadError("bad-archive");
    },
  );
  const files = new Map<string, ZipEntry>();
  // Folder entries are skipped and do not count towards maxFiles. One file with a name that is not
  // allowed refuses the whole pack, and so does a repeated name, which would leave open which of
  // the two contents was checked.
  for (const file of archive.entries) {
    if (file.isFolder) continue;
    const isFine = kind.allowedFile.test(file.name) && file.packing !== "unknown";
    if (!isFine || files.has(file.name)) throw new DownloadError("bad-archive", file.name);
    files.set(file.name, file);
  }
  if (files.size === 0 || files.size > kind.maxFiles) throw new DownloadError("bad-archive");
  const read = async (path: string, maxBytes: number) => {
    const file = files.get(path);
    // Paths come from the manifest and may name files that the archive lacks. The stated size is
    // checked before unpacking.
    if (!file || file.size > maxBytes) throw new DownloadError("bad-archive", path);
    try {
      return await archive.readWhole(file);
    } catch {
      throw new DownloadError("bad-archive", path);
    }
  };

  const text = (await read("plugin.json", MAX_MANIFEST_BYTES)).toString("utf8");
  let raw: unknown;
  try {
    raw = JSON.parse(text);
  } catch {
    throw new DownloadError("bad-manifest");
  }
  const { manifest, errors } = validateManifest(raw, entry.pluginId);
  if (!manifest) throw new DownloadError("bad-manifest", errors.join(" "));
  if (manifest.version !== entry.version) throw new DownloadError("mismatch");
  // Purity comes before the content: checkContent relies on the manifest and looks at the files of
  // its own kind only.
  if (!isPurePack(kind, manifest)) throw new DownloadError(kind.impure);
  await kind.checkContent({ manifest, read }, entry);
  return manifest;
}

/** Data of one kind and nothing else: no code, no second right. */
export function isPurePack(
  { permission, isPure }: Pick<Kind<never>, "permission" | "isPure">,
  manifest: PluginManifest,
): boolean {
  const { permissions, commands, panels, settings, network } = manifest;
  return (
    permissions.length === 1 &&
    permissions[0] === permission &&
    commands.length + panels.length + settings.length + network.hosts.length === 0 &&
    isPure(manifest)
  );
}

function isMatch(value: unknown, pattern: RegExp): value is string {
  return typeof value === "string" && pattern.test(value);
}

function isPath(value: unknown, endings: string[]): value is string {
  return (
    typeof value === "string" &&
    endings.includes(PATH.exec(value)?.[1] ?? "") &&
    !value.includes("..")
  );
}
