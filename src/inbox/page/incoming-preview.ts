// Says in one line what an entry of the inbox holds.
import { endAtWord } from "../../basics/common/shortening";
import { excerptOf } from "../../editor/common/excerpt";
import { t } from "../../i18n/page/i18n";
import type { IncomingEntry } from "../common/records";
import {
  incomingFileName,
  incomingFirstText,
  incomingSourceUrl,
  incomingType,
  isIncomingWebpage,
  sourceOf,
} from "./incoming-data";

/**
 * Picks the most telling text an entry has and cuts it to a length that fits a line. Images and
 * files are named by their file name or, without one, by a general label. For the rest the excerpt
 * comes before the text and the content; a web page is cut shorter, at 120, and its address is
 * added.
 */
const MAX_WEB_TEXT_LENGTH = 120;
const MAX_PREVIEW_LENGTH = 180;

export function incomingPreview(entry: IncomingEntry | null | undefined): string {
  const source = sourceOf(entry);
  const name = incomingFileName(entry);
  const type = incomingType(entry);
  if (type === "image") {
    const label = name
      ? t("app.incomingData.imageNamed", { name })
      : t("app.incomingData.imageAttachment");
    return withSource(label, incomingSourceUrl(entry));
  }
  if (type === "file") {
    return name ? t("app.incomingData.fileNamed", { name }) : t("app.incomingData.fileAttachment");
  }
  const addresses = [entry?.url, entry?.sourceUrl, source.url];
  const texts = [entry?.excerpt, entry?.text, entry?.content].map(readableText);
  if (isIncomingWebpage(entry)) {
    const url = incomingFirstText(...addresses);
    const text = inOneLine(incomingFirstText(...texts));
    if (text) return withSource(endAtWord(text, MAX_WEB_TEXT_LENGTH), url);
    if (url) return t("app.incomingData.sourceOnly", { url });
  }
  // A web page with neither text nor address gets here too, and is then described by its name or
  // the placeholder. For other entries an address stands in when there is no text.
  const text = inOneLine(incomingFirstText(...texts, ...addresses, name));
  return endAtWord(text, MAX_PREVIEW_LENGTH) || t("app.incomingData.noPreview");
}

const withSource = (text: string, url: string): string =>
  url ? t("app.incomingData.withSource", { text, url }) : text;

/**
 * Fields that are not strings count as empty, so the search for the first text passes over them.
 */
const readableText = (text: unknown): string =>
  typeof text === "string" ? excerptOf(text, MAX_PREVIEW_LENGTH) : "";

const inOneLine = (text: string): string => text.replace(/\s+/g, " ").trimEnd();
