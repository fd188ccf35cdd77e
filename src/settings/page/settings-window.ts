// The settings window: a dialog over the page with its sections as tabs. It has no button to save:
// every control saves as soon as it changes, and the page follows at once.
import { afterNextFrame } from "../../basics/common/steps";
import { vrelkaAPI } from "../../bridge/page/api";
import { writingPause } from "../../frame/page/attention";
import { type ModalDialogController, manageModalDialog } from "../../frame/page/dialogs/dialog";
import type { SettingsContext } from "../../frame/page/features";
import { adoptConfig, showStoredSettings } from "../../frame/page/live-config";
import { animateIn, animateOut } from "../../frame/page/motion";
import { isPageLocked } from "../../frame/page/page-lock";
import { t } from "../../i18n/page/i18n";
import type { ProjectConfig } from "../../wiki/common/records";
import { createSectionView } from "./section-view";
import { hasOpenList, wireSelects } from "./select-list";
import type { BackupUiState, CloseOptions, UpdateSetting } from "./settings-section";
import { SETTINGS_SECTIONS } from "./settings-sections";
import { buildWindow, labelWindow } from "./settings-window-parts";
import { find } from "./settings-wiring";

const NOTICE_MS = 7000;

let closeActiveSettingsWindow: ((options?: CloseOptions) => void) | null = null;
/** Of several requests in quick succession only the last one opens a window. */
let settingsWindowOpenGeneration = 0;
let noticeTimer: ReturnType<typeof setTimeout> | undefined;

export async function showSettingsWindow(context: SettingsContext): Promise<void> {
  settingsWindowOpenGeneration += 1;
  const generation = settingsWindowOpenGeneration;
  closeActiveSettingsWindow?.({ immediate: true, restoreFocus: false });
  const config = await loadConfig();
  if (config) adoptConfig(config);
  // The frame that shows the window has enough to lay out.
  await new Promise<void>(afterNextFrame);
  await writingPause();
  if (generation === settingsWindowOpenGeneration) openWindow(context, config);
}

async function loadConfig(): Promise<ProjectConfig | null> {
  try {
    return await vrelkaAPI.settings.get();
  } catch (error) {
    console.error("[Vrelka Wiki] Einstellungen wurden nicht geladen:", error);
    return null;
  }
}

function openWindow(context: SettingsContext, loaded: ProjectConfig | null): void {
  const parts = buildWindow();
  const { overlay, body } = parts;
  let config = loaded;
  let closing = false;

  const adoptSaved = (saved: ProjectConfig) => {
    config = saved;
    adoptConfig(saved);
  };
  const updateSetting: UpdateSetting = async (patch, { rethrow = false } = {}) => {
    try {
      adoptSaved(await vrelkaAPI.settings.update(patch));
    } catch (error) {
      console.error("[Vrelka Wiki] Einstellung wurde nicht gespeichert:", error);
      showWindowNotice(overlay, t("settingsWin.saveFailed"));
      if (rethrow) throw error;
      showStoredSettings();
      view.draw();
    }
    return config ?? {};
  };

  const backupUiState: BackupUiState = { manualInProgress: false, feedback: null };
  const shared = {
    ...context,
    adoptConfig: adoptSaved,
    backupUiState,
    showNotice: (message: string) => showWindowNotice(overlay, message),
    closeWindow: (options?: CloseOptions) => closeSettings(options),
    onProjectPathChange(path: string) {
      shared.projectPath = path;
      context.onProjectPathChange(path);
    },
  };
  const view = createSectionView({
    parts,
    sections: SETTINGS_SECTIONS,
    initialSection: context.initialSection,
    config: () => config,
    updateSetting,
    context: shared,
    isOpen: () => !closing && overlay.isConnected,
  });

  const relabel = () => {
    labelWindow(parts);
    view.draw();
  };
  const subscriptions = [
    view.end,
    vrelkaAPI.onBackupStatusUpdated((backupStatus) => {
      // A backup that was started here shows its own progress.
      if (!backupUiState.manualInProgress) view.update("backup", { backupStatus });
    }),
    vrelkaAPI.onUpdateStatusChanged((updateStatus) => view.update("updates", { updateStatus })),
    vrelkaAPI.webClipper.onStatusUpdated((webClipperStatus) =>
      view.update("webclipper", { webClipperStatus }),
    ),
  ];

  let dialog: ModalDialogController;
  const closeSettings = ({ immediate = false, restoreFocus = true }: CloseOptions = {}) => {
    if (closing) return;
    closing = true;
    // A field saves what was typed when it loses the focus.
    (document.activeElement as HTMLElement | null)?.blur();
    const finish = () => {
      document.removeEventListener("vrelka-wiki:language-changed", relabel);
      for (const end of subscriptions) end();
      dialog.destroy({ restoreFocus });
      if (closeActiveSettingsWindow === closeSettings) closeActiveSettingsWindow = null;
    };
    if (immediate) finish();
    else animateOut(overlay, finish);
  };
  closeActiveSettingsWindow = closeSettings;

  document.body.append(overlay);
  animateIn(overlay);
  wireSelects(body);
  parts.close.addEventListener("click", () => closeSettings());
  document.addEventListener("vrelka-wiki:language-changed", relabel);
  dialog = manageModalDialog({
    overlay,
    dialog: parts.window,
    initialFocus: () => view.firstTab() ?? null,
    onRequestClose: (reason) => closeSettings({ immediate: reason === "replaced" }),
    closeOnBackdrop: false,
    canCloseOnEscape: () => !hasOpenList(body),
  });
  relabel();
  // Its first drawing takes a while, and what is typed meanwhile must not go into the note below.
  if (!isPageLocked()) view.firstTab()?.focus();
}

/** Shows a failure between the chips and the section, for a while. */
function showWindowNotice(root: ParentNode, message: string): void {
  const notice = find(root, "vksGenericFeedback");
  if (!notice) return;
  const show = (text: string) => {
    notice.textContent = text;
    notice.classList.toggle("is-error", text !== "");
  };
  clearTimeout(noticeTimer);
  show(message);
  noticeTimer = setTimeout(() => show(""), NOTICE_MS);
}
