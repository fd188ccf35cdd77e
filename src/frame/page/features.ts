// Everything that the frame and the features call across their borders. The composition root
// connects the real functions once; a member that nobody connected does nothing, so that the frame
// runs without the feature.

import type { CommandPlace } from "../../plugins/common/records";
import type { MovedEntry } from "../../wiki/common/batch-records";
import type { NoteNode, ProjectConfig, SearchDocument } from "../../wiki/common/records";
import type { UiDesign } from "./ui-design";

/** Draws a route into the content area and completes when it is drawn or was overtaken. */
export type View = () => Promise<void>;

export type EntryType = "note" | "subCategory" | "mainCategory";

export interface DeleteQuestion {
  title: string;
  message: string;
}

/** Accent key, colour of the key "custom", shades that replace the derived ones. */
export type AccentChoice = [
  accentKey: string,
  customColor?: string | null,
  shades?: { dim?: string; soft?: string } | null,
];

export interface BackupStatus {
  lastSuccessAt?: string | null;
  lastErrorAt?: string | null;
  lastErrorUserMessage?: string | null;
  lastErrorCode?: string | null;
  lastErrorMessage?: string | null;
  consecutiveFailures?: number;
}

export interface NavigationFeatures {
  renderNavTree(options?: { skipIfUnchanged?: boolean }): void;
  /** The tree draws its notes where they can be seen; this draws one that is to be found there. */
  buildNoteRow(relPath: string): void;
  /** Acts only under design4; null lets the column choose its folder. */
  renderD4NotesColumn(folderRelPath: string | null, activeNoteRelPath?: string | null): void;
  showContextMenu(
    relPath: string,
    anchor: HTMLElement,
    type?: EntryType,
    point?: { clientX: number; clientY: number } | null,
  ): void;

  /** Both show a width without storing it and return the width that is shown. */
  applySidebarWidth(px: number): number;
  applyD4NotesColumnWidth(px: number): number;
  loadIncomingWithSidebarCount(): Promise<unknown[]>;
  updateKnowledgeCareSidebarCount(notes?: NoteNode[]): Promise<void>;

  isSelectionMode(): boolean;
  isNoteSelected(relPath: string): boolean;
  enterSelectionMode(): void;
  exitSelectionMode(): void;
  updateSelectionUi(): void;
  updateSelectionBarPlacement(): void;
  /** Markup for a row's checkbox; empty outside selection mode. */
  buildSelectionCheckboxHtml(relPath: string, title: string): string;
  wireSelectionCheckbox(checkbox: HTMLInputElement): void;
  syncSelectionCheckboxesFor(relPath: string, ticked: boolean): void;

  createMainCategoryFlow(options?: { description?: string; defaultValue?: string }): Promise<void>;
  createSubCategoryFlow(
    mainRelPath?: string | null,
    options?: { description?: string | null; defaultValue?: string },
  ): Promise<void>;
  moveNoteToOtherCategoryFlow(relPath: string): Promise<void>;
  /** Asks first: the given question, else one that fits the type. */
  performDelete(relPath: string, type: EntryType, question?: DeleteQuestion): Promise<void>;
  /** Warns when other notes link to the old title; answers false when the user keeps it. */
  confirmRenameDespiteLinks(relPath: string, oldTitle: string, newTitle: string): Promise<boolean>;
  showMoveUndoToast(formerRelPath: string, moved: MovedEntry): void;

  /** The flow behind the menu's "open folder". */
  handleMenuOpenProjectRequest(): Promise<void>;
}

export interface SearchFeatures {
  rebuildIndex(): Promise<{ applied: boolean }>;
  isSearchDropdownOpen(): boolean;
  isFilterPanelOpen(): boolean;
  closeSearchDropdown(): void;
  closeFilterPanel(): void;
  refreshSearchDropdownForCurrentQuery(): void;
  /** Places an open overlay below the search field again after the title bar moved. */
  resyncOpenSearchOverlays(): void;
  /** Texts of the search box that code has set, after a change of language. */
  relabelSearch(): void;
}

export interface NoteTemplate {
  key: string;
  label: string;
  /** Markdown. The back end fills in "{title}", "{date}", "{time}" and "{year}". */
  body: string;
  custom?: true;
}

