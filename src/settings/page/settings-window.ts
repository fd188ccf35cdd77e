// The settings window: a dialog over the page with its sections as tabs. It has no button to save:
// every control saves as soon as it changes, and the page follows at once.
import { vrelkaAPI } from "../../bridge/page/api";
import { type ModalDialogController, manageModalDialog } from "../../frame/page/dialog";
import { element } from "../../frame/page/element";
import type { SettingsContext } from "../../frame/page/features";
import { animateIn, animateOut } from "../../frame/page/motion";
import { type MessageKey, t } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";
import { hasOpenList, wireSelects } from "./select-list";
import { buildChips } from "./settings-chips";
import { ICONS } from "./settings-icons";
import { labelSettingsRows } from "./settings-labels";
import { applySearchFilter } from "./settings-search";
import type {
  BackupStatus,
  SectionContext,
  SectionLifecycle,
  SectionStatus,
  UpdateSetting,
} from "./settings-section";
import { availableSections, type SettingsSection } from "./settings-sections";
import { buildTabs } from "./settings-tabs";
import { find } from "./settings-wiring";

const NOTICE_MS = 7000;
/** Dialogs of the page that can stand above the window. */
const CHILD_DIALOGS =
  "dialog[open], .prompt-overlay, .table-editor-overlay, .image-lightbox-overlay";

interface CloseOptions {
  /** Without the fade. */
  immediate?: boolean;
  restoreFocus?: boolean;
}

let closeActiveSettingsWindow: ((options?: CloseOptions) => void) | null = null;
/** Of several requests in quick succession only the last one opens a window. */
let settingsWindowOpenGeneration = 0;
let noticeTimer: ReturnType<typeof setTimeout> | undefined;

export async function showSettingsWindow(context: SettingsContext): Promise<void> {
  settingsWindowOpenGeneration += 1;
  const generation = settingsWindowOpenGeneration;
  closeActiveSettingsWindow?.({ immediate: true, restoreFocus: false });
  const [config, sections] = await Promise.all([loadConfig(), availableSections()]);
  if (config) context.onConfigChange(config);
  if (generation === settingsWindowOpenGeneration) openWindow(context, config, sections);
}

async function loadConfig(): Promise<ProjectConfig | null> {
  try {
    return await vrelkaAPI.settings.get();
  } catch (error) {
    console.error("[Vrelka Wiki] Einstellungen wurden nicht geladen:", error);
    return null;
  }
}

