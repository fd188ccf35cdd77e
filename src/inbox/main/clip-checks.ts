// Checks what browsers send. Everything in a clip comes from outside: nothing of it is taken over
// that is not named here.
import { basename } from "node:path";
import { isRecord } from "../../basics/common/objects";
import { cutToBytes } from "../../basics/main/text-bytes";
import { tMain } from "../../i18n/main/i18n-main";
import { isCaptureMode } from "../common/capture-modes";

const MAX_WEB_CLIP_CONTENT_BYTES = 9 * 1024 * 1024;
/**
 * Measured after decoding: 6 MiB of image arrive as 8 MiB of base64, as four characters stand for
 * three bytes.
 */
const MAX_WEB_CLIP_IMAGE_BYTES = 6 * 1024 * 1024;
const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);

const DEFAULT_IMAGE_NAME = "Webbild.png";
/**
 * Counted in UTF-16 units, so the limit in bytes is still needed: 120 Chinese characters take 360
 * bytes in UTF-8.
 */
const MAX_IMAGE_NAME_LENGTH = 120;
/** Pages draw titles in lists; some web pages have a whole text for one. */
const MAX_TITLE_LENGTH = 300;
/** File systems take 255; the name keeps room for its ending and for a counter. */
const MAX_IMAGE_NAME_BYTES = 180;

export interface TextClip {
  title: string;
  url: string;
  content: string;
  type: "webpage";
  /**
   * Left out, rather than empty, when the clip named no mode.
   */
  captureMode?: string;
}

export interface ImageClip {
  fileName: string;
  pageTitle: string;
  sourceUrl: string;
  /** Empty when the clip named no usable address. */
  imageUrl: string;
  capturedAt: string | null;
  bytes: Buffer;
}

export function normalizeWebClipData(data: unknown): TextClip {
  // After the round trip through JSON the checks see plain data: getters have run, functions are
  // gone, and what is checked is also what is returned.
  const clip = copyAsJson(data);
  const title = oneLine(clip.title, MAX_TITLE_LENGTH);
  const url = trimmedText(clip.url);
  const content = typeof clip.content === "string" ? clip.content : "";
  const captureMode = keyword(clip.captureMode);

  if (!title) throw new Error(tMain("err.clip.noTitle"));
  if (!url) throw new Error(tMain("err.clip.noUrl"));
  if ((keyword(clip.type) || "webpage") !== "webpage") {
    throw new Error(tMain("err.clip.badType"));
  }
  if (captureMode && !isCaptureMode(captureMode)) {
    throw new Error(tMain("err.clip.badMode"));
  }
  // Content is demanded only for `selection` and `page`. A clip without a mode may be empty.
  const isEmpty = !content.trim();
  if (captureMode === "selection" && isEmpty) {
    throw new Error(tMain("err.clip.emptySelection"));
  }
  if (captureMode === "page" && isEmpty) {
    throw new Error(tMain("err.clip.emptyPage"));
  }
  if (Buffer.byteLength(content) > MAX_WEB_CLIP_CONTENT_BYTES) {
    throw new Error(tMain("err.clip.contentTooBig"));
  }
  const address = URL.canParse(url) ? new URL(url) : null;
  if (!address) throw new Error(tMain("err.clip.badUrl"));
  if (!isWebAddress(address)) {
    throw new Error(tMain("err.clip.onlyHttp"));
  }
  // `href` is the parsed form of the address, with scheme and host in lower case, and can differ
  // from the text that was sent.
  const checked: TextClip = { title, url: address.href, content, type: "webpage" };
  return captureMode ? { ...checked, captureMode } : checked;
}

export function normalizeImageClipData(data: unknown): ImageClip {
  if (!isRecord(data)) throw new Error(tMain("err.clip.imageNoObject"));
  if (keyword(data.type) !== "image" || keyword(data.captureMode) !== "images") {
    throw new Error(tMain("err.clip.imageType"));
  }
  const pageTitle = oneLine(data.pageTitle, MAX_TITLE_LENGTH);
  if (!pageTitle) throw new Error(tMain("err.clip.imageNoTitle"));
  const sourceUrl = normalizeHttpUrl(data.url, tMain("err.clip.sourceUrl"));
  const { imageData } = data;
  if (!isRecord(imageData)) throw new Error(tMain("err.clip.imageNoData"));
  if (keyword(imageData.mimeType) !== "image/png") {
    throw new Error(tMain("err.clip.imageNoPng"));
  }
  // The first name that is more than spaces wins. With none of them, `find` gives undefined and
  // the default name is used.
  const names = [imageData.fileName, data.fileName, data.title];
  return {
    fileName: sanitizeImageClipFileName(names.find((name) => trimmedText(name))),
    pageTitle,
    sourceUrl,
    imageUrl: optionalHttpUrl(data.imageUrl),
    capturedAt: isoTime(data.createdAt),
    bytes: decodePng(imageData.base64),
  };
}

