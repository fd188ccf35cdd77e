// What the editor calls upwards. The frame hands it in once, before the first note opens.
import type { NoteRecord, WrittenNote } from "../../wiki/common/records";
import { loadWhileIdle } from "./preview/lazy-library";

export interface EditorServices {
  readNote(relPath: string): Promise<NoteRecord>;
  /** Rejects with the `code` NOTE_CONFLICT when the file holds another version than the expected. */
  saveNote(
    relPath: string,
    body: string,
    frontmatterPatch: null,
    expectedVersion: string | null,
  ): Promise<WrittenNote>;
}

/** By then the start page stands and is quiet. */
const IDLE_AFTER_MS = 3000;

let services: EditorServices | undefined;

export function connectEditor(handedIn: EditorServices): void {
  services = handedIn;
  setTimeout(loadWhileIdle, IDLE_AFTER_MS);
}

export function editorServices(): EditorServices {
  if (!services) throw new Error("connectEditor has not been called");
  return services;
}
