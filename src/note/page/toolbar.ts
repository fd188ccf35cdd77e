// The toolbar between the header and the text of a note. A further command needs an entry in one of
// the lists below and nothing else; its place in the list is its place in the bar.
import {
  Bold,
  Code,
  Columns2,
  Eye,
  FileDown,
  Focus,
  Heading,
  Highlighter,
  Italic,
  LayoutTemplate,
  Link,
  List,
  Minus,
  MoveVertical,
  PencilLine,
  Quote,
  Redo2,
  RemoveFormatting,
  Sigma,
  SquareCode,
  Strikethrough,
  TextSearch,
  Underline,
  Undo2,
} from "lucide-static";
import { openDocumentSearch, redoInEditor, undoInEditor } from "../../editor/page/editor";
import { element } from "../../frame/page/element";
import { toggleFocusMode } from "../../frame/page/focus-mode";
import { localizeKeyCombo } from "../../frame/page/key-names";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { wireMenuButton } from "./button-menu";
import { triggerExportMenuFlow } from "./export-menu";
import { openHeadingMenu, openListMenu } from "./line-menus";
import { saveNoteAsTemplate } from "./save-as-template";
import { svgIcon } from "./svg-icon";
import {
  insertFormula,
  insertLink,
  insertRule,
  stripFormatting,
  toggleQuote,
  wrap,
} from "./text-commands";
import { wireSyncScroll, wireViewToggle } from "./view-mode";

interface Command {
  /** How other parts of the page find the button. */
  id?: string;
  format?: string;
  icon: string;
  name: MessageKey;
  /** Follows the name in the tooltip: the Markdown that is written, or the keys. */
  hint?: string;
  opensMenu?: true;
  run: (button: HTMLButtonElement) => void;
}

interface Group {
  name: MessageKey;
  commands: Command[];
}

const HISTORY: Command[] = [
  { id: "btnUndo", icon: Undo2, name: "common.undo", hint: "Strg+Z", run: undoInEditor },
  { id: "btnRedo", icon: Redo2, name: "common.redo", hint: "Strg+Y", run: redoInEditor },
];

const WRITING: Group[] = [
  {
    name: "editor.formatGroup",
    commands: [
      {
        format: "bold",
        icon: Bold,
        name: "editor.bold",
        hint: "**Text**",
        run: wrap("**", "editor.boldPlaceholder"),
      },
      {
        format: "italic",
        icon: Italic,
        name: "editor.italic",
        hint: "*Text*",
        run: wrap("*", "editor.italicPlaceholder"),
      },
      {
        format: "strike",
        icon: Strikethrough,
        name: "editor.strikethrough",
        hint: "~~Text~~",
        run: wrap("~~", "editor.strikePlaceholder"),
      },
      {
        format: "underline",
        icon: Underline,
        name: "editor.underline",
        hint: "<u>Text</u>",
        run: wrap("<u>", "editor.underlinePlaceholder", "</u>"),
      },
      {
        format: "highlight",
        icon: Highlighter,
        name: "editor.highlight",
        hint: "==Text==",
        run: wrap("==", "editor.highlightPlaceholder"),
      },
      {
        format: "inlinecode",
        icon: Code,
        name: "editor.inlineCode",
        hint: "`Code`",
        run: wrap("`", "editor.inlineCodePlaceholder"),
      },
      {
        id: "btnHeadingMenu",
        icon: Heading,
        name: "editor.headingMenu",
        opensMenu: true,
        run: (button) => void openHeadingMenu(button),
      },
    ],
  },
  {
    name: "editor.listGroup",
    commands: [
      {
        id: "btnListMenu",
        icon: List,
        name: "editor.listGroup",
        opensMenu: true,
        run: (button) => void openListMenu(button),
      },
    ],
  },
  {
    name: "editor.insertGroup",
    commands: [
      {
        format: "link",
        icon: Link,
        name: "editor.insertLink",
        hint: "[Text](URL)",
        run: () => void insertLink(),
      },
      {
        format: "hr",
        icon: Minus,
        name: "editor.horizontalRule",
        hint: "---",
        run: insertRule,
      },
      {
        format: "latex",
        icon: Sigma,
        name: "editor.mathBlock",
        hint: "$...$",
        run: insertFormula,
      },
    ],
  },
  {
    name: "editor.markdownGroup",
    commands: [
      {
        format: "code",
        icon: SquareCode,
        name: "editor.codeBlock",
        hint: "```",
        run: wrap("\n```\n", "editor.codeBlockPlaceholder"),
      },
      { format: "quote", icon: Quote, name: "editor.quote", run: toggleQuote },
      {
        id: "btnStripFormatting",
        format: "strip",
        icon: RemoveFormatting,
        name: "editor.stripFormatting",
        run: stripFormatting,
      },
    ],
  },
];

