// The toolbar between the header and the text of a note.
import { Ellipsis, Focus } from "lucide-static";
import { escapeHtml } from "../../basics/common/escape-html";
import { element } from "../../frame/page/element";
import { svgIcon } from "../../frame/page/icons";
import { keyNames } from "../../frame/page/menus/key-names";
import { chooseFromMenu } from "../../frame/page/menus/menu-button";
import { toggleFocusMode } from "../../frame/page/view-mode";
import { createViewControls, nameButton } from "../../frame/page/writing-page";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { wireMenuButton } from "./button-menu";
import { DOCUMENT, HISTORY, type ToolbarCommand, WRITING } from "./toolbar-commands";

/**
 * `createToolbar` doesn't name its command buttons itself. The owner has to call `label()` once at
 * the start and again after each change of language.
 */
export interface Toolbar {
  element: HTMLElement;
  /** Writes the names of the buttons in the current language; the translation engine does the rest. */
  label(): void;
}

/** `documentButtons` follow those of the document group. */
export function createToolbar(...documentButtons: HTMLElement[]): Toolbar {
  // Filled while the buttons are built: each `commandButton` adds a function that writes its name.
  // The `documentButtons` aren't in it, so their names are up to whoever made them.
  const labels: (() => void)[] = [];
  const button = (command: ToolbarCommand) => commandButton(command, labels);
  const { toggle, syncScroll, label } = createViewControls({ isRemembered: true });
  labels.push(label);
  const focusMode = button({
    id: "btnFocusMode",
    icon: Focus,
    name: "editor.focusMode",
    run: () => toggleFocusMode({ focusWorkArea: true }),
  });
  const divider = element("span", { class: "toolbar-divider", "aria-hidden": "true" });
  const view = [toggle, syncScroll, focusMode, divider, ...HISTORY.map(button)];

  // The type is written out because the element's own arguments refer to it. `moreButton` gets a
  // function for the same reason: `toolbar` has no value yet while its children are built, but it
  // has one by the time the menu opens.
  const toolbar: HTMLElement = element(
    "div",
    {
      id: "editorToolbar",
      class: "note-toolbar",
      role: "toolbar",
      "data-i18n-aria": "editor.toolbarAria",
    },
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
    moreButton(() => toolbar),
  );
  beOneStop(toolbar);
  return {
    element: toolbar,
    label() {
      for (const write of labels) write();
    },
  };
}

function group(name: MessageKey, look: string, controls: HTMLElement[]): HTMLElement {
  // The caption is hidden from screen readers, since the group's label already says the same.
  // `trim` removes the blank left by an empty `look`.
  return element(
    "div",
    { class: `toolbar-group ${look}`.trim(), role: "group", "data-i18n-aria": name },
    element("span", { class: "toolbar-group-label", "aria-hidden": "true", "data-i18n": name }),
    element("div", { class: "toolbar-group-controls" }, ...controls),
  );
}

/**
 * Tab reaches the first button, the arrow keys the others. Plugins add theirs later, so all are told
 * whenever one of them gets the focus, and again when the bar is left.
 */
export function beOneStop(toolbar: HTMLElement): void {
  const tell = (stop: Element | null) => {
    const buttons = [...toolbar.querySelectorAll("button")];
    // One button stays reachable by Tab. With null, or an element that isn't a button of this bar,
    // that is the first one.
    const first = buttons.find((button) => button === stop) ?? buttons[0];
    for (const button of buttons) button.tabIndex = button === first ? 0 : -1;
  };
  tell(null);
  // Only added and removed nodes are observed. `tell` changes attributes, so it doesn't set off
  // the observer again.
  new MutationObserver(() => tell(document.activeElement)).observe(toolbar, {
    childList: true,
    subtree: true,
  });
  toolbar.addEventListener("focusin", ({ target }) => tell(target as Element));
  // When focus moves within the bar, `focusout` comes before `focusin`, so the newly focused
  // button has the last word.
  toolbar.addEventListener("focusout", () => tell(null));
  toolbar.addEventListener("keydown", moveFocus);
}

/** The arrow keys move through the bar, past what can't be used at the moment. */
function moveFocus(event: KeyboardEvent): void {
  const bar = event.currentTarget as HTMLElement;
  const buttons = [...bar.querySelectorAll("button")].filter(
    (button) => !button.disabled && isInSight(button),
  );
  const place = buttons.indexOf(event.target as HTMLButtonElement);
  // May step outside the list; the remainder below brings it back. With 5 buttons, ArrowRight from
  // 4 gives 5 % 5 = 0, the first. ArrowLeft from 0 gives -1, which `at` reads as the last, just as
  // for End.
  const next = { ArrowLeft: place - 1, ArrowRight: place + 1, Home: 0, End: -1 }[event.key];
  // Keys pressed with Ctrl, Alt or Meta are left alone, since browsers use such combinations
  // themselves, as in Alt+ArrowLeft for going back.
  if (place < 0 || next === undefined || event.ctrlKey || event.altKey || event.metaKey) return;
  event.preventDefault();
  buttons.at(next % buttons.length)?.focus();
}

const isInSight = (button: HTMLElement): boolean =>
  getComputedStyle(button).visibility !== "hidden";

/** Offers by name what a narrow bar has no room for. */
function moreButton(toolbar: () => HTMLElement): HTMLButtonElement {
  const button = element(
    "button",
    {
      type: "button",
      class: "toolbar-btn toolbar-more",
      "data-i18n-title": "editor.moreTools",
      "data-i18n-aria": "editor.moreTools",
    },
    svgIcon(Ellipsis),
  );
  wireMenuButton(button, async () => {
    // Looked up at each opening, because the width of the bar and the disabled state of its
    // buttons can change in between.
    const hidden = [...toolbar().querySelectorAll<HTMLButtonElement>("button[data-rare]")].filter(
      (one) => !isInSight(one),
    );
    const entries = hidden.map((one, index) => {
      const icon = `<span class="context-menu-icon">${one.innerHTML}</span>`;
      // The name goes into a string of HTML and is therefore escaped, whereas the icon is markup
      // already and is copied as it is.
      const name = escapeHtml(one.getAttribute("aria-label"));
      return `<button type="button" data-index="${index}"${one.disabled ? " disabled" : ""}>${icon}${name}</button>`;
    });
    const choice = await chooseFromMenu(button, {
      label: t("editor.moreTools"),
      html: entries.join(""),
    });
    // The index leads back to the hidden button, and clicking it runs the command as if it stood
    // in the bar. Without a choice, `Number(undefined)` is NaN, which finds no button.
    hidden[Number(choice?.index)]?.click();
  });
  return button;
}

function commandButton(command: ToolbarCommand, labels: (() => void)[]): HTMLButtonElement {
  const { id, format, icon, name, hint, keys, opens, rare, run } = command;
  const button = element(
    "button",
    { type: "button", class: "toolbar-btn", id, "data-fmt": format, "data-rare": rare },
    svgIcon(icon),
  );
  // One way or the other, never both, or a press would run the command twice.
  if (opens) wireMenuButton(button, () => run(button), opens);
  else button.addEventListener("click", () => run(button));
  // Only noted here and run by `label()`, so the translation and the names of the keys are looked
  // up anew each time.
  labels.push(() => nameButton(button, t(name), keys ? keyNames(keys, "+") : hint));
  return button;
}
