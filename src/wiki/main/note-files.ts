// Reads and writes single note files. Every path has been resolved before.
import { isUtf8 } from "node:buffer";
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { tMain } from "../../i18n/main/i18n-main";
import type { FrontMatter, TextDamage } from "../common/records";
import type { TextChange } from "./change-together";
import { changeNoteText, frontMatterOf, type NoteText, parseNoteText } from "./note-text";

export interface RawNote {
  frontmatter: FrontMatter;
  body: string;
  /** The file must not be rewritten: its front matter is broken or its text is damaged. */
  invalidFrontmatter?: true;
  frontmatterError?: string;
  damage?: TextDamage;
}

interface StoredText {
  text: string;
  damage?: TextDamage;
}

export function readNoteRaw(path: string): RawNote {
  const { text, damage } = readText(path);
  return rawNote(parseNoteText(text), damage);
}

/**
 * For many notes that are changed together: `choose` answers the new front matter, or nothing. The
 * body stays.
 */
export function planFrontMatterChange(
  path: string,
  choose: (note: RawNote) => FrontMatter | undefined,
): TextChange | undefined {
  const { text, damage } = readText(path);
  const note = parseNoteText(text);
  const raw = rawNote(note, damage);
  const frontmatter = choose(raw);
  if (!frontmatter) return undefined;
  if (raw.invalidFrontmatter) throw unwritableNoteError(raw);
  const after = changeNoteText(note, frontmatter, note.body);
  return after === text ? undefined : { path, before: text, after };
}

function rawNote(note: NoteText, damage: TextDamage | undefined): RawNote {
  const raw = { frontmatter: frontMatterOf(note), body: note.body };
  if (damage) {
    const frontmatterError = tMain(`err.fs.${damage}`);
    return { ...raw, invalidFrontmatter: true, frontmatterError, damage };
  }
  return note.error === undefined
    ? raw
    : { ...raw, invalidFrontmatter: true, frontmatterError: note.error };
}

/** An existing note keeps every line of its file that the new values leave as it was. */
export function writeNoteRaw(path: string, frontmatter: FrontMatter = {}, body = ""): void {
  const stored = readTextIfAny(path);
  const note = parseNoteText(stored.text);
  if (stored.damage || note.error !== undefined) {
    throw unwritableNoteError({ damage: stored.damage, frontmatterError: note.error });
  }
  const text = changeNoteText(note, frontmatter, body);
  if (text !== stored.text) atomicWriteFileSync(path, text);
}

export function unwritableNoteError(note: {
  damage?: TextDamage | undefined;
  frontmatterError?: string | undefined;
}): Error {
  const message = note.damage
    ? tMain(`err.fs.${note.damage}`)
    : tMain("err.fs.invalidHead", { text: note.frontmatterError ?? "" });
  return Object.assign(new Error(message), { code: "INVALID_FRONTMATTER" });
}

/** Tells one body from another; a change of front matter alone does not change it. */
export function noteBodyVersion(body: string | null | undefined): string {
  return createHash("sha256")
    .update(body ?? "", "utf8")
    .digest("hex");
}

function readText(path: string): StoredText {
  const text = readFileSync(path, "utf8");
  // Bytes that are no UTF-8 read as this character, but a note may also hold the character itself.
  if (text.includes("\ufffd") && !isUtf8(readFileSync(path))) return { text, damage: "notUtf8" };
  // No text that a page sends may hold this sign.
  return text.includes("\0") ? { text, damage: "holdsNul" } : { text };
}

function readTextIfAny(path: string): StoredText {
  try {
    return readText(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return { text: "" };
    throw error;
  }
}
