// Everything that the frame and the features call across their borders. The composition root connects
// all of it once; what it forgets does not compile.
import type { UiDesign } from "../../looks/common/ui-design";
import type { PluginCommand, PluginPanel } from "../../plugins/common/records";
import type { MovedEntry } from "../../wiki/common/batch-records";
import type { NoteNode } from "../../wiki/common/records";

/**
 * Draws a route into the content area and completes when it is drawn or was overtaken. `rest` is what
 * follows the route's name, decoded: a tag, an id or a note's path.
 */
export type View = (rest: string) => Promise<void>;

/** What is made ready for one drawing of a view, while the page before still stands. */
export interface PreparedView {
  /** Once it completes, the frame that shows the view has least to do. */
  ready: Promise<unknown>;
  /** In place of the view itself, also before everything is ready. */
  draw?: () => Promise<void>;
  /** It will not be drawn. */
  drop?: () => void;
}

/** A design without a view of its own shows the classic one. */
export type RouteViews = { readonly classic: View } & { readonly [Design in UiDesign]?: View } & {
  readonly prepare?: (rest: string) => PreparedView;
};

/** Views that are loaded when their route is opened first. */
export type LoadRouteViews = () => Promise<RouteViews>;

/** A name that ends with a slash stands for all routes that begin with it. */
export const ROUTE_NAMES = [
  "home",
  "incoming",
  "incoming/",
  "incoming-draft/",
  "knowledge-care",
  "archive",
  "trash",
  "tags",
  "tags/",
  "stats",
  "note/",
] as const;
export type RouteName = (typeof ROUTE_NAMES)[number];

export type EntryType = "note" | "subCategory" | "mainCategory";

export interface DeleteQuestion {
  title: string;
  message: string;
}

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
  /** Lets Tab reach the tree at the open note, where one is open. */
  enterTreeAtOpenNote(): void;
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
  updateKnowledgeCareSidebarCount(): Promise<void>;

  isSelectionMode(): boolean;
  isNoteSelected(relPath: string): boolean;
  updateSelectionUi(): void;
  /** Markup for a row's checkbox; empty outside selection mode. */
  buildSelectionCheckboxHtml(relPath: string, title: string): string;
  wireSelectionCheckbox(checkbox: HTMLInputElement): void;

  createMainCategoryFlow(options?: { description?: string; defaultValue?: string }): Promise<void>;
  createSubCategoryFlow(
    mainRelPath?: string | null,
    options?: { description?: string | null; defaultValue?: string },
  ): Promise<void>;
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
  /** For text that the shown note's file can't take; answers whether it is on disk now. */
  saveTextElsewhere(): Promise<boolean>;
  createNoteInSubCategory(categoryRelPath: string): Promise<void>;
  /** Ticks, links and pictures of a preview; the path is empty for a text that is no note yet. */
  wirePreviewActions(preview: HTMLElement, source: { relPath: string }): void;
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
  /** The note that was edited last and is not archived. */
  lastEditedNote(): NoteNode | null;
  /** The notes behind the quick-access keys, at most four. */
  quickAccessNotes(): NoteNode[];
  /** Broken wiki links, notes without tags and empty notes. */
  countKnowledgeCareIssues(): Promise<number>;
  /** Every change of many notes makes a backup first, and goes no further without one. */
  runBackupBeforeTagBatch(): Promise<{ ok: true } | { ok: false; message: string }>;
}

export interface InboxFeatures {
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
    /** Unformatted; the time of the last change where no other is known. */
    createdAt: string | null;
  }[];
}

export interface LockFeatures {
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

export interface PluginFeatures {
  /** Reads commands, panels and their texts from the back end again. */
  refreshPluginUi(): Promise<void>;
  /** Puts the buttons of plugins into the toolbar of the open note. */
  updateEditorPluginToolbar(): void;
  runPluginCommand(command: PluginCommand): Promise<void>;
  openPluginPanel(panel: PluginPanel): Promise<void>;
  /** Another view is shown, and the open panel names the note in it. */
  relabelPanel(): void;
  /** Takes a plan of the log back, or one change of it, and the open note follows. Answers what to tell. */
  undoPluginPlan(
    planId: string,
    change: number | null,
  ): Promise<{ isWhole: boolean; message: string }>;
}

/** What runs of the plugins, as the settings show and change it. */
export interface PluginRuns {
  /** Sends an event to the running frames of a plugin; false when none is running. */
  send(pluginId: string, name: string, payload: unknown): boolean;
  /** `userInitiated` also starts a plugin that was stopped because it broke the rules. */
  start(pluginId: string, options: { userInitiated: boolean }): Promise<void>;
  stop(pluginId: string): boolean;
  stopAll(): void;
  /** In words; nothing for a plugin that may run. */
  whySuspended(pluginId: string): string | undefined;
  getRunning(): { id: string; kind: "background" | "panel"; lastLog: string }[];
  /** Answers how to end it. */
  subscribe(listener: () => void): () => void;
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
  showShortcutsCheatsheet(): void;
  showBugReportModal(): Promise<void>;
  /** The reports that are saved; without a known id the newest one shows first. */
  showDiagnosticsDialog(options?: { initialReportId?: string | null }): Promise<void>;
}

/** What the start page needs is there from the start, all else is loaded once that page is drawn. */
export interface Features {
  views: Readonly<Record<RouteName, RouteViews | LoadRouteViews>>;
  navigation: NavigationFeatures;
  search: SearchFeatures;
  note: NoteFeatures;
  overview: OverviewFeatures;
  inbox: InboxFeatures;
  lock: LockFeatures;
  sync: SyncFeatures;
  backup: BackupFeatures;
  plugins: PluginFeatures;
  settings: SettingsFeatures;
  system: SystemFeatures;
  /** Only for what is loaded together with the plugins. */
  pluginRuns: PluginRuns;
}

/** Call a member where it is needed, never keep it: it is connected after the modules have loaded. */
export const features = {} as Readonly<Features>;

export function connectFeatures(given: Omit<Features, "pluginRuns">): void {
  Object.assign(features, given);
}

export type SomeFeatures = { [Name in keyof Features]?: Partial<Features[Name]> };

/** For what was loaded: its members take the place of those that stood in for them. */
export function addFeatures(loaded: SomeFeatures & Pick<Features, "pluginRuns">): void {
  const groups = Object.entries(loaded).map(([name, group]) => [
    name,
    { ...features[name as keyof Features], ...group },
  ]);
  Object.assign(features, Object.fromEntries(groups));
}
