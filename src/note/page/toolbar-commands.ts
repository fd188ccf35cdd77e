// The commands of a note's toolbar. A further one needs an entry here and nothing else; its place in
// the list is its place in the bar.
import {
  Bold,
  Code,
  FileDown,
  FileSymlink,
  Heading,
  Highlighter,
  Image,
  Italic,
  LayoutTemplate,
  Link,
  List,
  MessageSquareWarning,
  Minus,
  Quote,
  ReceiptText,
  Redo2,
  RemoveFormatting,
  Sigma,
  Smile,
  SquareCode,
  Strikethrough,
  Table,
  TextSearch,
  Underline,
  Undo2,
} from "lucide-static";
import { redoInEditor, undoInEditor } from "../../editor/page/editor";
import { openDocumentSearch } from "../../editor/page/open-text";
import type { MessageKey } from "../../i18n/page/i18n";
import { triggerExportMenuFlow } from "./export-menu";
import { showIconPicker } from "./icon-picker/icon-picker";
import { showCalloutPicker, showSummenChecklistePicker } from "./insert-pickers";
import { openHeadingMenu, openListMenu } from "./line-menus";
import { pickImageFilesForNote } from "./note-images";
import { saveNoteAsTemplate } from "./save-as-template";
import { showTablePicker } from "./table-picker";
import {
  insertFormula,
  insertLink,
  insertRule,
  insertWikiLink,
  stripFormatting,
  toggleFormat,
  toggleQuote,
} from "./text-commands";

/**
 * `commandButton` in the toolbar turns each entry into a button. Of `keys` and `hint` only one
 * reaches the tooltip: where both are given, the keys win. They are merely shown there, and
 * setting `keys` doesn't bind a shortcut.
 */
export interface ToolbarCommand {
  /** How other parts of the page find the button. */
  id?: string;
  /**
   * Ends up as `data-fmt` on the button. It doesn't choose what is written; `run` alone does that.
   */
  format?: string;
  icon: string;
  /**
   * A key, not a text: it is translated whenever the toolbar's `label()` runs, and so follows the
   * language.
   */
  name: MessageKey;
  /** Follows the name in the tooltip: the Markdown that is written. */
  hint?: string;
  /** So do the keys, where there are any. */
  keys?: string;
  /**
   * Decides how the button is wired: with it, `run` is started through `wireMenuButton`, without
   * it by a plain click listener. It is passed on there, so it should fit what `run` really opens.
   */
  opens?: "menu" | "dialog";
  /** In a narrow bar it stands in the menu at the end: the higher the number, the longer it stays. */
  rare?: 1 | 2 | 3;
  /**
   * Gets the button that was pressed, for menus and pickers that need it. Nothing waits for the
   * result, so an asynchronous command has to deal with its own failures.
   */
  run: (button: HTMLButtonElement) => void;
}

/**
 * The name serves twice, as the visible caption and as the group's name for screen readers. The
 * commands appear in the order given here.
 */
interface ToolbarGroup {
  name: MessageKey;
  commands: ToolbarCommand[];
}

/**
 * These stand in the view group, behind its divider, and not among the writing groups in the
 * element `formatToolbar`. Undo and redo thus don't belong to what is switched off with `WRITING`.
 */
