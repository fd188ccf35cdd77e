// Reads and writes single note files. Every path has been resolved before.
import { isUtf8 } from "node:buffer";
import { createHash } from "node:crypto";
import { readFileSync } from "node:fs";
import type { FrontMatter } from "../common/records";
import { atomicWriteFileSync } from "./atomic-write";
import { changeNoteText, frontMatterOf, parseNoteText } from "./note-text";

export interface RawNote {
  frontmatter: FrontMatter;
  body: string;
  /** The file must not be rewritten: its front matter is broken or it is not in UTF-8. */
  invalidFrontmatter?: true;
  frontmatterError?: string;
}

export function readNoteRaw(path: string): RawNote {
  const { text, error: encodingError } = readText(path);
  const note = parseNoteText(text);
  const frontmatterError = note.error ?? encodingError;
  const raw = { frontmatter: frontMatterOf(note), body: note.body };
  return frontmatterError ? { ...raw, invalidFrontmatter: true, frontmatterError } : raw;
}

/** An existing note keeps every line of its file that the new values leave as it was. */
export function writeNoteRaw(path: string, frontmatter: FrontMatter = {}, body = ""): void {
  const stored = readTextIfAny(path);
  const note = parseNoteText(stored.text);
  const error = note.error ?? stored.error;
  if (error) throw invalidFrontMatterError(error);
  const text = changeNoteText(note, frontmatter, body);
  if (text !== stored.text) atomicWriteFileSync(path, text);
}

export function invalidFrontMatterError(message: string | undefined): Error {
  const error = new Error(message || "Invalid YAML frontmatter");
  return Object.assign(error, { code: "INVALID_FRONTMATTER" });
}

/** Tells one body from another; a change of front matter alone does not change it. */
export function noteBodyVersion(body: string | null | undefined): string {
  return createHash("sha256")
    .update(body ?? "", "utf8")
    .digest("hex");
}

function readText(path: string): { text: string; error?: string } {
  const text = readFileSync(path, "utf8");
  // Bytes that are no UTF-8 read as this character, but a note may also hold the character itself.
  const isDamaged = text.includes("\ufffd") && !isUtf8(readFileSync(path));
  return isDamaged ? { text, error: "Die Notizdatei ist nicht in UTF-8 gespeichert." } : { text };
}

function readTextIfAny(path: string): { text: string; error?: string } {
  try {
    return readText(path);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return { text: "" };
    throw error;
  }
}
