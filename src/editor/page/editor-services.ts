// What the editor calls upwards. The frame hands it in once, before the first note opens.
import type { NoteRecord, WrittenNote } from "../../wiki/common/records";

export interface EditorServices {
  readNote(relPath: string): Promise<NoteRecord>;
  /** Rejects with the `code` NOTE_CONFLICT when the file holds another version than the expected. */
  saveNote(
    relPath: string,
    body: string,
    frontmatterPatch: null,
    expectedVersion: string | null,
  ): Promise<WrittenNote>;
  /** Keeps it outside the page until it is saved or forgotten. Without it, it goes with the page. */
  keepUnsavedText?(relPath: string, body: string, version: string | null): Promise<unknown>;
  forgetUnsavedText?(): Promise<unknown>;
}

let services: EditorServices | undefined;

export function connectEditor(handedIn: EditorServices): void {
  services = handedIn;
}

export function editorServices(): EditorServices {
  if (!services) throw new Error("connectEditor has not been called");
  return services;
}
