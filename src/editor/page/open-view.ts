// The editor of the open text, for all that is on the page before the editor's own code: that is loaded after
// the start page. Nothing here may import it, and until it is there nothing is open.
import type { EditorView } from "@codemirror/view";
import { endSession } from "./note-session";

/** What takes the editor's own code. */
interface EditorActions {
  /** Takes the text from its page. */
  takeDown(): void;
  openDocumentSearch(): boolean;
  clearSearchInEditor(): boolean;
  jumpToMatchInEditor(query: string): void;
}

export let openView: EditorView | null = null;
let actions: EditorActions | null = null;

export function setOpenView(view: EditorView | null): void {
  openView = view;
}

/** Called by the editor as soon as it is loaded. */
export function offerActions(offered: EditorActions): void {
  actions = offered;
}

/** Drops unsaved changes: save first. */
export function closeEditor(): void {
  actions?.takeDown();
  endSession();
}

/** Opens search and replace; returns false without an editor. */
export const openDocumentSearch = (): boolean => actions?.openDocumentSearch() ?? false;

/** Returns whether there was a search, in the editor or marked in the preview. */
export const clearSearchInEditor = (): boolean => actions?.clearSearchInEditor() ?? false;

export const jumpToMatchInEditor = (query: string): void => actions?.jumpToMatchInEditor(query);
