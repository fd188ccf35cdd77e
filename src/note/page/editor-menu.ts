// What the editor's menu offers: links, pictures, formats, blocks, and the clipboard.
import {
  CirclePlus,
  Clipboard,
  Copy,
  ExternalLink,
  Image,
  Link,
  List,
  Scissors,
  Sparkles,
  SquareDashed,
  Type,
} from "lucide-static";
import { vrelkaAPI } from "../../bridge/page/api";
import { insertLater, selectAllInEditor } from "../../editor/page/editor";
import {
  editorHasSelection,
  focusEditor,
  getEditorContent,
  getEditorSelectionText,
  insertAtCursor,
  transformCurrentLine,
} from "../../editor/page/open-text";
import { keyNames } from "../../frame/page/menus/key-names";
import type { MenuItemDefinition } from "../../frame/page/menus/menu-items";
import { finishBeforeLeaving } from "../../frame/page/routes/leave-guard";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { headingTransform } from "../common/line-formats";
import { sendTextToKiChat } from "./ai-chat";
import { showCalloutPicker, showSummenChecklistePicker } from "./insert-pickers";
import { makeList } from "./line-menus";
import { pickImageFilesForNote } from "./note-images";
import type { PopoverPlace } from "./popover";
import { showTablePicker } from "./table-picker";
import {
  insertLink,
  insertRule,
  insertWikiLink,
  stripFormatting,
  toggleFormat,
  toggleQuote,
} from "./text-commands";

/**
 * Builds the entries of two context menus, one for the editor and one for the preview. Both are
 * made anew for each opening, because the selection at that moment decides which entries are
 * disabled and what the chat would get. The entries come from small helpers that translate the
 * label and wrap the action. Cutting and pasting share one path that waits for the clipboard
 * before it changes the text.
 */
const SEPARATOR: MenuItemDefinition = { separator: true };

export function buildEditorMenuItems(): MenuItemDefinition[] {
  // Read once while the menu is built; cutting, copying and removing formats are disabled without
  // a selection.
  const hasSelection = editorHasSelection();
  return [
    item("editor.addLink", insertWikiLink, { iconSvg: Link, shortcut: "[[" }),
    item("editor.addExternalLink", insertLink, { iconSvg: ExternalLink }),
    item("editor.insertImage", pickImageFilesForNote, { iconSvg: Image }),
    SEPARATOR,
    submenu("editor.formatMenu", Type, formats(hasSelection)),
    submenu("editor.paragraphMenu", List, paragraphs()),
    submenu("editor.elementsMenu", CirclePlus, elements()),
    SEPARATOR,
    chatItem(getEditorSelectionText() || getEditorContent()),
    SEPARATOR,
    item("editor.cut", cut, {
      iconSvg: Scissors,
      shortcut: keyNames("Mod+X", "+"),
      disabled: !hasSelection,
    }),
    item("editor.copy", copy, {
      iconSvg: Copy,
      shortcut: keyNames("Mod+C", "+"),
      disabled: !hasSelection,
    }),
    item("editor.paste", paste, { iconSvg: Clipboard, shortcut: keyNames("Mod+V", "+") }),
    item("editor.selectAll", selectAllInEditor, {
      iconSvg: SquareDashed,
      shortcut: keyNames("Mod+A", "+"),
    }),
  ];
}

/** The selection is the one that was there when the menu opened: a click on an entry takes it away. */
export function buildPreviewMenuItems(preview: HTMLElement): MenuItemDefinition[] {
  // Kept as a string, so that copying and the chat entry still have the text after the click has
  // cleared the selection.
  const selected = String(window.getSelection() ?? "");
  const copySelected = () => vrelkaAPI.clipboard.writeText(selected);
  const selectAll = () => window.getSelection()?.selectAllChildren(preview);
  return [
    chatItem(selected || getEditorContent()),
    SEPARATOR,
    item("app.ed.copy", copySelected, {
      iconSvg: Copy,
      shortcut: keyNames("Mod+C", "+"),
      disabled: !selected,
    }),
    item("app.ed.selectAll", selectAll, {
      iconSvg: SquareDashed,
      shortcut: keyNames("Mod+A", "+"),
    }),
  ];
}

/**
 * The shortcut column mixes keys with Markdown signs: where no key is named, it shows what the
 * user can type instead.
 */
