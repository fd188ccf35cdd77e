// The commands of a note's toolbar. A further one needs an entry here and nothing else; its place in
// the list is its place in the bar.
import {
  Bold,
  Code,
  FileDown,
  Heading,
  Highlighter,
  Italic,
  LayoutTemplate,
  Link,
  List,
  Minus,
  Quote,
  Redo2,
  RemoveFormatting,
  Sigma,
  Smile,
  SquareCode,
  Strikethrough,
  TextSearch,
  Underline,
  Undo2,
} from "lucide-static";
import { openDocumentSearch, redoInEditor, undoInEditor } from "../../editor/page/editor";
import type { MessageKey } from "../../i18n/page/i18n";
import { triggerExportMenuFlow } from "./export-menu";
import { showIconPicker } from "./icon-picker/icon-picker";
import { openHeadingMenu, openListMenu } from "./line-menus";
import { saveNoteAsTemplate } from "./save-as-template";
import {
  insertFormula,
  insertLink,
  insertRule,
  stripFormatting,
  toggleQuote,
  wrap,
} from "./text-commands";

export interface ToolbarCommand {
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

interface ToolbarGroup {
  name: MessageKey;
  commands: ToolbarCommand[];
}

export const HISTORY: ToolbarCommand[] = [
  { id: "btnUndo", icon: Undo2, name: "common.undo", hint: "Strg+Z", run: undoInEditor },
  { id: "btnRedo", icon: Redo2, name: "common.redo", hint: "Strg+Y", run: redoInEditor },
];

/** Switched off while the text itself is hidden. */
export const WRITING: ToolbarGroup[] = [
  {
    name: "editor.formatGroup",
    commands: [
      {
        id: "btnEmoji",
        icon: Smile,
        name: "editor.insertEmoji",
        run: (button) => void showIconPicker(button),
      },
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

export const DOCUMENT: ToolbarCommand[] = [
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
