// The empty settings window: its markup, its parts and their texts.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import { ICONS } from "./settings-icons";
import { find } from "./settings-wiring";

export interface WindowParts {
  /** The veil over the page; the window lies in it. */
  overlay: HTMLElement;
  window: HTMLElement;
  title: HTMLElement;
  search: HTMLInputElement;
  close: HTMLElement;
  tabs: HTMLElement;
  chips: HTMLElement;
  /** Holds the section that is shown, and scrolls. */
  body: HTMLElement;
}

export function buildWindow(): WindowParts {
  // The sheets of design packs end at this mark: the way to another design stays open.
  const overlay = element("div", { class: "vks-scrim", "data-pack-safe": "" });
  overlay.innerHTML = MARKUP;
  const part = (id: string) => find(overlay, id) as HTMLElement;
  return {
    overlay,
    window: overlay.firstElementChild as HTMLElement,
    title: part("vksTitle"),
    search: part("vksSearchInput") as HTMLInputElement,
    close: part("vksClose"),
    tabs: part("vksTabs"),
    chips: part("vksSubchipsBar"),
    body: part("vksBody"),
  };
}

/** Also after a change of language. */
export function labelWindow({ title, search, close, tabs }: WindowParts): void {
  title.textContent = t("settings.title");
  search.placeholder = t("settings.searchPlaceholder");
  search.setAttribute("aria-label", search.placeholder);
  close.title = t("common.close");
  close.setAttribute("aria-label", t("settings.closeAria"));
  tabs.setAttribute("aria-label", t("settingsWin.tabsAria"));
}

const MARKUP = `<div class="vks-window vks-surface" aria-labelledby="vksTitle">
  <div class="vks-titlebar">
    <div class="vks-titlebar-left">${ICONS.gear}<span class="vks-titlebar-title" id="vksTitle"></span></div>
    <div class="vks-search" id="vksSearch">${ICONS.search}<input type="search" id="vksSearchInput" spellcheck="false"></div>
    <button type="button" class="vks-titlebar-close" id="vksClose">${ICONS.close}</button>
  </div>
  <div class="vks-layout dialog-body" id="vksBodyLayout" data-dialog-body>
    <div class="vks-sidebar"><div class="vks-tabs" id="vksTabs" role="tablist" aria-orientation="vertical"></div></div>
    <div class="vks-main-pane">
      <div class="vks-subchips-bar" id="vksSubchipsBar"></div>
      <div class="vks-feedback vks-generic-feedback" id="vksGenericFeedback" role="alert"></div>
      <div class="vks-body" id="vksBody" role="tabpanel" tabindex="-1"></div>
    </div>
  </div>
</div>`;