const formats = (hasSelection: boolean): MenuItemDefinition[] => [
  item("editor.bold", toggleFormat.bold, { shortcut: keyNames("Mod+B", "+") }),
  item("editor.italic", toggleFormat.italic, { shortcut: keyNames("Mod+I", "+") }),
  item("editor.strikethrough", toggleFormat.strike, { shortcut: "~~" }),
  item("editor.underline", toggleFormat.underline, { shortcut: "<u>" }),
  item("editor.highlight", toggleFormat.highlight, { shortcut: "==" }),
  item("editor.inlineCode", toggleFormat.inlinecode, { shortcut: "`" }),
  SEPARATOR,
  item("editor.stripFormatting", stripFormatting, { disabled: !hasSelection }),
];

/**
 * The heading entries are built by hand rather than with item(), because their label takes the
 * level as a parameter. Level 3, for example, shows "###" as its shortcut.
 */
const paragraphs = (): MenuItemDefinition[] => [
  item("editor.bulletList", () => makeList("ul"), { shortcut: "- " }),
  item("editor.numberedList", () => makeList("ol"), { shortcut: "1. " }),
  item("editor.checkList", () => makeList("checklist"), { shortcut: "- [ ]" }),
  SEPARATOR,
  ...[1, 2, 3, 4, 5, 6].map((level) => ({
    label: t("editor.headingLevel", { level }),
    shortcut: "#".repeat(level),
    // headingTransform makes the function for this level, and transformCurrentLine applies it to
    // the line. The entry for no heading takes the same way with level 0.
    action: () => transformCurrentLine(headingTransform(level)),
  })),
  item("editor.noHeading", () => transformCurrentLine(headingTransform(0))),
  SEPARATOR,
  item("editor.quote", toggleQuote, { shortcut: "> " }),
];

/** The pickers open where the menu was asked for. */
const elements = (): MenuItemDefinition[] => [
  item("editor.tableMenu", showTablePicker),
  item("editor.calloutMenu", showCalloutPicker),
  item("editor.installmentPlan", showSummenChecklistePicker),
  SEPARATOR,
  item("editor.codeBlock", toggleFormat.code, { shortcut: "```" }),
  item("editor.mathBlock", () => insertAtCursor("\n$$\n\n$$\n"), { shortcut: "$$" }),
  SEPARATOR,
  item("editor.horizontalRule", insertRule, { shortcut: "---" }),
];

/**
 * The text is fixed when the menu is built: the selection if there is one, else the whole note.
 * Text of nothing but white space disables the entry.
 */
const chatItem = (text: string): MenuItemDefinition =>
  item("editor.sendToKiChat", () => sendTextToKiChat(text), {
    iconSvg: Sparkles,
    badge: t("editor.aiBadge"),
    disabled: text.trim() === "",
  });

/**
 * Turns a message key and an action into a menu entry. What stands in look may replace the label,
 * but not the action, which is set after it.
 */
function item(
  name: MessageKey,
  action: (place: PopoverPlace) => unknown,
  look: MenuItemDefinition = {},
): MenuItemDefinition {
  return {
    label: t(name),
    ...look,
    // The place is handed on for the pickers that open there; other actions ignore it. A returned
    // promise is dropped, so the menu does not wait for it.
    action: (place) => void action(place as PopoverPlace),
  };
}

const submenu = (
  name: MessageKey,
  iconSvg: string,
  items: MenuItemDefinition[],
): MenuItemDefinition => ({ label: t(name), iconSvg, submenu: items });

/**
 * Reads the selection when it is called, not when the menu was built.
 */
async function copy(): Promise<void> {
  await vrelkaAPI.clipboard.writeText(getEditorSelectionText());
}

/**
 * The empty text is handed on only after the clipboard has taken the selection. If copying fails,
 * nothing is inserted and the selected text stays.
 */
const cut = () => replaceSelection(() => copy().then(() => ""));
/**
 * An empty clipboard becomes null, which inserts nothing; an empty text would wipe out the
 * selection, as it does when cutting.
 */
const paste = () => replaceSelection(async () => (await vrelkaAPI.clipboard.readText()) || null);

/** The clipboard may take its time, and the user writes on. */
function replaceSelection(read: () => Promise<string | null>): Promise<void> {
  // The menu may hold the focus at this moment, so the editor gets it back before the replacement
  // begins.
  focusEditor();
  // insertLater is started before the clipboard is read, so the editor knows of the coming text
  // while the user writes on.
  const replacing = insertLater(async (insert) => {
    const text = await read();
    if (text !== null) await insert(text);
  });
  // The leave guard is given the pending work, since the clipboard may not have answered when the
  // user turns to another page.
  return finishBeforeLeaving(replacing);
}
