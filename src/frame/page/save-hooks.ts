// What the shown note page wants to hear of a save. Every save that is started outside the note page
// passes these hooks on, so that the page's label and the status bar report the outcome.
import type { WrittenNote } from "../../wiki/common/records";

export interface SaveHooks {
  onSaved: (written: WrittenNote) => void;
  onSaveError: (error: unknown) => void;
}

export let currentOnSaved: SaveHooks["onSaved"] = () => {};
export let currentOnSaveError: SaveHooks["onSaveError"] = () => {};

export function setSaveHooks({ onSaved, onSaveError }: SaveHooks): void {
  currentOnSaved = onSaved;
  currentOnSaveError = onSaveError;
}