/** Without a configuration no section is ever drawn. */
function openWindow(
  context: SettingsContext,
  loaded: ProjectConfig | null,
  sections: SettingsSection[],
): void {
  const overlay = element("div", { class: "vks-scrim" });
  overlay.innerHTML = windowHtml();
  const part = (id: string) => find(overlay, id) as HTMLElement;
  const dialog = overlay.firstElementChild as HTMLElement;
  const body = part("vksBody");
  const search = part("vksSearchInput") as HTMLInputElement;
  let config = loaded ?? {};
  let active = (sections.find(({ id }) => id === context.initialSection) ??
    sections[0]) as SettingsSection;
  let drawing = 0;
  let closing = false;

  const adoptConfig = (saved: ProjectConfig) => {
    config = saved;
    context.onConfigChange(saved);
  };
  const updateSetting: UpdateSetting = async (patch, { rethrow = false } = {}) => {
    try {
      adoptConfig(await vrelkaAPI.settings.update(patch));
    } catch (error) {
      console.error("[Vrelka Wiki] Einstellung wurde nicht gespeichert:", error);
      showWindowNotice(overlay, t("settingsWin.saveFailed"));
      if (rethrow) throw error;
    }
    return config;
  };

  const select = (section: SettingsSection) => {
    if (section === active) return;
    active = section;
    body.replaceChildren();
    body.scrollTop = 0;
    void renderActive();
    part(`vksTab-${section.id}`).focus();
  };
  const tabs = buildTabs(part("vksTabs"), sections, select);
  const chips = buildChips(part("vksSubchipsBar"), body);
  const refreshSearchFilter = () =>
    applySearchFilter(body, search.value, { sections, active, onJump: select });

  const sectionContext = {
    ...context,
    adoptConfig,
    refreshSearchFilter,
    backupUiState: { manualInProgress: false, feedback: null },
    onProjectPathChange(path: string) {
      sectionContext.projectPath = path;
      context.onProjectPathChange(path);
    },
  } satisfies Omit<SectionContext, "redraw"> as Omit<SectionContext, "redraw">;

  async function renderActive(status?: SectionStatus): Promise<void> {
    drawing += 1;
    const own = drawing;
    tabs.show(active);
    chips.show(active);
    body.setAttribute("aria-labelledby", `vksTab-${active.id}`);
    if (!loaded) {
      showError("settingsWin.loadFailed");
      return;
    }
    await draw(
      active,
      { isCurrent: () => !closing && overlay.isConnected && own === drawing },
      status,
    );
  }

  async function draw(
    section: SettingsSection,
    lifecycle: SectionLifecycle,
    status: SectionStatus = {},
  ): Promise<void> {
    const redraw = async (next?: SectionStatus) => {
      if (lifecycle.isCurrent()) await draw(section, lifecycle, next);
    };
    try {
      const given = { ...sectionContext, ...status, redraw };
      await section.render(body, config, updateSetting, given, lifecycle);
    } catch (error) {
      if (!lifecycle.isCurrent()) return;
      console.error("[Vrelka Wiki] Einstellungsbereich wurde nicht geladen:", error);
      showError("settingsWin.sectionLoadFailed");
      return;
    }
    if (!lifecycle.isCurrent()) return;
    labelSettingsRows(body);
    refreshSearchFilter();
    focus.giveBack();
  }

  const showError = (key: MessageKey) =>
    body.replaceChildren(element("p", { class: "vks-pane-error" }, t(key)));

  const relabel = () => {
    part("vksTitle").textContent = t("settings.title");
    part("vksTabs").setAttribute("aria-label", t("settingsWin.tabsAria"));
    part("vksClose").setAttribute("aria-label", t("settings.closeAria"));
    part("vksClose").title = t("common.close");
    search.placeholder = t("settings.searchPlaceholder");
    search.setAttribute("aria-label", search.placeholder);
    void renderActive();
  };

  const redrawOn = (section: string, status: SectionStatus) => {
    if (active.id === section) void renderActive(status);
  };
  const subscriptions = [
    vrelkaAPI.onBackupStatusUpdated((status) => {
      // A backup that was started here shows its own progress.
      if (sectionContext.backupUiState.manualInProgress) return;
      redrawOn("backup", { backupStatus: status as BackupStatus });
    }),
    vrelkaAPI.onUpdateStatusChanged((updateStatus) => redrawOn("updates", { updateStatus })),
  ];

  let controller: ModalDialogController;
  const closeSettings = ({ immediate = false, restoreFocus = true }: CloseOptions = {}) => {
    if (closing) return;
    closing = true;
    // A field saves what was typed when it loses the focus.
    (document.activeElement as HTMLElement | null)?.blur();
    const finish = () => {
      document.removeEventListener("vrelka-wiki:language-changed", relabel);
      for (const end of subscriptions) end();
      controller.destroy({ restoreFocus });
      if (closeActiveSettingsWindow === closeSettings) closeActiveSettingsWindow = null;
    };
    if (immediate) finish();
    else animateOut(overlay, finish);
  };
  closeActiveSettingsWindow = closeSettings;

  document.body.append(overlay);
  animateIn(overlay);
  wireSelects(body);
  const focus = keepFocus(overlay, body);
  document.addEventListener("vrelka-wiki:language-changed", relabel);
  part("vksClose").addEventListener("click", () => closeSettings());
  search.addEventListener("input", refreshSearchFilter);
  controller = manageModalDialog({
    overlay,
    dialog,
    initialFocus: () => tabs.firstTab() ?? null,
    onRequestClose: (reason) => closeSettings({ immediate: reason === "replaced" }),
    closeOnBackdrop: false,
    canCloseOnEscape: () => !hasOpenList(body) && !hasChildDialog(),
  });
  relabel();
}

/** Shows a failure between the chips and the section, for a while. */
export function showWindowNotice(root: ParentNode, message: string): void {
  const notice = find(root, "vksGenericFeedback");
  if (!notice) return;
  const show = (text: string) => {
    notice.textContent = text;
    notice.classList.toggle("is-error", text !== "");
  };
  clearTimeout(noticeTimer);
  show(message);
  if (message) noticeTimer = setTimeout(() => show(""), NOTICE_MS);
}

function windowHtml(): string {
  return `<div class="vks-window vks-surface" aria-labelledby="vksTitle">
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
}

function hasChildDialog(): boolean {
  return [...document.querySelectorAll<HTMLElement>(CHILD_DIALOGS)].some(
    (dialog) => dialog.getClientRects().length > 0,
  );
}

/**
 * A control that is drawn anew, or disabled for a while, loses the focus. Its successor has the same
 * id and gets the focus back, unless it has gone elsewhere.
 */
function keepFocus(overlay: HTMLElement, body: HTMLElement): { giveBack(): void } {
  let id = "";
  overlay.addEventListener("focusin", ({ target }) => {
    id = body.contains(target as Node) ? (target as HTMLElement).id : "";
  });
  return {
    giveBack() {
      if (!id || (document.activeElement && document.activeElement !== document.body)) return;
      find(body, id)?.focus({ preventScroll: true });
    },
  };
}