/** An empty note without a template is an answer of its own. */
export type TemplateChoice = NoteTemplate | { none: true };

export interface NoteFeatures {
  renderNote(relPath: string): Promise<void>;
  /** For text that the shown note's file can't take; answers whether it is on disk now. */
  saveTextElsewhere(): Promise<boolean>;
  applyViewMode(): void;
  /** For every page that has just built an editor beside a preview. */
  wireSplitResizer(): void;
  createNoteInSubCategory(categoryRelPath: string): Promise<void>;
  /** Null when the user cancels. */
  showTemplatePickerModal(options?: { allowNone?: boolean }): Promise<TemplateChoice | null>;
  archiveNoteFlow(relPath: string): Promise<void>;
  restoreNoteFlow(relPath: string): Promise<boolean>;
  showIconPicker(anchor: HTMLElement, onSelect: (icon: string) => void): void;
  /** Charts and boards for the open note; a plugin has the buttons that ask for them. */
  showBausteinePicker(anchor: HTMLElement): void;
  /** The picture of an icon id of the library; null for every other icon. */
  resolveIconLibraryPath(id: string): string | null;
}

export interface OverviewFeatures {
  renderHome: View;
  renderHomeDesign2: View;
  renderHomeDesign4: View;
  renderKnowledgeCare: View;
  renderKnowledgeCareDesign2: View;
  renderKnowledgeCareDesign4: View;
  renderArchive: View;
  renderArchiveDesign2: View;
  renderArchiveDesign4: View;
  renderTrash: View;
  renderTrashDesign2: View;
  renderTrashDesign4: View;
  renderTagsOverview(tag?: string): Promise<void>;
  renderTagsOverviewDesign2(tag?: string): Promise<void>;
  renderStatsPage: View;
  renderStatsPageDesign2: View;
  /** The note that was edited last and is not archived. */
  lastEditedNote(): NoteNode | null;
  /** The notes behind the quick-access keys, at most four. */
  quickAccessNotes(): NoteNode[];
  /** Broken wiki links, notes without tags and empty notes; in a large wiki over several frames. */
  countKnowledgeCareIssues(notes: NoteNode[], documents: SearchDocument[]): Promise<number>;
  /** Every change of many notes makes a backup first, and goes no further without one. */
  runBackupBeforeTagBatch(): Promise<{ ok: true } | { ok: false; message: string }>;
}

export interface InboxFeatures {
  renderIncoming: View;
  renderIncomingDesign2: View;
  renderIncomingDesign4: View;
  renderIncomingEntry(id: string): Promise<void>;
  renderIncomingNoteDraft(id: string): Promise<void>;
  saveIncomingNoteDraft(): Promise<unknown>;
  /** What lists show of the inbox's entries, in the order given. */
  buildIncomingViewModel(entries: readonly unknown[]): IncomingListViewModel;
}

export interface IncomingListViewModel {
  totalCount: number;
  entries: {
    id: string | null;
    title: string;
    typeLabel: string;
    preview: string;
    /** Unformatted; the time of the last change where no other is known. */
    createdAt: string | null;
  }[];
}

export interface LooksFeatures {
  applyThemeMode(mode: "light" | "dark"): void;
  applyUiDesign(design: UiDesign): void;
  resolveAccentForDesign(config: ProjectConfig | null, designKey: string): AccentChoice;
  applyAccentPalette(...accent: AccentChoice): void;
  /** Brings the downloaded design in line with the configuration. */
  syncPackDesign(
    config: ProjectConfig | null,
    options?: { initial?: boolean; force?: boolean },
  ): Promise<void>;
  /** The key of the downloaded design that the page shows. */
  activePackKey(): string | null;
  readPackConfig(config: ProjectConfig | null): { key: string; pending: boolean } | null;
  applySidebarDensity(key: unknown): void;
  applyReadingWidth(enabled: unknown, key: unknown): void;
  applySettingsBlur(enabled: unknown): void;
  applyEditorFontSize(px: unknown): void;
  /** Returns whether focus mode is on afterwards. */
  setFocusMode(
    active: boolean,
    elements: { editorEl: HTMLElement | null; focusButton: HTMLElement | null },
  ): boolean;
}

