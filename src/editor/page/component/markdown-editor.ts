// The text editor of a note: configures the component for Markdown.
import { autocompletion } from "@codemirror/autocomplete";
import { defaultKeymap, history, historyKeymap, indentWithTab } from "@codemirror/commands";
import { indentUnit } from "@codemirror/language";
import { searchKeymap } from "@codemirror/search";
import { type ChangeDesc, Compartment, EditorState, type Extension, Prec } from "@codemirror/state";
import {
  drawSelection,
  dropCursor,
  EditorView,
  highlightActiveLine,
  highlightActiveLineGutter,
  type KeyBinding,
  keymap,
  lineNumbers,
  ViewPlugin,
} from "@codemirror/view";
import { completionCountAnnouncer } from "./completion-count";
import { markdownHighlighting } from "./highlighting";
import { rememberLineEndings } from "./line-endings";
import { headMarks, unwrappedLineMarks, wikiLinkMarks } from "./line-marks";
import { listKeys } from "./list-keys";
import { markdownSyntax } from "./markdown-syntax";
import { pairedSigns } from "./paired-signs";
import { watchSize } from "./resize";
import { type EditorSearchSpec, escapeKey, noteSearch, searchKeys } from "./search-panel";
import { type SlashCommandHandler, slashCommands } from "./slash-command";
import { type GetNoteIndex, wikiLinkCompletionSource } from "./wikilink-completion";

/** What can change while the editor lives, without losing text, selection or undo history. */
export interface EditorSettings {
  /** A whole number from 1 to 8. */
  tabSize: number;
  lineNumbers: boolean;
  highlightActiveLine: boolean;
  autoCloseBrackets: boolean;
}

export interface EditorCursorPosition {
  /** Line and column count from 1, the offset from 0. */
  line: number;
  column: number;
  offset: number;
}

export interface MarkdownEditorOptions {
  parent?: HTMLElement;
  settings: EditorSettings;
  doc?: string;
  readOnly?: boolean;
  getNoteIndex?: GetNoteIndex;
  ariaLabel?: () => string;
  completionDetailLabel?: string;
  /** Reads nothing of the text: a long note is not put together for every key. */
  onChange?: (changes: ChangeDesc) => void;
  onCursorActivity?: (position: EditorCursorPosition) => void;
  getSlashCommand?: () => SlashCommandHandler | undefined;
  onSearchQueryChange?: (spec: EditorSearchSpec) => void;
}

/** Alt with an arrow key belongs to the window: it opens the neighbouring note. */
const editingKeys = defaultKeymap.filter(({ key }) => !/^Alt-Arrow(Left|Right)$/.test(key ?? ""));

const settingParts: {
  [Name in keyof EditorSettings]: [Compartment, (value: EditorSettings[Name]) => Extension];
} = {
  tabSize: [
    new Compartment(),
    (size) => [EditorState.tabSize.of(size), indentUnit.of(" ".repeat(size))],
  ],
  lineNumbers: [new Compartment(), (on) => (on ? lineNumbers() : [])],
  highlightActiveLine: [
    new Compartment(),
    (on) => (on ? [highlightActiveLine(), highlightActiveLineGutter()] : []),
  ],
  autoCloseBrackets: [new Compartment(), (on) => (on ? pairedSigns : [])],
};

const wikiLinks = new Compartment();

