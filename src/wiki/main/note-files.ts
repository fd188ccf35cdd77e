// Reads and writes single note files. Every path has been resolved before.
import { isUtf8 } from "node:buffer";
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { tMain } from "../../i18n/main/i18n-main";
import type { FrontMatter } from "../common/records";
import { atomicWriteFileSync } from "./atomic-write";
import type { TextChange } from "./change-together";
import { changeNoteText, frontMatterOf, type NoteText, parseNoteText } from "./note-text";

export interface RawNote {
  frontmatter: FrontMatter;
  body: string;
  /** The file must not be rewritten: its front matter is broken or it is not in UTF-8. */
  invalidFrontmatter?: true;
  frontmatterError?: string;
  notUtf8?: true;
}

export function readNoteRaw(path: string): RawNote {
  const { text, notUtf8 } = readText(path);
  return rawNote(parseNoteText(text), notUtf8);
}

/**
 * For many notes that are changed together: `choose` answers the new front matter, or nothing. The
 * body stays.
 */
export function planFrontMatterChange(
  path: string,
  choose: (note: RawNote) => FrontMatter | undefined,
): TextChange | undefined {
  const { text, notUtf8 } = readText(path);
  const note = parseNoteText(text);
  const raw = rawNote(note, notUtf8);
  const frontmatter = choose(raw);
  if (!frontmatter) return undefined;
  if (raw.invalidFrontmatter) throw unwritableNoteError(raw);
  const after = changeNoteText(note, frontmatter, note.body);
  return after === text ? undefined : { path, before: text, after };
}

function rawNote(note: NoteText, notUtf8: true | undefined): RawNote {
  const raw = { frontmatter: frontMatterOf(note), body: note.body };
  if (notUtf8) {
    const frontmatterError = tMain("err.fs.notUtf8");
    return { ...raw, invalidFrontmatter: true, frontmatterError, notUtf8 };
  }
  return note.error === undefined
    ? raw
    : { ...raw, invalidFrontmatter: true, frontmatterError: note.error };
}

/** An existing note keeps every line of its file that the new values leave as it was. */
export function writeNoteRaw(path: string, frontmatter: FrontMatter = {}, body = ""): void {
  const stored = readTextIfAny(path);
  const note = parseNoteText(stored.text);
  if (stored.notUtf8 || note.error !== undefined) {
    throw unwritableNoteError({ notUtf8: stored.notUtf8, frontmatterError: note.error });
  }
  const text = changeNoteText(note, frontmatter, body);
  if (text !== stored.text) atomicWriteFileSync(path, text);
}

export function unwritableNoteError(note: {
  notUtf8?: true | undefined;
  frontmatterError?: string | undefined;
}): Error {
  const message = note.notUtf8
    ? tMain("err.fs.notUtf8")
    : tMain("err.fs.invalidHead", { text: note.frontmatterError ?? "" });
  return Object.assign(new Error(message), { code: "INVALID_FRONTMATTER" });
}

/** Tells one body from another; a change of front matter alone does not change it. */
export function noteBodyVersion(body: string | null | undefined): string {
  return createHash("sha256")
    .update(body ?? "", "utf8")
    .digest("hex");
}

function readText(path: string): { text: string; notUtf8?: true } {
  const text = readFileSync(path, "utf8");
  // Bytes that are no UTF-8 read as this character, but a note may also hold the character itself.
  const isDamaged = text.includes("\ufffd") && !isUtf8(readFileSync(path));
  return isDamaged ? { text, notUtf8: true } : { text };
}

function readTextIfAny(path: string): { text: string; notUtf8?: true } {
  try {
    return readText(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return { text: "" };
    throw error;
  }
}
