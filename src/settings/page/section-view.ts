// Shows one section at a time, together with its tab, its chips and the search.
import { letKeysScroll } from "../../editor/page/component/resize";
import { element } from "../../frame/page/element";
import { type MessageKey, t } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";
import { hasOpenList } from "./select-list";
import { buildChips } from "./settings-chips";
import { labelSettingsRows } from "./settings-labels";
import { applySearchFilter } from "./settings-search";
import type { SectionContext, SectionStatus, UpdateSetting } from "./settings-section";
import type { SettingsSection, SettingsSections } from "./settings-sections";
import { buildTabs } from "./settings-tabs";
import type { WindowParts } from "./settings-window-parts";
import { find } from "./settings-wiring";

interface SectionViewOptions {
  parts: WindowParts;
  sections: SettingsSections;
  /** The section to start with; the first one where no section has this id. */
  initialSection: string | null;
  /** Null when it could not be loaded: then no section is ever drawn. */
  config(): ProjectConfig | null;
  updateSetting: UpdateSetting;
  context: Omit<
    SectionContext,
    "redraw" | "redrawWhenFree" | "showSection" | "refreshSearchFilter"
  >;
  isOpen(): boolean;
}

export interface SectionView {
  /** Draws the active section anew, with every label in the current language. */
  draw(): void;
  /** Draws it anew if it is this one, as soon as nobody is using it. */
  update(id: string, status: SectionStatus): void;
  firstTab(): HTMLElement | undefined;
  /** Call when the window closes. */
  end(): void;
}

export function createSectionView(options: SectionViewOptions): SectionView {
  const { parts, sections, isOpen } = options;
  const { body, search } = parts;
  let active = sections.find(({ id }) => id === options.initialSection) ?? sections[0];
  /** Only the latest drawing may touch the page. */
  let drawing = 0;
  let attached: (() => void)[] = [];
  const tabs = buildTabs(parts.tabs, sections, select);
  const chips = buildChips(parts.chips, body);
  search.addEventListener("input", refreshSearchFilter);
  /** Where the user has scrolled the section to; to draw it anew throws it to its top. */
  let place = 0;
  let endWatching = () => {};
  body.addEventListener("scroll", () => {
    place = body.scrollTop;
  });
  /** What was told while someone was using the section. */
  let untold: SectionStatus | undefined;
  const isInUse = watchUse(body, () => {
    if (untold && isOpen()) void drawActive(untold);
  });

  function select(section: SettingsSection): void {
    if (section === active) return;
    active = section;
    body.replaceChildren();
    place = 0;
    void drawActive();
    find(parts.tabs, `vksTab-${section.id}`)?.focus();
  }

  function end(): void {
    drawing += 1;
    for (const detach of attached) detach();
    attached = [];
  }

  async function drawActive(status?: SectionStatus): Promise<void> {
    end();
    untold = undefined;
    const own = drawing;
    const section = active;
    const isCurrent = () => isOpen() && own === drawing;
    const config = options.config();
    tabs.show(section);
    chips.show(section);
    body.setAttribute("aria-labelledby", `vksTab-${section.id}`);
    if (!config) {
      showError("settingsWin.loadFailed");
      return;
    }
    const context: SectionContext = {
      ...options.context,
      ...status,
      refreshSearchFilter,
      redrawWhenFree: () => update(section.id, {}),
      showSection(id) {
        const wanted = sections.find((one) => one.id === id);
        if (wanted) select(wanted);
      },
      async redraw(next) {
        if (isOpen() && section === active) await drawActive(next);
      },
    };
    const whenOver = (detach: () => void) => {
      if (isCurrent()) attached.push(detach);
      else detach();
    };
    try {
      const lifecycle = { isCurrent, whenOver };
      await section.render(body, config, options.updateSetting, context, lifecycle);
    } catch (error) {
      if (!isCurrent()) return;
      console.error("[Vrelka Wiki] Einstellungsbereich wurde nicht geladen:", error);
      showError("settingsWin.sectionLoadFailed");
      return;
    }
    if (!isCurrent()) return;
    body.scrollTop = place;
    endWatching();
    endWatching = letKeysScroll([body], [...body.children]);
    labelSettingsRows(body);
    refreshSearchFilter();
    chips.cardsDrawn();
  }

  function refreshSearchFilter(): void {
    applySearchFilter(body, search.value, { sections, active, onJump: select });
  }

  function showError(key: MessageKey): void {
    body.replaceChildren(element("p", { class: "vks-pane-error" }, t(key)));
  }

  function update(id: string, status: SectionStatus): void {
    if (id !== active.id) return;
    if (isInUse()) untold = status;
    else void drawActive(status);
  }

  return {
    draw: () => void drawActive(),
    update,
    firstTab: tabs.firstTab,
    end,
  };
}

/**
 * A new drawing in the middle of a click would swallow it, it would shut a list that is being read, and
 * take a field away under the hands of whoever types. Calls `onRest` once both are over.
 */
function watchUse(body: HTMLElement, onRest: () => void): () => boolean {
  let isPressed = false;
  const isInUse = () => isPressed || hasOpenList(body) || isTypingIn(body);
  const check = () => {
    // The click itself comes after the button was released.
    setTimeout(() => {
      if (!isInUse()) onRest();
    });
  };
  const release = () => {
    isPressed = false;
    for (const end of PRESS_ENDS) window.removeEventListener(end, release, true);
    check();
  };
  body.addEventListener("pointerdown", () => {
    isPressed = true;
    for (const end of PRESS_ENDS) window.addEventListener(end, release, true);
  });
  for (const event of ["keyup", "focusout"]) body.addEventListener(event, check);
  return isInUse;
}

const PRESS_ENDS = ["pointerup", "pointercancel"];

function isTypingIn(body: HTMLElement): boolean {
  const field = document.activeElement;
  return (
    field instanceof HTMLInputElement && body.contains(field) && field.value !== field.defaultValue
  );
}