export function createMarkdownEditor(options: MarkdownEditorOptions): EditorView {
  const { parent, doc = "", readOnly = false, getNoteIndex, onCursorActivity } = options;
  const setting = <Name extends keyof EditorSettings>(name: Name) => {
    const [part, extension] = settingParts[name];
    return part.of(extension(options.settings[name]));
  };
  return new EditorView({
    ...(parent && { parent }),
    doc,
    // Of two bindings for one key the earlier wins.
    extensions: [
      setting("lineNumbers"),
      setting("highlightActiveLine"),
      history(),
      keymap.of(pageKeys),
      noteSearch(options.onSearchQueryChange),
      EditorState.allowMultipleSelections.of(true),
      drawSelection(),
      dropCursor(),
      keymap.of([escapeKey, ...editingKeys, indentWithTab, ...historyKeymap, ...searchKeymap]),
      markdownSyntax.extension,
      Prec.high(keymap.of(listKeys)),
      autocompletion({
        override: [wikiLinkCompletionSource(getNoteIndex, options.completionDetailLabel)],
        icons: false,
      }),
      markdownHighlighting,
      setting("tabSize"),
      readOnly ? [readOnlyText, headMarks] : [],
      setting("autoCloseBrackets"),
      EditorView.lineWrapping,
      measuredAgain,
      keepCursor,
      focusFromScrollBar,
      unwrappedLineMarks(),
      wikiLinks.of(wikiLinkMarks(getNoteIndex)),
      rememberLineEndings(doc),
      // Only the text is spelled, not what is searched for.
      EditorView.editorAttributes.of({ spellcheck: "false" }),
      // Asked for anew with every change: the language may be another one by now.
      EditorView.contentAttributes.of(() => ({
        spellcheck: "true",
        "aria-multiline": "true",
        ...(options.ariaLabel ? { "aria-label": options.ariaLabel() } : {}),
      })),
      completionCountAnnouncer(),
      EditorView.updateListener.of(({ state, changes, docChanged, selectionSet }) => {
        if (docChanged) options.onChange?.(changes);
        if (docChanged || selectionSet) onCursorActivity?.(cursorPosition(state));
      }),
      options.getSlashCommand ? slashCommands(options.getSlashCommand) : [],
    ],
  });
}

export function changeEditorSettings(view: EditorView, settings: Partial<EditorSettings>): void {
  const change = <Name extends keyof EditorSettings>(name: Name) => {
    const value = settings[name];
    const [part, extension] = settingParts[name];
    return value === undefined ? [] : part.reconfigure(extension(value));
  };
  const names = Object.keys(settingParts) as (keyof EditorSettings)[];
  view.dispatch({ effects: names.flatMap(change) });
}

/** Puts the living editor into another place of the page. */
export function moveMarkdownEditor(
  view: EditorView,
  parent: HTMLElement,
  getNoteIndex: GetNoteIndex | undefined,
): void {
  // Attaching it anew would cost the focus, and with it the cursor.
  if (view.dom.parentElement !== parent) parent.append(view.dom);
  view.dispatch({ effects: wikiLinks.reconfigure(wikiLinkMarks(getNoteIndex)) });
  view.requestMeasure();
}

export function cursorPosition(state: EditorState): EditorCursorPosition {
  const { head } = state.selection.main;
  const line = state.doc.lineAt(head);
  return { line: line.number, column: head - line.from + 1, offset: head };
}

/** Also refuses what buttons and menus of the page would write; copying stays possible by key. */
const readOnlyText: Extension = [
  EditorState.readOnly.of(true),
  EditorState.changeFilter.of(() => false),
  EditorView.editable.of(false),
  EditorView.contentAttributes.of({ tabindex: "0" }),
];

/** The component watches its frame only, and would miss another font or line height. */
const measuredAgain: Extension = ViewPlugin.define((view) => ({
  destroy: watchSize(view.contentDOM, () => view.requestMeasure()),
}));

/** On focus the engine puts its cursor at the start, right after the event. */
const keepCursor = EditorView.domEventObservers({
  focus: (_event, view) => queueMicrotask(() => view.hasFocus && view.dispatch()),
  // Arrow keys would go to where the engine has its cursor, and take the focus back there.
  blur(_event, { contentDOM }) {
    const selection = getSelection();
    const isLeft = document.activeElement !== contentDOM;
    if (isLeft && contentDOM.contains(selection?.anchorNode ?? null)) selection?.removeAllRanges();
  },
});

/** Whoever drags the scroll bar gives it the focus, and writes on afterwards. */
const focusFromScrollBar: Extension = ViewPlugin.define((view) => {
  const { scrollDOM } = view;
  const writeOn = () => view.focus();
  scrollDOM.addEventListener("focus", writeOn);
  return { destroy: () => scrollDOM.removeEventListener("focus", writeOn) };
});

/** The window makes the selection italic. */
const pageKeys: KeyBinding[] = [{ key: "Mod-i", run: () => true }, ...searchKeys];
