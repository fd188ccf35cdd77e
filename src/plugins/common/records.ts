// The records of the plugin system that both processes know: what a plugin declares, what the user
// has allowed it, and what the application tells the page about it.

export type PermissionLevel = "low" | "medium" | "high";

export interface PermissionInfo {
  id: string;
  /** In the language of the interface. */
  label: string;
  level: PermissionLevel;
}

export type CommandPlace = "export" | "menu" | "palette" | "editor-toolbar";

export interface CommandContribution {
  id: string;
  title: string;
  description: string;
  where: CommandPlace[];
}

export interface PanelContribution {
  id: string;
  title: string;
  description: string;
  /** A page below the plugin's folder. */
  page: string;
}

export interface LanguageContribution {
  code: string;
  label: string;
  flag: string;
  locale: string;
  spellcheck: string | null;
  files: { app: string; main?: string; plugins?: string };
}

export type DesignLayout = "sidebar-left" | "sidebar-right" | "sidebar-top" | "sidebar-hidden";

export interface DesignContribution {
  id: string;
  label: string;
  description: string;
  layout: DesignLayout;
  css: string;
  thumb: string | null;
  previews: string[];
}

interface SettingBase {
  key: string;
  label: string;
  description: string;
  /** The application's own setting; the plugin never sees it. */
  host?: true;
}

export type PluginSettingField = SettingBase &
  (
    | { type: "toggle"; default: boolean }
    | { type: "text"; maxLength: number; default: string }
    | { type: "select"; options: { value: string; label: string }[]; default: string }
    | { type: "number"; min: number; max: number; step: number; default: number }
  );

export type SettingValue = boolean | string | number;
export type SettingValues = Record<string, SettingValue>;

/** What a plugin says of itself. */
interface PluginDescription {
  id: string;
  name: string;
  version: string;
  description: string;
  author: string;
  minAppVersion: string | null;
  maxAppVersion: string | null;
  license: string;
  repository: string;
  dependencies: Record<string, string>;
  capabilities: string[];
}

export interface PluginManifest extends PluginDescription {
  apiVersion: 1;
  permissions: string[];
  commands: CommandContribution[];
  settings: PluginSettingField[];
  panels: PanelContribution[];
  /** "host:port" each. */
  network: { hosts: string[] };
  languages: LanguageContribution[];
  designs: DesignContribution[];
  background: boolean;
}

/** What reading one plugin folder gave. */
export interface PluginRecord {
  id: string;
  folder: string;
  valid: boolean;
  manifest: PluginManifest | null;
  errors: string[];
  warnings?: string[];
}

/** Only an enabled plugin contributes, is served or is heard. */
export type PluginStatus = "invalid" | "incompatible" | "disabled" | "needs-approval" | "enabled";

/** What the user confirmed: permission identifiers, and "network@host:port" for each server. */
export interface PluginGrantState {
  enabled: boolean;
  granted: string[];
}

export interface PluginListEntry extends PluginDescription {
  hasLanguages: boolean;
  hasDesigns: boolean;
  permissions: PermissionInfo[];
  commands: CommandContribution[];
  panels: PanelContribution[];
  networkHosts: string[];
  background: boolean;
  /** Absent where the description can't be read. */
  keepRunning?: boolean;
  status: PluginStatus;
  errors: string[];
  warnings: string[];
  isBuiltin: boolean;
}

export interface PluginCommand extends CommandContribution {
  pluginId: string;
  pluginName: string;
}

export interface PluginPanel extends PanelContribution {
  pluginId: string;
  pluginName: string;
}

export interface PluginSettingsView {
  schema: PluginSettingField[];
  values: SettingValues;
}

export type SwitchResult =
  | { ok: true; status: PluginStatus }
  | { ok: false; cancelled: true }
  | { ok: false; error: "invalid-request" | "incompatible" | "not-found"; cancelled?: undefined }
  | { ok: false; error: "invalid-plugin"; errors: string[]; cancelled?: undefined };

export type SettingResult =
  | { ok: true; values: SettingValues }
  | { ok: false; error: "invalid-plugin" | "unknown-setting" }
  | { ok: false; error: "invalid-value"; message: string };

export type UninstallResult =
  | { ok: true; id: string }
  | { ok: false; error: "invalid-id" | "builtin-protected" | "not-found"; message: string };

export type PluginInstallResult =
  | { ok: true; id: string; name: string; version: string; replaced?: boolean }
  | { ok: false; canceled: true; message?: string }
  | { ok: false; canceled?: undefined; message: string };

/** What the back end answers to a plugin's call. The JSON text of a long result waits under a name. */
export type PluginInvokeResult =
  | { ok: true; result?: unknown; waiting?: string }
  | { ok: false; error: { code: string; message: string } };

export interface PluginTaskSummary {
  available: boolean;
  open?: number;
  overdue?: number;
  /** Both numbers are lower bounds. */
  truncated?: boolean;
}

/** Notes that the user hides from every plugin, for each wiki. */
export interface PluginAccessRules {
  folders: string[];
  tags: string[];
  notes: string[];
}

export interface PluginAccessOverview {
  hasProject: boolean;
  rules: PluginAccessRules;
  folders: string[];
  tags: string[];
  totalCount: number;
  blockedCount: number;
}