const DOCUMENT: Command[] = [
  {
    id: "btnFindReplace",
    icon: TextSearch,
    name: "editor.findReplace",
    hint: "Strg+F",
    run: openDocumentSearch,
  },
  {
    id: "btnExport",
    icon: FileDown,
    name: "editor.exportNote",
    opensMenu: true,
    run: (button) => void triggerExportMenuFlow(button),
  },
  {
    id: "btnSaveAsTemplate",
    icon: LayoutTemplate,
    name: "editor.saveAsTemplate",
    run: () => void saveNoteAsTemplate(),
  },
];

const VIEWS: [mode: string, icon: string, name: MessageKey, hint: MessageKey][] = [
  ["editor", PencilLine, "editor.viewEditorTitle", "editor.viewEditor"],
  ["split", Columns2, "editor.viewSplitTitle", "editor.viewSplit"],
  ["preview", Eye, "editor.viewPreviewTitle", "editor.viewPreview"],
];

export interface Toolbar {
  element: HTMLElement;
  /** Writes the names of all buttons in the current language. */
  label(): void;
}

/** `documentButtons` follow those of the document group. */
export function createToolbar(...documentButtons: HTMLElement[]): Toolbar {
  const labels: (() => void)[] = [];
  const button = (command: Command) => commandButton(command, labels);
  const group = (name: MessageKey, look: string, controls: HTMLElement[]) => {
    const label = element("span", { class: "toolbar-group-label", "aria-hidden": "true" });
    const made = element(
      "div",
      { class: `toolbar-group ${look}`.trim(), role: "group" },
      label,
      element("div", { class: "toolbar-group-controls" }, ...controls),
    );
    labels.push(() => {
      label.textContent = t(name);
      made.setAttribute("aria-label", t(name));
    });
    return made;
  };

  const syncScroll = button({
    id: "btnSyncScroll",
    icon: MoveVertical,
    name: "editor.syncScroll",
    run: () => {},
  });
  syncScroll.classList.add("icon-btn", "sync-scroll-toggle");
  wireSyncScroll(syncScroll);
  const focusMode = button({
    id: "btnFocusMode",
    icon: Focus,
    name: "editor.focusMode",
    run: () => toggleFocusMode({ focusWorkArea: true }),
  });
  const divider = element("span", { class: "toolbar-divider", "aria-hidden": "true" });
  const view = [viewToggle(labels), syncScroll, focusMode, divider, ...HISTORY.map(button)];

  const toolbar = element(
    "div",
    { id: "editorToolbar", class: "note-toolbar", role: "toolbar" },
    group("editor.viewGroup", "toolbar-view-group", view),
    element(
      "div",
      { id: "formatToolbar", class: "format-toolbar" },
      ...WRITING.map(({ name, commands }) => group(name, "", commands.map(button))),
    ),
    group("editor.docGroup", "toolbar-document-group", [
      ...DOCUMENT.map(button),
      ...documentButtons,
    ]),
  );
  toolbar.addEventListener("keydown", moveFocus);
  labels.push(() => toolbar.setAttribute("aria-label", t("editor.toolbarAria")));
  const label = () => {
    for (const write of labels) write();
  };
  label();
  return { element: toolbar, label };
}

/** The arrow keys move through the bar, past what can't be used at the moment. */
function moveFocus(event: KeyboardEvent): void {
  const bar = event.currentTarget as HTMLElement;
  const buttons = [...bar.querySelectorAll("button")].filter((button) => !button.disabled);
  const place = buttons.indexOf(event.target as HTMLButtonElement);
  const next = { ArrowLeft: place - 1, ArrowRight: place + 1, Home: 0, End: -1 }[event.key];
  if (place < 0 || next === undefined || event.ctrlKey || event.altKey || event.metaKey) return;
  event.preventDefault();
  buttons.at(next % buttons.length)?.focus();
}

function viewToggle(labels: (() => void)[]): HTMLElement {
  const toggle = element(
    "div",
    { id: "viewToggle", class: "view-toggle" },
    ...VIEWS.map(([mode, icon, name, hint]) => {
      const button = element("button", { type: "button", "data-mode": mode }, svgIcon(icon));
      labels.push(() => setNames(button, t(name), t(hint)));
      return button;
    }),
  );
  wireViewToggle(toggle);
  return toggle;
}

function commandButton(command: Command, labels: (() => void)[]): HTMLButtonElement {
  const { id, format, icon, name, hint, opensMenu, run } = command;
  const button = element(
    "button",
    {
      type: "button",
      class: "toolbar-btn",
      id,
      "data-fmt": format,
    },
    svgIcon(icon),
  );
  if (opensMenu) wireMenuButton(button, () => run(button));
  else button.addEventListener("click", () => run(button));
  labels.push(() => setNames(button, t(name), hint && localizeKeyCombo(hint)));
  return button;
}

function setNames(button: HTMLElement, name: string, hint?: string): void {
  button.title = hint ? `${name} (${hint})` : name;
  button.setAttribute("aria-label", name);
}
