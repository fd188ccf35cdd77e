// Reads the inbox's entries, whatever shape they have, and says in words what they are.
import { endAtWord } from "../../basics/common/shortening";
import type { IncomingListViewModel } from "../../frame/page/features";
import { t } from "../../i18n/page/i18n";
import type { IncomingEntry } from "../common/records";

/**
 * A list may hold gaps, so the helpers below accept a missing entry and answer with a fallback
 * instead of throwing.
 */
type Entry = IncomingEntry | null | undefined;
type ListedEntry = IncomingListViewModel["entries"][number];

export interface IncomingRow extends ListedEntry {
  entry: IncomingEntry;
  type: string;
}

/**
 * Four spellings of one kind; they share an icon and a label.
 */
const WEBPAGE_TYPES = ["web", "website", "webpage", "url"];

const LIST_ICONS = new Map([
  ["text", "actions/pencil"],
  ["image", "hardware/camera"],
  ["file", "docs/file"],
  ...WEBPAGE_TYPES.map((type): [string, string] => [type, "network/globe"]),
]);

const MAX_TITLE_LENGTH = 72;

/** One row for each entry, in the order given. */
export function buildIncomingViewModel(entries: unknown): {
  totalCount: number;
  entries: IncomingRow[];
} {
  // Anything but an array counts as an empty list. A null inside an array still becomes a row,
  // with an empty entry and a null id, so totalCount always equals the number of rows.
  const rows = (Array.isArray(entries) ? entries : []).map((entry: Entry) => ({
    entry: entry ?? {},
    id: typeof entry?.id === "string" ? entry.id : null,
    type: incomingType(entry),
    title: incomingDisplayTitle(entry),
    typeLabel: incomingTypeLabel(entry),
    createdAt: incomingFirstText(entry?.createdAt, entry?.updatedAt) || null,
  }));
  return { totalCount: rows.length, entries: rows };
}

export function incomingTypeLabel(entry: Entry): string {
  if (isIncomingWebpage(entry)) return t("app.incomingData.typeWeb");
  switch (incomingType(entry)) {
    case "text":
      return t("app.incomingData.typeText");
    case "file":
      return t("app.incomingData.typeFile");
    case "image":
      return t("app.incomingData.typeImage");
    default:
      return t("app.incomingData.typeFallback");
  }
}

export function incomingDisplayTitle(entry: Entry): string {
  // A name given to the entry comes first, then the first line of its text, then its address, and
  // last the words for an untitled entry.
  const name = incomingFirstText(entry?.title, entry?.name, entry?.fileName, entry?.filename);
  if (name) return name;
  // The text is trimmed before it is split, so blank lines at its start never become the title:
  // "\n \n  Rosen \r\nschneiden" gives "Rosen \r", which the trim below turns into "Rosen".
  const [firstLine = ""] = incomingFirstText(entry?.text, entry?.content).split("\n");
  return (
    endAtWord(firstLine.trim(), MAX_TITLE_LENGTH) ||
    incomingFirstText(entry?.url, entry?.sourceUrl, sourceOf(entry).url) ||
    t("app.incomingData.untitled")
  );
}

/** The page that an entry comes from. */
export const incomingSourceUrl = (entry: Entry): string =>
  incomingFirstText(entry?.sourceUrl, entry?.url, sourceOf(entry).url);

/** Older entries hold a text there. */
export const sourceOf = (entry: Entry): Record<string, unknown> => recordOf(entry?.source);

export const attachmentOf = (entry: Entry): Record<string, unknown> => recordOf(entry?.attachment);

/** The first value that is a text with more than blanks, without the blanks around it. */
export function incomingFirstText(...values: unknown[]): string {
  // Values of another kind are passed over, not converted: a title of 5 lets the name have its
  // turn.
  for (const value of values) {
    const text = typeof value === "string" ? value.trim() : "";
    if (text) return text;
  }
  return "";
}

/**
 * Makes types comparable: " WebPage " becomes "webpage", and a missing type becomes an empty text,
 * which leads to the fallback label and icon.
 */
export const incomingType = (entry: Entry): string =>
  String(entry?.type ?? "")
    .trim()
    .toLowerCase();

export const isIncomingWebpage = (entry: Entry): boolean =>
  WEBPAGE_TYPES.includes(incomingType(entry));

export function incomingListIconSrc(entry: Entry): string {
  return `assets/icon-library/${LIST_ICONS.get(incomingType(entry)) ?? "navigation/inbox"}.svg`;
}

/**
 * The entry's own name wins over the attachment's, and that one over the source's.
 */
export function incomingFileName(entry: Entry): string {
  const source = sourceOf(entry);
  return incomingFirstText(
    entry?.fileName,
    entry?.filename,
    attachmentOf(entry).fileName,
    source.fileName,
    source.filename,
  );
}

/**
 * A text, a number or null becomes an empty record, so callers can read a field of it and simply
 * get undefined.
 */
const recordOf = (value: unknown): Record<string, unknown> =>
  typeof value === "object" && value !== null ? (value as Record<string, unknown>) : {};