export interface LockFeatures {
  isAppLockActive(): boolean;
  /** Completes at once without an enabled lock, else after the correct password. */
  waitForUnlock(options?: { force?: boolean }): Promise<void>;
}

export interface SyncFeatures {
  updateTitlebarSync(): void;
  /** Paints the indicators from the last status again, after a change of language. */
  relabelSync(): void;
  openSyncSettingsModal(): void;
}

export interface BackupFeatures {
  showBackupErrorModal(status: BackupStatus): void;
}

export interface PluginCommand {
  pluginId: string;
  pluginName: string;
  id: string;
  title: string;
  description?: string;
  where: CommandPlace[];
}

export interface PluginPanel {
  pluginId: string;
  pluginName: string;
  id: string;
  title: string;
  description?: string;
}

export interface PluginFeatures {
  /** Reads commands, panels and their texts from the back end again. */
  refreshPluginUi(): Promise<void>;
  /** Puts the buttons of plugins into the toolbar of the open note. */
  updateEditorPluginToolbar(): void;
  /** Sends an event to the running frames of a plugin; false when none is running. */
  sendToPlugin(pluginId: string, name: string, payload: unknown): boolean;
}

/** What the settings window asks of the main window. */
export interface SettingsContext {
  /** Id of a section; null opens the first one. */
  initialSection: string | null;
  projectPath: string | null;
  /**
   * Runs `openWiki` when the page's work may be left; `openWiki` answers whether another wiki
   * really opens. Until then nothing unsaved is given up.
   */
  leaveForWikiSwitch(openWiki: () => Promise<boolean>): Promise<boolean>;
  onProjectPathChange(path: string): void;
  onShowShortcuts(): void;
  /** The settings window closes itself first. */
  onOpenNote(relPath: string): Promise<void>;
}

export interface SettingsFeatures {
  showSettingsWindow(context: SettingsContext): Promise<void>;
}

export interface SystemFeatures {
  /** Reads the back end's update status once and paints it; starts no check. */
  checkForUpdateAndRender(): Promise<void>;
  /** Shows a status everywhere, in the current language. */
  applyCentralUpdateStatus(status: unknown): void;
  requestUpdateCheck(): Promise<unknown>;
  /** Shows, renews or removes the update toast for a status that the page has received. */
  renderUpdateToastFromStatus(status: unknown): void;
  showPendingDiagnosticNotice(): Promise<void>;
  showBugReportModal(): Promise<void>;
  /** The reports that are saved; without a known id the newest one shows first. */
  showDiagnosticsDialog(options?: { initialReportId?: string | null }): Promise<void>;
}

export interface Features {
  navigation: NavigationFeatures;
  search: SearchFeatures;
  note: NoteFeatures;
  overview: OverviewFeatures;
  inbox: InboxFeatures;
  looks: LooksFeatures;
  lock: LockFeatures;
  sync: SyncFeatures;
  backup: BackupFeatures;
  plugins: PluginFeatures;
  settings: SettingsFeatures;
  system: SystemFeatures;
}

export type ConnectedFeatures = { [Group in keyof Features]?: Partial<Features[Group]> };

const nothing = () => {};
const nothingLater = async () => {};

