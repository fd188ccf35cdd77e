// Hands the wiki's editor settings to the editor.
import {
  setAutoCloseBracketsEnabled,
  setHighlightActiveLineEnabled,
  setLineNumbersEnabled,
  setTabSizeValue,
} from "../../editor/page/editor";
import { setAutoSaveSeconds } from "../../editor/page/open-text";
import { followSettings, wikiSetting } from "./live-config";

/** For an editor that is about to open. */
export function editorOptions() {
  const { autoSave, tabSize, lineNumbers, highlightActiveLine, autoCloseBrackets } =
    wikiSetting("editor");
  return {
    autoSaveSeconds: autoSave,
    tabSize,
    lineNumbers,
    highlightActiveLine,
    autoCloseBrackets,
  };
}

/** For the editor that is open. */
export function followEditorSettings(): void {
  followSettings(["editor"], ({ editor }) => {
    setLineNumbersEnabled(editor.lineNumbers);
    setHighlightActiveLineEnabled(editor.highlightActiveLine);
    setAutoCloseBracketsEnabled(editor.autoCloseBrackets);
    setAutoSaveSeconds(editor.autoSave);
    setTabSizeValue(editor.tabSize);
  });
}
