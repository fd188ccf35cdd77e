// Splits the text of a note file into front matter and body, and puts it together again so that
// nothing changes that the caller did not change.
import type { FrontMatter } from "../common/records";
import { changeFrontMatter, readFrontMatter, writeFrontMatter } from "./front-matter";
import { normalizeTags } from "./note-values";

const OPENING_LINE = /^---([^\s-]\S*)?[ \t]*\r?\n/;
const CLOSING_LINE = /(?<=\n)---[ \t]*(?:\r?\n|$)/g;
const YAML_LANGUAGES = new Set(["", "yaml", "yml"]);
/** Some tools run such blocks as programs. */
const SCRIPT_LANGUAGES = new Set(["js", "javascript", "coffee", "cson"]);

export interface NoteText {
  /** A byte-order mark, or nothing. */
  mark: string;
  /** The lines around the YAML are kept as they are; nothing when the note has no front matter. */
  block: { opening: string; yaml: string; closing: string } | undefined;
  /** As stored: `tags` can be anything. */
  stored: FrontMatter;
  /** One empty line before the text belongs to neither part. */
  gap: string;
  body: string;
  /** Why the front matter cannot be read; the body is the whole text then. */
  error?: string;
}

/** Raises an error for front matter in a script language, and for no other content. */
export function parseNoteText(text: string): NoteText {
  const mark = text.startsWith("\ufeff") ? "\ufeff" : "";
  const content = mark ? text.slice(1) : text;
  const wholeText = { mark, block: undefined, stored: {}, gap: "", body: content };

  const opening = OPENING_LINE.exec(content);
  const language = opening?.[1]?.toLowerCase() ?? "";
  if (SCRIPT_LANGUAGES.has(language)) throw new Error("Frontmatter-Engine nicht erlaubt.");
  if (!opening || !YAML_LANGUAGES.has(language)) return { ...wholeText, ...splitGap(content) };

  CLOSING_LINE.lastIndex = opening[0].length;
  const closing = CLOSING_LINE.exec(content);
  if (!closing) return wholeText;
  const yaml = content.slice(opening[0].length, closing.index);
  try {
    const stored = readFrontMatter(yaml);
    // A sentence between two lines of hyphens is the beginning of the text.
    if (!stored) return wholeText;
    const block = { opening: opening[0], yaml, closing: closing[0] };
    return { mark, block, stored, ...splitGap(content.slice(CLOSING_LINE.lastIndex)) };
  } catch (error) {
    return { ...wholeText, error: (error as Error).message || "Invalid YAML" };
  }
}

/** The front matter as callers see it: `tags`, when there are any, are a list of texts. */
export function frontMatterOf(note: NoteText): FrontMatter {
  if (!Object.hasOwn(note.stored, "tags")) return note.stored;
  return { ...note.stored, tags: normalizeTags(note.stored.tags) };
}

export function changeNoteText(note: NoteText, frontmatter: FrontMatter, body: string): string {
  const after = withStoredTags(note.stored, frontmatter);
  const gap = note.gap || (/^\r?\n/.test(body) ? "\n" : "");
  const rest = gap + body;
  if (!note.block) return `${note.mark}---\n${writeFrontMatter(after)}---\n${rest}`;
  const { opening, yaml, closing } = note.block;
  const isOpenEnded = rest !== "" && !closing.endsWith("\n");
  const changed = changeFrontMatter(yaml, note.stored, after);
  return note.mark + opening + changed + closing + (isOpenEnded ? "\n" : "") + rest;
}

/** What could not be read as tags stays, unless there are new ones; a text becomes a list. */
function withStoredTags(stored: FrontMatter, frontmatter: FrontMatter): FrontMatter {
  if (!Object.hasOwn(stored, "tags") || !Object.hasOwn(frontmatter, "tags")) return frontmatter;
  const before = normalizeTags(stored.tags);
  const isSame = JSON.stringify(before) === JSON.stringify(frontmatter.tags);
  const becomesList = typeof stored.tags === "string" && before.length > 0;
  return isSame && !becomesList ? { ...frontmatter, tags: stored.tags } : frontmatter;
}

function splitGap(text: string): { gap: string; body: string } {
  const gap = /^\r?\n/.exec(text)?.[0] ?? "";
  return { gap, body: text.slice(gap.length) };
}