const connected: Features = {
  navigation: {
    renderNavTree: nothing,
    buildNoteRow: nothing,
    renderD4NotesColumn: nothing,
    showContextMenu: nothing,
    applySidebarWidth: (px) => px,
    applyD4NotesColumnWidth: (px) => px,
    loadIncomingWithSidebarCount: async () => [],
    updateKnowledgeCareSidebarCount: nothingLater,
    isSelectionMode: () => false,
    isNoteSelected: () => false,
    enterSelectionMode: nothing,
    exitSelectionMode: nothing,
    updateSelectionUi: nothing,
    updateSelectionBarPlacement: nothing,
    buildSelectionCheckboxHtml: () => "",
    wireSelectionCheckbox: nothing,
    syncSelectionCheckboxesFor: nothing,
    createMainCategoryFlow: nothingLater,
    createSubCategoryFlow: nothingLater,
    moveNoteToOtherCategoryFlow: nothingLater,
    performDelete: nothingLater,
    confirmRenameDespiteLinks: async () => true,
    showMoveUndoToast: nothing,
    handleMenuOpenProjectRequest: nothingLater,
  },
  search: {
    rebuildIndex: async () => ({ applied: false }),
    isSearchDropdownOpen: () => false,
    isFilterPanelOpen: () => false,
    closeSearchDropdown: nothing,
    closeFilterPanel: nothing,
    refreshSearchDropdownForCurrentQuery: nothing,
    resyncOpenSearchOverlays: nothing,
    relabelSearch: nothing,
  },
  note: {
    renderNote: nothingLater,
    saveTextElsewhere: async () => false,
    applyViewMode: nothing,
    wireSplitResizer: nothing,
    createNoteInSubCategory: nothingLater,
    showTemplatePickerModal: async () => null,
    archiveNoteFlow: nothingLater,
    restoreNoteFlow: async () => false,
    showIconPicker: nothing,
    showBausteinePicker: nothing,
    resolveIconLibraryPath: () => null,
  },
  overview: {
    renderHome: nothingLater,
    renderHomeDesign2: nothingLater,
    renderHomeDesign4: nothingLater,
    renderKnowledgeCare: nothingLater,
    renderKnowledgeCareDesign2: nothingLater,
    renderKnowledgeCareDesign4: nothingLater,
    renderArchive: nothingLater,
    renderArchiveDesign2: nothingLater,
    renderArchiveDesign4: nothingLater,
    renderTrash: nothingLater,
    renderTrashDesign2: nothingLater,
    renderTrashDesign4: nothingLater,
    renderTagsOverview: nothingLater,
    renderTagsOverviewDesign2: nothingLater,
    renderStatsPage: nothingLater,
    renderStatsPageDesign2: nothingLater,
    lastEditedNote: () => null,
    quickAccessNotes: () => [],
    countKnowledgeCareIssues: async () => 0,
    runBackupBeforeTagBatch: async () => ({ ok: false, message: "" }),
  },
  inbox: {
    renderIncoming: nothingLater,
    renderIncomingDesign2: nothingLater,
    renderIncomingDesign4: nothingLater,
    renderIncomingEntry: nothingLater,
    renderIncomingNoteDraft: nothingLater,
    saveIncomingNoteDraft: async () => null,
    buildIncomingViewModel: () => ({ totalCount: 0, entries: [] }),
  },
  looks: {
    applyThemeMode: nothing,
    applyUiDesign: nothing,
    resolveAccentForDesign: () => ["orange"],
    applyAccentPalette: nothing,
    syncPackDesign: nothingLater,
    activePackKey: () => null,
    readPackConfig: () => null,
    applySidebarDensity: nothing,
    applyReadingWidth: nothing,
    applySettingsBlur: nothing,
    applyEditorFontSize: nothing,
    setFocusMode: () => false,
  },
  lock: {
    isAppLockActive: () => false,
    waitForUnlock: nothingLater,
  },
  sync: {
    updateTitlebarSync: nothing,
    relabelSync: nothing,
    openSyncSettingsModal: nothing,
  },
  backup: {
    showBackupErrorModal: nothing,
  },
  plugins: {
    refreshPluginUi: nothingLater,
    updateEditorPluginToolbar: nothing,
    sendToPlugin: () => false,
  },
  settings: {
    showSettingsWindow: nothingLater,
  },
  system: {
    checkForUpdateAndRender: nothingLater,
    applyCentralUpdateStatus: nothing,
    requestUpdateCheck: async () => null,
    renderUpdateToastFromStatus: nothing,
    showPendingDiagnosticNotice: nothingLater,
    showBugReportModal: nothingLater,
    showDiagnosticsDialog: nothingLater,
  },
};

/** Call a member where it is needed, never keep it: it may be connected later. */
export const features: { readonly [Group in keyof Features]: Readonly<Features[Group]> } =
  connected;

export function connectFeatures(given: ConnectedFeatures): void {
  for (const group of Object.keys(given) as (keyof Features)[]) {
    Object.assign(connected[group], given[group]);
  }
}