/** Any value as text, in the form in which objects are stored. */
export function copyAsJson(data: unknown): Record<string, unknown> {
  if (!isRecord(data)) throw new Error(tMain("err.clip.noObject"));
  // Cycles and BigInt values make `stringify` throw; both end in the same message.
  try {
    return JSON.parse(JSON.stringify(data));
  } catch {
    throw new Error(tMain("err.clip.notStored"));
  }
}

export function sanitizeImageClipFileName(name: unknown): string {
  // Slashes have to go before `basename` runs, or it would drop all that stands before the last
  // one. `a/b:c.JPG` becomes `a-b-c.JPG`, loses its ending and comes out as `a-b-c.png`. A bare
  // `.png` leaves nothing and gives the default name.
  const allowed = String(name || DEFAULT_IMAGE_NAME).replace(/[\\/\0<>:"|?*]+/g, "-");
  const cleaned = oneLine(allowed, MAX_IMAGE_NAME_LENGTH);
  const base = basename(cleaned || DEFAULT_IMAGE_NAME)
    .replace(/\.[a-z0-9]{1,8}$/i, "")
    .trim();
  return base ? `${cutToBytes(base, MAX_IMAGE_NAME_BYTES)}.png` : DEFAULT_IMAGE_NAME;
}

function decodePng(base64: unknown): Buffer {
  const text = typeof base64 === "string" ? base64.trim() : "";
  // `Buffer.from` skips characters that are not base64 without an error, so the form is checked
  // first. Empty text, inner line breaks and a `data:` prefix are refused here.
  if (text.length % 4 !== 0 || !/^[A-Za-z0-9+/]+={0,2}$/.test(text)) {
    throw new Error(tMain("err.clip.imageBadData"));
  }
  const bytes = Buffer.from(text, "base64");
  if (bytes.length === 0 || bytes.length > MAX_WEB_CLIP_IMAGE_BYTES) {
    throw new Error(tMain("err.inbox.imageTooBig"));
  }
  // Data shorter than the signature gives a shorter slice, which `equals` finds different.
  if (!bytes.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)) {
    throw new Error(tMain("err.clip.imageBadPng"));
  }
  return bytes;
}

function normalizeHttpUrl(value: unknown, label: string): string {
  const text = trimmedText(value);
  if (!text) throw new Error(tMain("err.clip.urlMissing", { label }));
  if (!URL.canParse(text)) throw new Error(tMain("err.clip.urlInvalid", { label }));
  const address = new URL(text);
  if (!isWebAddress(address)) {
    throw new Error(tMain("err.clip.urlOnlyHttp", { label }));
  }
  return address.href;
}

/** An image is worth keeping without its own address. */
function optionalHttpUrl(value: unknown): string {
  // A missing, unreadable or non-web address, such as a `data:` one, becomes an empty string
  // instead of refusing the clip.
  try {
    return normalizeHttpUrl(value, tMain("err.clip.imageUrl"));
  } catch {
    return "";
  }
}

function isoTime(value: unknown): string | null {
  const isTime = typeof value === "string" || typeof value === "number";
  const time = new Date(isTime ? value : Number.NaN);
  // An invalid date has to be caught before `toISOString`, which would throw. The number 86400000
  // gives `1970-01-02T00:00:00.000Z`, while 0 and empty text give null.
  return value && !Number.isNaN(time.getTime()) ? time.toISOString() : null;
}

const isWebAddress = ({ protocol }: URL): boolean => protocol === "http:" || protocol === "https:";

export const keyword = (value: unknown): string => trimmedText(value).toLowerCase();

/** Without line breaks and control characters, and no longer than `length`. */
function oneLine(value: unknown, length: number): string {
  // White space becomes a space before control characters are removed: the other way round, `a`, a
  // line break and `b` would run together as `ab`. Trimming comes before the cut, so that leading
  // spaces use up none of the length, and again after it.
  return (
    String(value ?? "")
      .replace(/\s+/g, " ")
      .replace(/\p{Cc}+/gu, "")
      .trim()
      .slice(0, length)
      // Half of a character that the cut went through.
      .replace(/[\uD800-\uDBFF]$/, "")
      .trimEnd()
  );
}

/**
 * Null and undefined count as empty; other values are turned into text, so that the number 5
 * passes as `5`.
 */
const trimmedText = (value: unknown): string => String(value ?? "").trim();