export const HISTORY: ToolbarCommand[] = [
  { id: "btnUndo", icon: Undo2, name: "common.undo", rare: 2, keys: "Mod+Z", run: undoInEditor },
  { id: "btnRedo", icon: Redo2, name: "common.redo", rare: 2, keys: "Mod+Y", run: redoInEditor },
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
        rare: 2,
        opens: "dialog",
        // `void` drops the result, as `run` returns nothing. The button is passed on to the
        // picker.
        run: (button) => void showIconPicker(button),
      },
      {
        format: "bold",
        icon: Bold,
        name: "editor.bold",
        hint: "**Text**",
        run: toggleFormat.bold,
      },
      {
        format: "italic",
        icon: Italic,
        name: "editor.italic",
        hint: "*Text*",
        run: toggleFormat.italic,
      },
      {
        format: "strike",
        icon: Strikethrough,
        name: "editor.strikethrough",
        rare: 1,
        hint: "~~Text~~",
        run: toggleFormat.strike,
      },
      {
        format: "underline",
        icon: Underline,
        name: "editor.underline",
        rare: 1,
        hint: "<u>Text</u>",
        run: toggleFormat.underline,
      },
      {
        format: "highlight",
        icon: Highlighter,
        name: "editor.highlight",
        rare: 1,
        hint: "==Text==",
        run: toggleFormat.highlight,
      },
      {
        format: "inlinecode",
        icon: Code,
        name: "editor.inlineCode",
        rare: 1,
        hint: "`Code`",
        run: toggleFormat.inlinecode,
      },
      {
        id: "btnHeadingMenu",
        icon: Heading,
        name: "editor.headingMenu",
        opens: "menu",
        // The menu at the end of the bar collects buttons by their `rare` mark, which this entry
        // leaves out, as do bold, italic, lists and links.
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
        opens: "menu",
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
        // This asks for the address before it writes, so the text changes only after the prompt
        // has been answered. `opens` isn't set, which leaves the button with a plain click
        // listener.
        run: () => void insertLink(),
      },
      {
        format: "wikilink",
        icon: FileSymlink,
        name: "editor.insertWikilink",
        rare: 2,
        hint: "[[…]]",
        // The selection is read before the dialog opens and given to it; the link is inserted once
        // the dialog has answered with one.
        run: () => void insertWikiLink(),
      },
      {
        id: "btnTable",
        icon: Table,
        name: "editor.insertTable",
        opens: "dialog",
        run: showTablePicker,
      },
      {
        id: "btnInstallmentPlan",
        icon: ReceiptText,
        name: "editor.insertInstallment",
        rare: 1,
        opens: "dialog",
        run: showSummenChecklistePicker,
      },
      {
        id: "btnInsertImage",
        icon: Image,
        name: "editor.insertImage",
        rare: 3,
        run: pickImageFilesForNote,
      },
      {
        format: "hr",
        icon: Minus,
        name: "editor.horizontalRule",
        rare: 1,
        hint: "---",
        run: insertRule,
      },
      {
        format: "latex",
        icon: Sigma,
        name: "editor.mathBlock",
        rare: 1,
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
        rare: 1,
        hint: "```",
        run: toggleFormat.code,
      },
      { format: "quote", icon: Quote, name: "editor.quote", rare: 1, run: toggleQuote },
      {
        id: "btnCallout",
        icon: MessageSquareWarning,
        name: "editor.callout",
        rare: 1,
        opens: "dialog",
        run: showCalloutPicker,
      },
      {
        id: "btnStripFormatting",
        format: "strip",
        icon: RemoveFormatting,
        name: "editor.stripFormatting",
        rare: 1,
        run: stripFormatting,
      },
    ],
  },
];

/**
 * These come after the writing groups and outside `formatToolbar`, followed by the buttons that
 * the caller of `createToolbar` hands in. Their `rare` numbers give an example of the order: as
 * the bar narrows, saving as a template (1) is to go first, then the export (2), and the search
 * (3) last.
 */
export const DOCUMENT: ToolbarCommand[] = [
  {
    id: "btnFindReplace",
    icon: TextSearch,
    name: "editor.findReplace",
    rare: 3,
    keys: "Mod+F",
    run: openDocumentSearch,
  },
  {
    id: "btnExport",
    icon: FileDown,
    name: "editor.exportNote",
    rare: 2,
    opens: "menu",
    // The export menu is given the button it was opened from, like the menus for headings and
    // lists.
    run: (button) => void triggerExportMenuFlow(button),
  },
  {
    id: "btnSaveAsTemplate",
    icon: LayoutTemplate,
    name: "editor.saveAsTemplate",
    rare: 1,
    // The arrow function keeps the button from being passed on as an argument.
    run: () => void saveNoteAsTemplate(),
  },
];
