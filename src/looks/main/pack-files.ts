// Reads files inside the folder of a pack, and tells pictures by their bytes.
import { lstatSync, readFileSync, realpathSync, type Stats } from "node:fs";
import { isAbsolute, join, sep } from "node:path";
import type { DesignContribution } from "../../plugins/common/records";
import { buildScopedCss, DesignError, MAX_CSS_BYTES } from "./design-sheet";

export const MAX_IMAGE_BYTES = 1536 * 1024;
export const MAX_THUMB_BYTES = 400 * 1024;

/**
 * The size limit applies to the raw file, before the sheet is bound to the scope of its key.
 */
export function readDesignCss(dir: string, design: DesignContribution, key: string): string {
  return buildScopedCss(readInside(dir, design.css, MAX_CSS_BYTES).toString("utf8"), key);
}

export interface Picture {
  type: string;
  bytes: Uint8Array;
}

export function readDesignImage(dir: string, rel: string): Picture {
  return asPicture(readInside(dir, rel, MAX_IMAGE_BYTES));
}

/**
 * The type comes from the bytes alone, so a file's extension plays no part. Unknown formats raise
 * "bad-image".
 */
export function asPicture(bytes: Uint8Array): Picture {
  const type = imageMime(bytes);
  if (!type) throw new DesignError("bad-image");
  return { type, bytes };
}

/** No link leads out of the folder, and none is followed to the file itself. */
export function readInside(dir: string, rel: string, maxBytes: number): Buffer {
  if (typeof rel !== "string" || rel === "" || isAbsolute(rel) || rel.split("/").includes("..")) {
    throw new DesignError("bad-file");
  }
  const path = join(dir, rel);
  let status: Stats;
  let real: string;
  let root: string;
  try {
    status = lstatSync(path);
    // Both sides are resolved, so a pack folder that itself lies behind a link still matches its
    // own files.
    [real, root] = [realpathSync(path), realpathSync(dir)];
  } catch {
    throw new DesignError("missing-file", rel);
  }
  // lstat describes a link and not its target, so a link as the last part fails isFile(). Links
  // among the parent folders show in the real path. The separator keeps "/packs/ab" from counting
  // as inside "/packs/a".
  if (!status.isFile() || !real.startsWith(root + sep)) throw new DesignError("bad-file", rel);
  if (status.size > maxBytes) throw new DesignError("too-large", rel);
  return readFileSync(real);
}

export function imageMime(bytes: Uint8Array): "image/png" | "image/jpeg" | "image/webp" | null {
  // A view on the same memory. Offset and length are needed because the array may cover only part
  // of its buffer.
  const data = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  // In latin1 each character is one byte; as UTF-8, "\x89" would become two and never match.
  const begins = (signature: string, at = 0) =>
    data.subarray(at, at + signature.length).equals(Buffer.from(signature, "latin1"));
  if (data.length > 8 && begins("\x89PNG\r\n\x1a\n")) return "image/png";
  if (data.length > 3 && begins("\xff\xd8\xff")) return "image/jpeg";
  return data.length > 12 && begins("RIFF") && begins("WEBP", 8) ? "image/webp" : null;
}
