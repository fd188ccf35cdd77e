// The wiki's name in the title bar is the button of a menu with all known wikis.

import { vrelkaAPI } from "../../bridge/page/api";
import { closeHtmlContextMenu, createHtmlContextMenu } from "../../frame/page/menus/context-menu";
import { hasJustClosedItsMenu, rememberDismissal } from "../../frame/page/menus/menu-button";
import { isPageLocked } from "../../frame/page/page-lock";
import { t } from "../../i18n/page/i18n";
import type { KnownWikiView } from "../../wiki/common/known-wiki-records";
import { forgetKnownWiki, handleMenuOpenProjectRequest, switchToKnownWiki } from "./open-wiki";
import { buildWikiForgetMenuHtml, buildWikiSwitcherMenuHtml } from "./wiki-switcher-data";

/**
 * Opens and closes the menu of known wikis and carries out what is chosen in it. A click on the
 * button reads the list afresh and shows the switch menu, which can be replaced by the one for
 * removing. `openMenu` holds the menu on show, or null, and the button's `aria-expanded` has to
 * change together with it.
 */
let openMenu: HTMLElement | null = null;

/** Called once, when the page loads. */
export function wireWikiSwitcher(): void {
  const button = document.getElementById("titlebarWikiSwitchBtn");
  button?.addEventListener("click", () => void toggleWikiSwitchMenu(button));
}

async function toggleWikiSwitchMenu(button: HTMLElement): Promise<void> {
  if (openMenu) {
    closeWikiSwitchMenu(button);
    return;
  }
  // A press on the button may already have dismissed the menu. Without this check the click that
  // follows would open it again at once.
  if (hasJustClosedItsMenu(button) || isPageLocked()) return;
  const wikis = await readKnownWikis();
  // The wait was long enough for the lock or a second click.
  if (openMenu || isPageLocked()) return;
  showWikiSwitchMenu(button, wikis, "switch");
}

function showWikiSwitchMenu(
  button: HTMLElement,
  wikis: KnownWikiView[],
  stage: "switch" | "forget",
): void {
  const isSwitch = stage === "switch";
  const menu = createHtmlContextMenu({
    className: "context-menu wiki-switcher-menu",
    html: isSwitch ? buildWikiSwitcherMenuHtml(wikis) : buildWikiForgetMenuHtml(wikis),
    trigger: button,
    label: isSwitch ? t("app.wiki.switchMenuLabel") : t("app.wiki.forgetMenuLabel"),
    // Runs when the menu is dismissed from outside this code, and leaves the same state as
    // `closeWikiSwitchMenu`. It also remembers the moment for the check in `toggleWikiSwitchMenu`.
    onDismiss: () => {
      rememberDismissal(button);
      openMenu = null;
      button.setAttribute("aria-expanded", "false");
    },
  });
  openMenu = menu;
  button.setAttribute("aria-expanded", "true");
  menu.addEventListener("click", ({ target }) => {
    const entry = (target as Element).closest<HTMLElement>("[data-wiki-action]");
    if (!entry) return;
    const { wikiAction, wikiPath } = entry.dataset;
    // Stays undefined for the items without a path, which are handled by their action alone.
    const wiki = wikis.find(({ path }) => path === wikiPath);
    // Has to come before the action: the menu for removing sets `openMenu` anew, and closing
    // afterwards would take that one away.
    closeWikiSwitchMenu(button);
    if (wikiAction === "open") void handleMenuOpenProjectRequest();
    else if (wikiAction === "forget-menu") showWikiSwitchMenu(button, wikis, "forget");
    else if (wiki && wikiAction === "switch") void switchToKnownWiki(wiki);
    else if (wiki) void forgetKnownWiki(wiki);
  });
}

function closeWikiSwitchMenu(button: HTMLElement): void {
  closeHtmlContextMenu(openMenu, { reason: "action" });
  openMenu = null;
  button.setAttribute("aria-expanded", "false");
}

async function readKnownWikis(): Promise<KnownWikiView[]> {
  try {
    // Awaited inside the `try`, so that a rejected call is caught here as well.
    return (await vrelkaAPI.knownProjects.list()).projects;
  } catch (error) {
    console.error("Liste der bekannten Wikis konnte nicht gelesen werden:", error);
    // With an empty list the menu still opens and offers to open another folder.
    return [];
  }
}
