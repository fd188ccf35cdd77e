// The open text as the whole page uses it. The page has this from its start, the editor itself only after the
// start page is drawn.
export * from "./editing-commands";
export { connectEditor } from "./editor-services";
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
  showsNoteVersion,
} from "./note-session";
export {
  clearSearchInEditor,
  closeEditor,
  jumpToMatchInEditor,
  openDocumentSearch,
} from "./open-view";
export { keepPassage, setSyncScrollEnabled } from "./scroll-sync";
