// The editor as the rest of the page uses it. There is one for the whole page.
import "./menu-commands";

export type { EditorCursorPosition } from "./component/markdown-editor";
export type { EditorSearchSpec } from "./component/search-panel";
export {
  closeEditor,
  finishPreview,
  isReadOnly,
  moveEditor,
  restoreEditorViewState,
} from "./current-editor";
export * from "./editing-commands";
export { connectEditor } from "./editor-services";
export {
  setAutoCloseBracketsEnabled,
  setHighlightActiveLineEnabled,
  setLineNumbersEnabled,
  setTabSizeValue,
} from "./editor-settings";
export { isPreviewCurrent } from "./live-preview";
export {
  changeStoredTexts,
  followStoredText,
  forgetUnsaved,
  getEditorGeneration,
  getOpenNoteIdentity,
  getOpenRelPath,
  getSaveError,
  handOverUnsaved,
  holdSavesDuring,
  isDirty,
  isSameOpenNoteIdentity,
  keepUnsaved,
  notesStand,
  type OpenNoteIdentity,
  retargetOpenNote,
  saveNow,
  saveUntilClean,
  setAutoSaveSeconds,
} from "./note-session";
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
  showsNoteVersion,
} from "./open-editor";
export { renderPreview } from "./preview/render-preview";
export { endRehearsal, rehearseOpening } from "./rehearsal";
export { keepPassage, restorePlaces, setSyncScrollEnabled } from "./scroll-sync";
