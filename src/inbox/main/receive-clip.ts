// Turns clips into entries of the inbox.
import { randomUUID } from "node:crypto";
import { existsSync, rmSync } from "node:fs";
import { join } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { tMain } from "../../i18n/main/i18n-main";
import { isCaptureMode } from "../common/capture-modes";
import type { IncomingEntry } from "../common/records";
import { copyAsJson, keyword, normalizeImageClipData, normalizeWebClipData } from "./clip-checks";
import { entryFileOf, filesFolderOf, writeIncoming } from "./incoming-store";

/**
 * Measured in UTF-8 bytes of the JSON text, after the filter, so dropped fields don't count.
 * Exactly this size still passes.
 */
const MAX_INCOMING_PAYLOAD_BYTES = 10 * 1024 * 1024;

/**
 * Other fields are dropped without an error. `id`, `type`, `captureMode`, `createdAt` and
 * `updatedAt` are absent on purpose: `createIncoming` sets them itself, and a clip must not choose
 * its own id.
 */
const ALLOWED_INCOMING_FIELDS = new Set([
  "title",
  "content",
  "text",
  "body",
  "notes",
  "markdown",
  "url",
  "sourceUrl",
  "source",
  "tags",
  "category",
  "status",
  "summary",
  "excerpt",
  "author",
  "siteName",
  "publishedAt",
  "lang",
  "capturedAt",
  "clippedAt",
  "metadata",
  "meta",
]);

/** The one way in for clips. A refused clip leaves nothing behind. */
export function receiveWebClip(projectPath: string, data: unknown): IncomingEntry {
  // An image brings a file that has to be stored beside its entry, so it takes a path of its own.
  if (isRecord(data) && keyword(data.type) === "image") {
    return createIncomingFromImageClip(projectPath, data);
  }
  // The clip is passed twice because the filter strips `type` and `captureMode` from the first;
  // they reach the entry only through the second.
  const clip = normalizeWebClipData(data);
  return createIncoming(projectPath, clip, clip);
}

/** `webClipMeta` is checked already; the data can set neither of its fields. */
export function createIncoming(
  projectPath: string,
  data: unknown,
  webClipMeta: { type?: string; captureMode?: string } = {},
): IncomingEntry {
  const payload = sanitizeIncomingPayload(data);
  const now = new Date().toISOString();
  const id = newEntryId(projectPath);
  const { type, captureMode } = webClipMeta;
  // The payload is spread after `id` and would win over it, which is one more reason why the list
  // of allowed fields must not contain `id`. A type other than "webpage" and an unknown capture
  // mode are left out, not refused.
  const entry: IncomingEntry = {
    id,
    ...payload,
    ...(type === "webpage" && { type }),
    ...(isCaptureMode(captureMode) && { captureMode }),
    createdAt: now,
    updatedAt: now,
  };
  writeIncoming(projectPath, id, entry);
  return entry;
}

/**
 * Works in the order folder, image, entry. If writing the image or the entry fails, the folder is
 * removed with all it holds; that hits no other entry, as its id was drawn for this clip alone.
 */
export function createIncomingFromImageClip(projectPath: string, data: unknown): IncomingEntry {
  const { fileName, pageTitle, sourceUrl, imageUrl, capturedAt, bytes } =
    normalizeImageClipData(data);
  const id = newEntryId(projectPath);
  const filesFolder = filesFolderOf(projectPath, id);
  makeFolder(filesFolder);
  try {
    atomicWriteFileSync(join(filesFolder, fileName), bytes);
    const now = new Date().toISOString();
    const entry: IncomingEntry = {
      id,
      title: fileName,
      fileName,
      type: "image",
      captureMode: "images",
      sourceUrl,
      pageTitle,
      ...(imageUrl && { imageUrl }),
      ...(capturedAt && { capturedAt }),
      source: { url: sourceUrl, title: pageTitle, ...(imageUrl && { imageUrl }) },
      attachment: {
        kind: "managed-file",
        ref: `files/${id}/${fileName}`,
        fileName,
        size: bytes.length,
        mimeType: "image/png",
      },
      createdAt: now,
      updatedAt: now,
    };
    // Last, so that no entry ever points at a missing image.
    writeIncoming(projectPath, id, entry);
    return entry;
  } catch (error) {
    try {
      rmSync(filesFolder, { recursive: true, force: true });
    } catch {
      // The first failure is the one that matters.
    }
    // Passed on after the clean-up, so that the caller can tell the browser why the clip was
    // refused.
    throw error;
  }
}

function sanitizeIncomingPayload(data: unknown): Record<string, unknown> {
  const fields = Object.entries(copyAsJson(data));
  // Filtering comes before measuring: a clip with a huge unknown field is still taken, without
  // that field.
  const payload = Object.fromEntries(fields.filter(([key]) => ALLOWED_INCOMING_FIELDS.has(key)));
  if (Buffer.byteLength(JSON.stringify(payload)) > MAX_INCOMING_PAYLOAD_BYTES) {
    throw new Error(tMain("err.setting.invalid"));
  }
  return payload;
}

/**
 * Draws until no entry file has the id. Nothing is reserved by this; the id is taken only once
 * `writeIncoming` has written the entry.
 */
function newEntryId(projectPath: string): string {
  for (;;) {
    const id = randomUUID();
    if (!existsSync(entryFileOf(projectPath, id))) return id;
  }
}
