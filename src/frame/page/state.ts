// The main window's central state and its table of elements. Both can be read everywhere; the state
// changes only through the functions below.
import type { OpenProject, ProjectConfig, TreeNode } from "../../wiki/common/records";
import type { EntryType } from "./features";

export const VIEW_MODES = ["split", "editor", "preview"] as const;
export type ViewMode = (typeof VIEW_MODES)[number];

/** The mode last chosen for an inbox entry, offered again for the same entry. */
export interface IncomingProcessing {
  incomingId: string;
  mode: "new-note" | "append-note";
}

/** What the frame needs of an unsaved draft; the inbox keeps more in the same record. */
export interface IncomingNoteDraft {
  incomingId: string;
  hasUnsavedChanges: boolean;
}

interface MainWindowState {
  readonly project: OpenProject;
  /** Note records keep their identity while a note is unchanged, so nobody may write into them. */
  readonly tree: TreeNode[];
  /** The folders that are collapsed in the sidebar's tree. */
  readonly collapsedGroups: ReadonlySet<string>;
  readonly viewMode: ViewMode;
  readonly incomingProcessing: IncomingProcessing | null;
  readonly incomingNoteDraft: IncomingNoteDraft | null;
  /** Set while an entry is dragged. */
  readonly dragRelPath: string | null;
  readonly dragType: EntryType | null;
}

const held = {
  project: { path: null, config: null } as OpenProject,
  tree: [] as TreeNode[],
  collapsedGroups: new Set<string>(),
  viewMode: "split" as ViewMode,
  incomingProcessing: null as IncomingProcessing | null,
  incomingNoteDraft: null as IncomingNoteDraft | null,
  dragRelPath: null as string | null,
  dragType: null as EntryType | null,
};

export const state: MainWindowState = held;

export function setCollapsedGroups(relPaths: Iterable<string>): void {
  held.collapsedGroups = new Set(relPaths);
}

export function collapseGroups(relPaths: Iterable<string>): void {
  for (const relPath of relPaths) held.collapsedGroups.add(relPath);
}

/** Returns whether one of them was collapsed. */
export function expandGroups(relPaths: Iterable<string>): boolean {
  let changed = false;
  for (const relPath of relPaths) changed = held.collapsedGroups.delete(relPath) || changed;
  return changed;
}

export function setViewMode(mode: ViewMode): void {
  held.viewMode = mode;
}

export function setIncomingProcessing(processing: IncomingProcessing | null): void {
  held.incomingProcessing = processing;
}

export function setIncomingNoteDraft(draft: IncomingNoteDraft | null): void {
  held.incomingNoteDraft = draft;
}

export function startEntryDrag(relPath: string, type: EntryType): void {
  held.dragRelPath = relPath;
  held.dragType = type;
}

export function endEntryDrag(): void {
  held.dragRelPath = null;
  held.dragType = null;
}

const ELEMENT_IDS = [
  "appTitlebar",
  "titlebarBurgerBtn",
  "titlebarSidebarBtn",
  "d2TitlebarSearchSlot",
  "titlebarSyncStatus",
  "titlebarSyncDot",
  "titlebarActionsSlot",
  "titlebarLangBtn",
  "titlebarLangCode",
  "titlebarPluginsBtn",
  "titlebarThemeBtn",
  "titlebarSettingsBtn",
  "btnWinMinimize",
  "btnWinMaximize",
  "btnWinClose",
  "d2TitlebarActionsSlot",
  "appTitlebarMenu",
  "overlay",
  "sidebar",
  "navSearch",
  "searchClear",
  "searchScope",
  "d2SearchScopePills",
  "searchFilterBtn",
  "searchFilterCount",
  "searchFilterPanel",
  "activeFiltersRow",
  "searchDropdown",
  "segAddMain",
  "segAddSub",
  "btnAddNote",
  "selectionBar",
  "selectionCount",
  "btnClearSelection",
  "btnBatchMove",
  "btnBatchArchive",
  "btnBatchDelete",
  "btnExitSelectionMode",
  "homeLink",
  "incomingLink",
  "incomingNavCount",
  "archiveLink",
  "archiveNavCount",
  "knowledgeCareLink",
  "careNavCount",
  "navTree",
  "updateStatusTop",
  "updateDot",
  "updateStatusLabel",
  "updateStatusCurrent",
  "d4NotesColumn",
  "d4NotesFilterInput",
  "d4NotesFilterClear",
  "d4NotesCountLabel",
  "d4NotesList",
  "burgerBtn",
  "breadcrumb",
  "topbarNoteDates",
  "btnSync",
  "btnTrash",
  "trashCount",
  "btnSelectionMode",
  "btnBugReport",
  "btnAbout",
  "contentScroll",
  "globalStatusbar",
  "globalStatusReady",
  "globalStatusLastEdited",
  "globalStatusSave",
  "globalStatusSync",
  "globalStatusBackup",
  "globalStatusUpdate",
  "globalStatusUpdateDot",
  "globalStatusUpdateCurrent",
  "globalStatusUpdateLabel",
  "globalStatusWords",
  "globalStatusLines",
  "globalStatusReadTime",
  "globalStatusCursor",
] as const;

type ElementId = (typeof ELEMENT_IDS)[number];

interface Fields {
  navSearch: HTMLInputElement;
  searchScope: HTMLSelectElement;
  d4NotesFilterInput: HTMLInputElement;
}

type Elements = {
  readonly [Id in ElementId]: Id extends keyof Fields
    ? Fields[Id]
    : Id extends `btn${string}` | `${string}Btn`
      ? HTMLButtonElement
      : HTMLElement;
};

const found = new Map<string, HTMLElement>();

/** Elements move between the regions of the page; the table keeps the ones it has found. */
function element(id: string): HTMLElement | null {
  const known = found.get(id);
  if (known?.isConnected) return known;
  const current = document.getElementById(id) ?? known ?? null;
  if (current) found.set(id, current);
  return current;
}

export const els = Object.defineProperties(
  {},
  Object.fromEntries(ELEMENT_IDS.map((id) => [id, { get: () => element(id), enumerable: true }])),
) as Elements;

export function setProject(project: OpenProject): void {
  held.project = project;
}

/** The back end always answers with the whole configuration: it is replaced, never merged. */
export function setProjectConfig(config: ProjectConfig): void {
  held.project = { ...held.project, config };
}

export function setTree(tree: TreeNode[]): void {
  held.tree = tree;
}
