// The editor as the pages use it that show a text in it. There is one for the whole window.
export type { EditorCursorPosition } from "./component/markdown-editor";
export type { EditorSearchSpec } from "./component/search-panel";
export {
  finishPreview,
  isReadOnly,
  moveEditor,
  restoreEditorViewState,
} from "./current-editor";
export {
  setAutoCloseBracketsEnabled,
  setHighlightActiveLineEnabled,
  setLineNumbersEnabled,
  setTabSizeValue,
} from "./editor-settings";
export { type InsertLater, insertLater } from "./held-places";
export { isPreviewCurrent } from "./live-preview";
export { redoInEditor, selectAllInEditor, undoInEditor } from "./menu-commands";
export {
  buildNoteAhead,
  dropNoteAhead,
  type NoteAhead,
  type OpenedNote,
  type OpenNoteOptions,
  type OpenTextOptions,
  openIncomingInEditor,
  openNoteDraftInEditor,
  openNoteInEditor,
  placeCursorBelowLeadingHeading,
  readNoteAhead,
} from "./open-editor";
export { renderPreview } from "./preview/render-preview";
export { endRehearsal, rehearseOpening } from "./rehearsal";
export { restorePlaces } from "./scroll-sync";
