// The application menu behind the title bar's first button. The back end owns its entries, tells
// them at every opening, since the lock and the language change them, and carries them out.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { openDocumentSearch } from "../../../editor/page/open-text";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { AppMenuGroup } from "../../../shell/common/channels";
import { showAboutDialog } from "../dialogs/about-dialog";
import { showCloseDialog } from "../dialogs/close-dialog";
import { element } from "../element";
import { features } from "../features";
import { focusElement, focusedElement, isTextEntry } from "../focus";
import { focusAgain } from "../focus-keeper";
import { isPageLocked } from "../page-lock";
import { navigateTo } from "../routes/router";
import { openSettingsWindow } from "../settings-opener";
import { els } from "../state";
import {
  closeHtmlContextMenu,
  createHtmlContextMenu,
  focusContextMenuItem,
  getContextMenuItems,
} from "./context-menu";
import { formatAccelerator } from "./key-names";
import { hasJustClosedItsMenu, rememberDismissal } from "./menu-button";
import { renderSimpleContextMenuItems } from "./menu-items";

/**
 * Shows four fixed groups and fills their submenus from the structure fetched at that opening.
 * Focus drives the submenus: hovering focuses a group, focusing it opens its submenu, and opening
 * one removes the other. Where a chosen entry acts depends on what the listeners of wireAppMenu
 * recorded before and during the click on the button, so that must have run first. The last part
 * goes the other way and answers requests from the back end, held back while the page is locked,
 * except for the close dialog.
 */
const GROUPS: [id: string, label: MessageKey][] = [
  ["menu.file", "app.titlebarMenu.file"],
  ["menu.edit", "app.titlebarMenu.edit"],
  ["menu.view", "app.titlebarMenu.view"],
  ["menu.help", "app.titlebarMenu.help"],
];

/**
 * Pixels kept free between a submenu and the edges of the window.
 */
const MARGIN = 4;
/** The borders lie on each other: nothing of the page shines through between the menus. */
const OVERLAP = 1;

/**
 * Null while no menu is open; openMenu sets it and its onDismiss clears it.
 */
let titlebarBurgerMenu: HTMLElement | null = null;
/** Where the entries for editing act. The button has the focus itself once it is pressed. */
let titlebarFocusBeforeMenu: HTMLElement | null = null;
/**
 * Kept after the field loses the focus, since a keyboard user leaves the text long before reaching
 * the button.
 */
let lastTextEntry: HTMLElement | null = null;
/**
 * Set by each click on the button and read only when an entry runs.
 */
let isOpenedByKey = false;

/** Called once, when the page loads. */
export function wireAppMenu(): void {
  const button = els.titlebarBurgerBtn;
  // The press arrives before the browser moves the focus, so the element in use until now can
  // still be read.
  button.addEventListener("pointerdown", () => {
    const focused = focusedElement();
    // When the button already has the focus, the element noted earlier stays; otherwise a second
    // press would make the button its own target.
    if (focused !== button) titlebarFocusBeforeMenu = focused;
  });
  // Unlike focus, focusin bubbles, so one listener on the document hears every field.
  document.addEventListener("focusin", ({ target }) => {
    if (isTextEntry(target)) lastTextEntry = target;
  });
  button.addEventListener("click", ({ detail }) => {
    // detail counts the presses of a click: 1 for a single mouse click, 0 when Enter or Space
    // caused it.
    isOpenedByKey = detail === 0;
    void toggleTitlebarBurgerMenu();
  });
}

export function closeTitlebarBurgerMenu(): void {
  closeHtmlContextMenu(titlebarBurgerMenu);
}

async function toggleTitlebarBurgerMenu(): Promise<void> {
  // A mouse press has closed the menu before its click gets here, so this serves clicks without a
  // press, as from the keyboard.
  if (titlebarBurgerMenu) {
    closeTitlebarBurgerMenu();
    return;
  }
  // A dismissal at 1000 ms and a click at 1100 ms are 100 ms apart, below 250, so the click is
  // dropped. Without any dismissal the difference is at least 250 and the menu opens.
  if (hasJustClosedItsMenu(els.titlebarBurgerBtn)) return;
  // Fetched anew for each opening. A failure becomes an empty list, with which the groups still
  // show but open no submenus.
  const structure = await vrelkaAPI.windowControls
    .getMenuStructure()
    .catch((error): AppMenuGroup[] => {
      console.error("Anwendungsmenü konnte nicht gelesen werden:", error);
      return [];
    });
  openMenu(structure);
}

