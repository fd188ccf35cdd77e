// What a section of the settings window gets, and what it has to offer.
import type { BackupStatus } from "../../backup/common/channels";
import type { SettingsContext } from "../../frame/page/features";
import type { WebClipperStatus } from "../../inbox/common/records";
import type { UpdateStatus } from "../../system/common/update-status";
import type { ProjectConfig } from "../../wiki/common/records";
import type { SettingsPatch } from "../common/channels";

/**
 * Draws the section into `el` and connects its controls. It may wait; a failure that it raises shows
 * as a text in its place.
 */
export type RenderSection = (
  el: HTMLElement,
  config: ProjectConfig,
  updateSetting: UpdateSetting,
  context: SectionContext,
  lifecycle: SectionLifecycle,
) => void | Promise<void>;

/**
 * Saves what changes and answers the whole configuration. A failure shows in the window and answers
 * the configuration as it was; with `rethrow` it reaches the caller too.
 */
export type UpdateSetting = (
  patch: SettingsPatch,
  options?: { rethrow?: boolean },
) => Promise<ProjectConfig>;

export interface SectionLifecycle {
  /** Ask after every wait: false means that something else is on the screen now. */
  isCurrent(): boolean;
  /** `end` undoes what the section has attached outside of itself, once it is no longer current. */
  whenOver(end: () => void): void;
}

export interface SectionContext extends SettingsContext, SectionStatus {
  /** For a configuration that the section has saved by a request of its own. */
  adoptConfig(config: ProjectConfig): void;
  /** Draws the section again with the latest configuration, if it is still the one that is shown. */
  redraw(status?: SectionStatus): Promise<void>;
  /** The same for news that came by themselves: whoever is using the section is not disturbed. */
  redrawWhenFree(): void;
  /** Shows another section, by its id. */
  showSection(id: string): void;
  /** Shows a failure above the section, for a while. */
  showNotice(message: string): void;
  closeWindow(options?: CloseOptions): void;
  /** For rows that were added after the drawing. */
  refreshSearchFilter(): void;
  backupUiState: BackupUiState;
}

export interface CloseOptions {
  /** Without the fade. */
  immediate?: boolean;
  restoreFocus?: boolean;
}

/** What an event or an answer has just told; without it the section asks the back end. */
export interface SectionStatus {
  backupStatus?: BackupStatus;
  updateStatus?: UpdateStatus;
  webClipperStatus?: WebClipperStatus;
}

/** What the open window knows of backups that were started in it. */
export interface BackupUiState {
  manualInProgress: boolean;
  feedback: { type: "success" | "warning" | "error"; message: string } | null;
}
