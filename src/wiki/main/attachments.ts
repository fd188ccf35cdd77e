// Keeps the pictures of a wiki's notes in one flat, hidden folder. A note names a picture by its file
// name alone.
import { lstatSync, rmSync } from "node:fs";
import { posix } from "node:path";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { cutToBytes } from "../../basics/main/text-bytes";
import { tMain } from "../../i18n/main/i18n-main";
import { entryExists, MAX_NAME_BYTES, resolveSafe } from "./wiki-paths";

export const ATTACHMENTS_DIRNAME = ".attachments";

/**
 * Lower case with the dot, as `saveAttachment` looks them up.
 */
export const ATTACHMENT_EXTENSIONS: ReadonlySet<string> = new Set([
  ".apng",
  ".avif",
  ".bmp",
  ".gif",
  ".heic",
  ".heif",
  ".ico",
  ".jfif",
  ".jpeg",
  ".jpg",
  ".png",
  ".svg",
  ".tif",
  ".tiff",
  ".webp",
]);

/** Never replaces a stored picture: a taken name gets a number. */
export function saveAttachment(
  projectPath: string,
  fileName: string,
  data: Uint8Array,
): { fileName: string } {
  // Empty for a name without a dot or with just a leading one; ".png" is then assumed.
  const extension = posix.extname(fileName) || ".png";
  if (!ATTACHMENT_EXTENSIONS.has(extension.toLowerCase())) {
    throw new Error(tMain("err.inbox.unsupportedImage"));
  }
  // The extension keeps its case: "Foto vom Strand.JPG" gives "Foto_vom_Strand" and ".JPG".
  const typedName = posix.basename(fileName, extension).replace(/[^A-Za-z0-9_-]/g, "_") || "bild";
  // Cut before number and extension are added, so that neither is lost from a long name; the full
  // name can therefore exceed the limit.
  const baseName = cutToBytes(typedName, MAX_NAME_BYTES);
  makeFolder(resolveSafe(projectPath, ATTACHMENTS_DIRNAME));
  // The first try has no number, the next ones get -1, -2 and so on. Test and write happen without
  // an await, so no other request in this process can take the name in between.
  for (let number = 0; ; number += 1) {
    const name = baseName + (number ? `-${number}` : "") + extension;
    const path = resolveSafe(projectPath, `${ATTACHMENTS_DIRNAME}/${name}`);
    if (entryExists(path)) continue;
    atomicWriteFileSync(path, data);
    return { fileName: name };
  }
}

export function deleteAttachment(projectPath: string, fileName: string): { deleted: boolean } {
  // Anything with a folder part differs from its base name and is refused.
  if (posix.basename(fileName) !== fileName || ["", ".", ".."].includes(fileName)) {
    throw new Error(tMain("err.attach.invalidName"));
  }
  const path = resolveSafe(projectPath, `${ATTACHMENTS_DIRNAME}/${fileName}`);
  // `lstatSync` describes a link itself, not its target, so a link doesn't pass as a file below. A
  // missing picture is no error.
  const status = lstatSync(path, { throwIfNoEntry: false });
  if (!status) return { deleted: false };
  if (!status.isFile()) throw new Error(tMain("err.attach.noFile"));
  rmSync(path);
  return { deleted: true };
}