function openMenu(structure: AppMenuGroup[]): void {
  const button = els.titlebarBurgerBtn;
  // The labels are put in as HTML and so must be escaped. Each id goes along as data-menu, by
  // which the focus handler below finds the group in the structure.
  const menu = createHtmlContextMenu({
    html: renderSimpleContextMenuItems(
      GROUPS.map(([id, label]) => ({ label: escapeHtml(t(label)), data: { menu: id } })),
    ),
    trigger: button,
    label: t("appMenu.label"),
    // The state is reset here and not by the callers that close the menu. The time noted is what
    // keeps the click after a closing press from opening it again.
    onDismiss: () => {
      rememberDismissal(button);
      titlebarBurgerMenu = null;
      button.setAttribute("aria-expanded", "false");
    },
  });
  titlebarBurgerMenu = menu;
  button.setAttribute("aria-expanded", "true");

  for (const entry of getContextMenuItems(menu)) {
    entry.setAttribute("aria-haspopup", "true");
    entry.setAttribute("aria-expanded", "false");
    // Hovering only moves the focus, so mouse and arrow keys open submenus by the same path.
    entry.addEventListener("pointerenter", () => focusElement(entry));
    entry.addEventListener("focus", () => {
      const group = structure.find(({ id }) => id === entry.dataset.menu);
      // The focus also returns to an entry from its own submenu; without the check for is-open
      // that would tear the submenu down and build it again.
      if (group && !entry.classList.contains("is-open")) openSubmenu(menu, entry, group);
    });
  }
  // Submenus are appended inside the menu, so this one listener serves their entries too. On a
  // group, a click from the keyboard steps into the submenu, while a mouse click does nothing
  // more, as hovering has opened it.
  menu.addEventListener("click", ({ target, detail }) => {
    const item = (target as Element).closest<HTMLElement>("[data-item-id]");
    if (item) void runMenuItem(item.dataset.itemId ?? "");
    else if (detail === 0) enterSubmenu(menu);
  });
  menu.addEventListener("keydown", (event) => {
    const isInside = (event.target as Element).closest(".titlebar-submenu") !== null;
    // Right works only from a group and left only from a submenu. Other keys return early and keep
    // their default action.
    if (event.key === "ArrowRight" && !isInside) enterSubmenu(menu);
    else if (event.key === "ArrowLeft" && isInside) leaveSubmenu(menu);
    else return;
    event.preventDefault();
  });
}

/**
 * The old submenu goes first, so that at most one exists and the lookups by class below find the
 * right one.
 */
function openSubmenu(menu: HTMLElement, entry: HTMLElement, { label, items }: AppMenuGroup): void {
  closeTitlebarBurgerSubmenu(menu);
  entry.classList.add("is-open");
  entry.setAttribute("aria-expanded", "true");
  const submenu = element(
    "div",
    { class: "context-menu titlebar-submenu", role: "menu", "aria-label": label },
    ...items.map((item) => {
      // Only separators are told by a type; the other items have an id, a label and an enabled
      // state.
      if ("type" in item) return element("hr");
      const { id, enabled, accelerator } = item;
      // Without an accelerator the span for the keys is left out altogether.
      const keys = accelerator ? formatAccelerator(accelerator) : null;
      return element(
        "button",
        {
          type: "button",
          role: "menuitem",
          tabindex: -1,
          "data-item-id": id ?? "",
          disabled: !enabled,
        },
        element("span", { class: "cm-label" }, item.label),
        ...(keys ? [element("span", { class: "cm-accel" }, keys)] : []),
      );
    }),
  );
  // Inside the menu, so that a press on an entry is none outside of it.
  menu.append(submenu);
  // Only after the append, because a detached element measures 0 by 0.
  placeBeside(submenu, menu, entry);
}

function closeTitlebarBurgerSubmenu(menu: HTMLElement): void {
  menu.querySelector(".titlebar-submenu")?.remove();
  // The class is-open marks the entry that owns the submenu; leaveSubmenu finds its way back by
  // it.
  const open = menu.querySelector(".is-open");
  open?.classList.remove("is-open");
  open?.setAttribute("aria-expanded", "false");
}