export interface PluginResources {
  frames: number;
  memoryMB: number;
  /** In percent of one processor. */
  cpu: number;
  measurable: boolean;
}

export interface PluginResourceSample {
  plugins: Record<string, PluginResources>;
  totalMB: number;
}

export interface PluginLimits {
  memoryMB: number;
  cpuPercent: number;
  cpuSeconds: number;
  graceSeconds: number;
  totalMB: number;
}

export interface PluginResourceReport extends PluginResourceSample {
  limits: PluginLimits;
  memoryChoices: number[];
}

/** A plugin used more than it may. */
export interface PluginLimitViolation {
  pluginId: string;
  reason: "memory" | "cpu" | "total";
  value: number;
  limit: number;
}

export type PluginStreamEvent = { pluginId: string; streamId: string } & (
  | { type: "chunk"; text: string }
  | { type: "end"; cancelled?: true }
  | { type: "error"; message: string }
);

/** A note that a plugin would like to create. */
export interface NoteProposal {
  requestId: string;
  pluginId: string;
  pluginName: string;
  title: string;
  body: string;
  tags: string[];
}

export type NoteProposalDecision =
  { approved: true; targetRelPath: string; title: string; tags?: unknown[] } | { approved: false };

export interface OpenDirtyQuery {
  planId: string;
  paths: string[];
}

export type PlanActionType =
  | "append"
  | "edit"
  | "replace"
  | "create-category"
  | "move"
  | "delete"
  | "rename"
  | "pin"
  | "unpin"
  | "archive"
  | "unarchive"
  | "save-template";

export interface DiffSummary {
  removed: string[];
  added: string[];
  removedCount: number;
  addedCount: number;
  truncated: boolean;
  beforeLines: number;
  /** Absent where no text changes. */
  shown?: ShownChanges;
}

/** The places where a text changes, or the first of them. */
export interface ShownChanges {
  lines: ComparedLine[];
  places: number;
  /** Places that are not shown, or not to their end. */
  placesLeft: number;
}

export interface ComparedLine {
  /** "same" lines stand around a change, a "gap" between two of them. */
  kind: "same" | "removed" | "added" | "gap";
  text: string;
}

export type PlanWarning =
  | "almost-all"
  | { code: "missing-link-target"; message: string; targets: string[] }
  | { code: "non-empty-category"; message: string; count: number }
  | { code: "broken-links"; message: string; linkingNotes: string[] }
  | { code: "links-not-updated"; message: string };

export interface PlanPreview {
  beforeLines: string[];
  afterLines: string[];
  addedLines: number;
  removedLines: number;
}

/** One planned change as the approval dialog shows it, without the full texts of the note. */
export interface PlanDialogItem {
  index: number;
  type: PlanActionType;
  path: string;
  title: string;
  summary: string;
  diff: DiffSummary | null;
  warnings: PlanWarning[];
  command?: true;
  /** For an update of links: the `index` of each rename that they follow. Without one it falls away. */
  linksOf?: number[];
  entryKind?: "note" | "category";
  newPath?: string;
  category?: string;
  /** Ticked when absent. */
  defaultChecked?: boolean;
  preview?: PlanPreview;
}

export interface PlanApprovalRequest {
  planId: string;
  pluginId: string;
  pluginName: string;
  items: PlanDialogItem[];
  /** False: the old texts are too large to be kept. */
  canUndo: boolean;
}

export interface PlanDecision {
  /** The `index` of each approved item. */
  approved: number[];
  /** Those that were not offered, since their notes hold text that can't be saved. */
  unsaved?: number[];
  /** The user has gone on writing in a note of the plan, which is made and asked anew. */
  isOutdated?: true;
}

export interface PlanAppliedInfo {
  planId: string;
  pluginId: string;
  pluginName: string;
  applied: number;
  total: number;
  /** The titles of what was approved, and yet not carried out. */
  failed: string[];
  /** Nothing was carried out, because what takes it back could not be stored. */
  isUnrecorded?: true;
  canUndo: boolean;
  changed: ChangedEntry[];
}

export interface ChangedEntry {
  title: string;
  relPath: string;
  /** Present when it lay elsewhere. */
  oldRelPath?: string;
}

/** What one plan changed, as the settings show it. */
export interface ActivityEntry {
  /** Of the plan. */
  id: string;
  at: string;
  pluginId: string;
  pluginName: string;
  /** The whole plan can be taken back, or what is left of it. */
  canUndo: boolean;
  lines: ActivityLine[];
}

export interface ActivityLine {
  /** Its number in the plan. */
  index: number;
  action: string;
  title: string;
  /** Of a renamed entry. */
  newTitle?: string;
  /** All that changed in the note. */
  task?: string;
  /** Where it lies now. */
  relPath: string;
  canUndo: boolean;
}

export interface UndoResult {
  /** Something was taken back, and nothing is left. */
  ok: boolean;
  /** How many changes were taken back; the links of a rename are a part of it. */
  undone: number;
  left: NotUndone[];
  moved: ChangedEntry[];
}

/** Something that is not as it was before the plan. */
export interface NotUndone {
  title: string;
  /** "links": they still lead to the new title of another note. "renamed": its old name is taken. */
  reason: "changed" | "links" | "renamed" | "failed";
}
