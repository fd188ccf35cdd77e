// Hands the wiki's editor settings to the editor.
import {
  setAutoCloseBracketsEnabled,
  setAutoSaveSeconds,
  setHighlightActiveLineEnabled,
  setLineNumbersEnabled,
  setTabSizeValue,
} from "../../editor/page/editor";
import type { ProjectConfig } from "../../wiki/common/records";

const AUTOSAVE_SECONDS = 30;

export function applyEditorPreferences(config: ProjectConfig): void {
  const editor = editorConfig(config);
  setLineNumbersEnabled(editor.lineNumbers !== false);
  setHighlightActiveLineEnabled(editor.highlightActiveLine !== false);
  setAutoCloseBracketsEnabled(editor.autoCloseBrackets !== false);
  setAutoSaveSeconds(Number(editor.autoSave ?? AUTOSAVE_SECONDS));
  setTabSizeValue(editor.tabSize);
}

export const editorConfig = (config: ProjectConfig): Record<string, unknown> =>
  (config.editor as Record<string, unknown> | undefined) ?? {};
