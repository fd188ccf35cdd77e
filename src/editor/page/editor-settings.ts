// Settings that apply to the open editor at once and to editors opened later.
import { changeEditorSettings, type EditorSettings } from "./component/markdown-editor";
import { openView } from "./open-view";

/** What an editor gets whose opener names no value. */
const defaults: EditorSettings = {
  tabSize: 2,
  lineNumbers: true,
  highlightActiveLine: true,
  autoCloseBrackets: true,
};

export function settingsFor(named: Partial<EditorSettings>): EditorSettings {
  return {
    tabSize: named.tabSize ?? defaults.tabSize,
    lineNumbers: named.lineNumbers ?? defaults.lineNumbers,
    highlightActiveLine: named.highlightActiveLine ?? defaults.highlightActiveLine,
    autoCloseBrackets: named.autoCloseBrackets ?? defaults.autoCloseBrackets,
  };
}

export function setLineNumbersEnabled(enabled: unknown): void {
  defaults.lineNumbers = Boolean(enabled);
  applyToOpenEditor({ lineNumbers: defaults.lineNumbers });
}

export function setHighlightActiveLineEnabled(enabled: unknown): void {
  defaults.highlightActiveLine = Boolean(enabled);
  applyToOpenEditor({ highlightActiveLine: defaults.highlightActiveLine });
}

export function setAutoCloseBracketsEnabled(enabled: unknown): void {
  defaults.autoCloseBrackets = Boolean(enabled);
  applyToOpenEditor({ autoCloseBrackets: defaults.autoCloseBrackets });
}

/** Later editors take the tab size that their opener names. */
export function setTabSizeValue(size: unknown): void {
  applyToOpenEditor({ tabSize: validTabSize(size) });
}

function validTabSize(size: unknown): number {
  return Math.min(8, Math.max(1, Math.round(Number(size) || 2)));
}

function applyToOpenEditor(settings: Partial<EditorSettings>): void {
  if (openView) changeEditorSettings(openView, settings);
}
