// Reads the inbox's entries, whatever shape they have.
import type { IncomingEntry } from "../common/records";

type Entry = IncomingEntry | null | undefined;

const WEBPAGE_TYPES = ["web", "website", "webpage", "url"];

const LIST_ICONS = new Map([
  ["text", "actions/pencil"],
  ["image", "hardware/camera"],
  ["file", "docs/file"],
  ...WEBPAGE_TYPES.map((type): [string, string] => [type, "network/globe"]),
]);

/** The first value that is a text with more than blanks, without the blanks around it. */
export function incomingFirstText(...values: unknown[]): string {
  for (const value of values) {
    const text = typeof value === "string" ? value.trim() : "";
    if (text) return text;
  }
  return "";
}

export const incomingType = (entry: Entry): string =>
  String(entry?.type ?? "")
    .trim()
    .toLowerCase();

export const isIncomingWebpage = (entry: Entry): boolean =>
  WEBPAGE_TYPES.includes(incomingType(entry));

export function incomingListIconSrc(entry: Entry): string {
  return `assets/icon-library/${LIST_ICONS.get(incomingType(entry)) ?? "navigation/inbox"}.svg`;
}
