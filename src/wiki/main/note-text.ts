// Splits the text of a note file into front matter and body, and puts it together again so that
// nothing changes that the caller did not change.
import { tMain } from "../../i18n/main/i18n-main";
import type { FrontMatter } from "../common/records";
import { changeFrontMatter, readFrontMatter, writeFrontMatter } from "./front-matter";
import { isTagList, normalizeTags } from "./note-values";

const BYTE_ORDER_MARK = "\ufeff";
const OPENING_LINE = /^\ufeff?---([^\s-]\S*)?[ \t]*\r?\n/;
const CLOSING_LINE = /---[ \t]*(?:\r?\n|$)/y;
const YAML_LANGUAGES = ["yaml", "yml"];
/** Some tools run blocks in these languages as programs. */
const SCRIPT_LANGUAGES = ["js", "javascript", "coffee", "cson"];

/** The first five parts make up the text, in this order. */
export interface NoteText {
  /** Up to the YAML; without front matter at most a byte-order mark. */
  opening: string;
  /** Nothing when the note has no front matter. */
  yaml: string | undefined;
  closing: string;
  /** One empty line before the body belongs to neither part. */
  gap: string;
  body: string;
  /** As the file holds it: `tags` can be anything. */
  stored: FrontMatter;
  /** Why the front matter cannot be read; the body is the whole text then. */
  error?: string;
}

/** Raises an error for front matter in a script language, and for no other content. */
export function parseNoteText(text: string): NoteText {
  const openingLine = OPENING_LINE.exec(text);
  if (!openingLine) return withoutFrontMatter(text);
  const language = openingLine[1]?.toLowerCase() ?? "yaml";
  if (SCRIPT_LANGUAGES.includes(language)) throw new Error(tMain("err.fs.scriptHead"));
  const opening = openingLine[0];
  const closing = YAML_LANGUAGES.includes(language)
    ? findClosingLine(text, opening.length)
    : undefined;
  if (!closing) return withoutFrontMatter(text);

  const yaml = text.slice(opening.length, closing.start);
  let stored: FrontMatter | undefined;
  try {
    stored = readFrontMatter(yaml);
  } catch (error) {
    return { ...withoutFrontMatter(text), error: (error as Error).message || "Invalid YAML" };
  }
  // A sentence between two lines of hyphens is the beginning of the text.
  if (!stored) return withoutFrontMatter(text);
  const gap = gapAt(text, closing.end);
  const body = text.slice(closing.end + gap.length);
  return { opening, yaml, closing: text.slice(closing.start, closing.end), gap, body, stored };
}

/** The body of a text whose front matter ends at `position`. */
export function bodyAfter(text: string, position: number): string {
  return text.slice(position + gapAt(text, position).length);
}

/** The front matter as callers see it: `tags`, when there are any, are a list of texts. */
export function frontMatterOf({ stored }: NoteText): FrontMatter {
  if (!Object.hasOwn(stored, "tags") || isTagList(stored.tags)) return stored;
  return { ...stored, tags: normalizeTags(stored.tags) };
}

export function changeNoteText(note: NoteText, frontmatter: FrontMatter, body: string): string {
  const after = withStoredTags(note.stored, frontmatter);
  const rest = (note.gap || gapAt(body, 0)) + body;
  if (note.yaml === undefined) {
    return `${note.opening}---\n${writeFrontMatter(after)}---\n${rest}`;
  }
  const closing = rest && !note.closing.endsWith("\n") ? `${note.closing}\n` : note.closing;
  return note.opening + changeFrontMatter(note.yaml, note.stored, after) + closing + rest;
}

/** What could not be read as tags stays, unless there are new ones; a text becomes a list. */
function withStoredTags(stored: FrontMatter, frontmatter: FrontMatter): FrontMatter {
  if (!Object.hasOwn(stored, "tags") || !Object.hasOwn(frontmatter, "tags")) return frontmatter;
  const before = normalizeTags(stored.tags);
  const isSame = JSON.stringify(before) === JSON.stringify(frontmatter.tags);
  const becomesList = typeof stored.tags === "string" && before.length > 0;
  return isSame && !becomesList ? { ...frontmatter, tags: stored.tags } : frontmatter;
}

function withoutFrontMatter(text: string): NoteText {
  const opening = text.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : "";
  const gap = gapAt(text, opening.length);
  const body = bodyAfter(text, opening.length);
  return { opening, yaml: undefined, closing: "", gap, body, stored: {} };
}

function findClosingLine(text: string, from: number): { start: number; end: number } | undefined {
  let start = from;
  do {
    CLOSING_LINE.lastIndex = start;
    if (CLOSING_LINE.test(text)) return { start, end: CLOSING_LINE.lastIndex };
    start = text.indexOf("\n---", start) + 1;
  } while (start > 0);
  return undefined;
}

function gapAt(text: string, position: number): string {
  if (text.startsWith("\n", position)) return "\n";
  return text.startsWith("\r\n", position) ? "\r\n" : "";
}