function enterSubmenu(menu: HTMLElement): void {
  const submenu = menu.querySelector(".titlebar-submenu");
  // Disabled entries can't take the focus. If there is no enabled one, the focus stays on the
  // group.
  const first = submenu && getContextMenuItems(submenu).find((item) => !item.matches(":disabled"));
  if (first) focusContextMenuItem(first);
}

function leaveSubmenu(menu: HTMLElement): void {
  const entry = menu.querySelector<HTMLElement>(".is-open");
  if (entry) focusContextMenuItem(entry);
}

function placeBeside(submenu: HTMLElement, menu: HTMLElement, entry: HTMLElement): void {
  const around = menu.getBoundingClientRect();
  const { width, height } = submenu.getBoundingClientRect();
  // In a window 800 wide, a menu ending at 220 leaves room for a submenu of 200, as 420 is at most
  // 796, and it starts at 219. A menu from 500 to 700 doesn't, as 900 is too much, so the submenu
  // goes to its left, at 500 − 200 + 1 = 301.
  const fitsRight = around.right + width <= window.innerWidth - MARGIN;
  const left = fitsRight ? around.right - OVERLAP : around.left - width + OVERLAP;
  // Level with its entry, or moved up until it fits: with an entry at 500, a height of 300 and a
  // window of 600, the top becomes 296.
  const top = Math.min(entry.getBoundingClientRect().top, window.innerHeight - height - MARGIN);
  // The lower bound is applied last and wins: a submenu larger than the window starts at the
  // margin and runs over the far edge.
  submenu.style.left = `${Math.round(Math.max(left, MARGIN))}px`;
  submenu.style.top = `${Math.round(Math.max(top, MARGIN))}px`;
}

/** Who comes by the keyboard has passed many other controls since the text. */
const textToEdit = (id: string) => (id.startsWith("edit.") ? lastTextEntry : null);

async function runMenuItem(id: string): Promise<void> {
  // Closing comes before the focus is given back, so that the target is focused with the menu out
  // of the way. What the listeners recorded outlives the closing.
  closeTitlebarBurgerMenu();
  // Cut, copy, paste and the like act on the focused element.
  const target = isOpenedByKey ? textToEdit(id) : titlebarFocusBeforeMenu;
  // Must precede the call to the back end. Opened by mouse, every entry gets the element noted at
  // the press; opened by key, "edit." entries get the last text field and others null.
  focusAgain(target);
  try {
    await vrelkaAPI.windowControls.invokeMenuItem(id);
  } catch (error) {
    console.error(`Menüeintrag „${id}“ konnte nicht ausgeführt werden:`, error);
  }
}

/** What the back end's side of the menu, the tray and the closing of the window ask of the page. */
export function followMenuEvents(): void {
  // The window can be closed at any time.
  vrelkaAPI.onShowCloseDialog(({ hasTray }) => void showCloseDialog(hasTray));

  // The arrow functions look up features only when the event arrives, not while the listeners are
  // being wired.
  vrelkaAPI.onMenuOpenProject(
    unlessLocked(() => features.navigation.handleMenuOpenProjectRequest()),
  );
  vrelkaAPI.onOpenFindReplaceRequested(unlessLocked(openDocumentSearch));
  vrelkaAPI.onShowShortcutsRequested(unlessLocked(() => features.system.showShortcutsCheatsheet()));
  vrelkaAPI.onShowAboutRequested(unlessLocked(showAboutDialog));
  vrelkaAPI.onGoHome(unlessLocked(() => navigateTo("#home")));
  vrelkaAPI.onCheckForUpdatesRequested(unlessLocked(() => features.system.requestUpdateCheck()));
  vrelkaAPI.onOpenSettingsRequested(unlessLocked(() => openSettingsWindow()));
}

/** The back end disables these entries while locked; no dialog may ever open behind the lock. */
function unlessLocked(run: () => unknown): () => void {
  // The lock is asked at each event, as it may change after wiring. A request that comes while
  // locked is dropped, not kept for later.
  return () => {
    if (!isPageLocked()) void run();
  };
}
