// The settings that a wiki keeps in its configuration: who may write each one, and what holds while
// the file names none. A setting that stands here can be saved, read and followed everywhere.
import { isRecord } from "../../basics/common/objects";
import type { ProjectConfig } from "./records";

/**
 * "window": the main window, one at a time. "settings": the settings window, several at once.
 * "request": a request of its own, which checks more. "file": nobody but the user, in the file.
 */
export type SettingWriter = "window" | "settings" | "request" | "file";

export interface WikiSetting<Value> {
  readonly writers: readonly SettingWriter[];
  readonly standard: Value;
  /** A stored value that it refuses counts as absent. */
  readonly accepts: Test;
  /** The same for single values of a record. The others stay. */
  readonly acceptsWithin: Readonly<Record<string, Test | undefined>>;
}

type Test = (value: unknown) => boolean;

interface ScrollPosition {
  editor: number;
  preview: number;
}

export const EDITOR_LIMITS = {
  autoSave: { min: 0, max: 300 },
  tabSize: { min: 1, max: 8 },
};

export const WIKI_SETTINGS = {
  wikiName: setting(["settings"], ""),
  language: setting(["settings"], ""),
  /** Its password is checked and stored by the back end alone. `isAppLockEnabled` says whether it is on. */
  appLock: setting(["request"], {} as Readonly<Record<string, unknown>>),

  themeMode: choice(["settings"], "dark", "light"),
  uiDesign: setting(["window"], "classic"),
  accentKey: setting(["settings"], "orange"),
  customAccentColor: setting(["settings"], ""),
  designAccents: setting(["settings"], {} as Readonly<Record<string, unknown>>),
  packDesign: setting(["window"], null as unknown, () => true),
  packReopenSidebar: setting(["window"], false),
  sidebarDensity: choice(["settings"], "standard", "kompakt", "gross"),
  readingWidthEnabled: setting(["settings"], false),
  readingWidthKey: choice(["settings"], "standard", "schmal", "breit"),
  settingsBlur: setting(["file"], true),
  editorFontSize: setting(["file"], 13),

  sidebarCollapsed: setting(["window"], false),
  /** Without widths of its own the style sheet of the design gives them. */
  sidebarWidth: setting(["window"], null as number | null, isWithin({ min: 160, max: 480 })),
  d4NotesColumnWidth: setting(["window"], null as number | null, isWithin({ min: 180, max: 520 })),
  splitEditorWidth: setting(
    ["window"],
    null as number | null,
    isWithin({ min: 0, max: Number.MAX_VALUE }),
  ),
  categoryStartupBehavior: choice(["settings"], "closed", "restore", "topLevelOpen", "allOpen"),
  savedCollapsedGroups: setting(["window"], null as readonly string[] | null, Array.isArray),
  childOrder: setting(["request"], {} as Readonly<Record<string, unknown>>),
  categoryIcons: setting(["request"], {} as Readonly<Record<string, unknown>>),

  editor: record(
    ["settings"],
    {
      /** In seconds; 0 switches it off. */
      autoSave: 30,
      tabSize: 2,
      /** Empty text stands for the mode that was used last. */
      defaultViewMode: "",
      autoCloseBrackets: true,
      lineNumbers: true,
      highlightActiveLine: true,
      spellcheck: true,
      askTemplateOnNewNote: true,
    },
    {
      autoSave: isWithin(EDITOR_LIMITS.autoSave),
      tabSize: (size) => Number.isInteger(size) && isWithin(EDITOR_LIMITS.tabSize)(size),
      defaultViewMode: isOneOf("", "split", "editor", "preview"),
    },
  ),
  viewMode: choice(["settings", "window"], "split", "editor", "preview"),
  syncScrollEnabled: setting(["window"], true),
  noteScrollPositions: setting(
    ["window"],
    {} as Readonly<Record<string, ScrollPosition | undefined>>,
  ),
  customTemplates: setting(["window"], [] as readonly unknown[]),
  iconFavorites: setting(["window"], [] as readonly string[]),
  iconRecent: setting(["window"], [] as readonly string[]),
  recentWikilinkTargets: setting(["window"], [] as readonly string[]),
  searchHistory: setting(["window"], [] as readonly unknown[]),

  dashboardFeatureTipVersionsSeen: setting(["window"], [] as readonly unknown[]),
  dashboardTipCompletedCycles: setting(["window"], 0),
  dashboardTipCycleRemaining: setting(["window"], [] as readonly unknown[]),
  dashboardTipFirstStepsSeen: setting(["window"], [] as readonly unknown[]),

  backupPath: setting(["settings"], ""),
  /** 0 switches automatic backups off. */
  backupIntervalDays: setting(["settings"], 1),
  sync: setting(["request"], { url: "", username: "" }),
  incoming: setting(["settings"], { showInSidebar: true }),
  webClipper: setting(["settings"], {} as Readonly<Record<string, unknown>>),
};

export type SettingKey = keyof typeof WIKI_SETTINGS;
export type SettingValues = { [Key in SettingKey]: (typeof WIKI_SETTINGS)[Key]["standard"] };

/** What the wiki has stored, or the standard. Records are completed entry by entry. */
export function readSetting<Key extends SettingKey>(
  config: ProjectConfig | null,
  key: Key,
): SettingValues[Key] {
  const setting: WikiSetting<unknown> = WIKI_SETTINGS[key];
  const stored = config?.[key];
  const value = setting.accepts(stored) ? completed(stored, setting) : setting.standard;
  return value as SettingValues[Key];
}

/** They name notes, or hold what the user has written: a page gets them when the lock is open. */
export const SETTINGS_ABOUT_NOTES = [
  "savedCollapsedGroups",
  "childOrder",
  "categoryIcons",
  "noteScrollPositions",
  "customTemplates",
  "recentWikilinkTargets",
  "searchHistory",
] as const satisfies readonly SettingKey[];

/** Whatever counts as true means on: in doubt a wiki stays closed. */
export function isAppLockEnabled(config: ProjectConfig | null): boolean {
  return Boolean((config?.appLock as { enabled?: unknown } | null | undefined)?.enabled);
}

export function settingsWrittenBy(writer: SettingWriter): ReadonlySet<string> {
  const all: [string, WikiSetting<unknown>][] = Object.entries(WIKI_SETTINGS);
  return new Set(all.filter(([, { writers }]) => writers.includes(writer)).map(([key]) => key));
}

function setting<Value>(
  writers: readonly SettingWriter[],
  standard: Value,
  accepts: Test = (value) => isSameKind(value, standard),
): WikiSetting<Value> {
  return { writers, standard, accepts, acceptsWithin: {} };
}

function record<Value extends object>(
  writers: readonly SettingWriter[],
  standard: Value,
  acceptsWithin: Partial<Record<keyof Value, Test>>,
): WikiSetting<Value> {
  return { ...setting(writers, standard), acceptsWithin };
}

function choice<Value extends string>(
  writers: readonly SettingWriter[],
  standard: Value,
  ...others: Value[]
): WikiSetting<Value> {
  return setting(writers, standard, isOneOf(standard, ...others));
}

function isOneOf(...values: unknown[]): Test {
  return (value) => values.includes(value);
}

function isWithin({ min, max }: { min: number; max: number }): Test {
  return (value) => typeof value === "number" && value >= min && value <= max;
}

function completed(stored: unknown, { standard, acceptsWithin }: WikiSetting<unknown>): unknown {
  if (!isRecord(stored) || !isRecord(standard)) return stored;
  const fitting = Object.entries(standard).map(([key, usual]) => {
    const value = stored[key];
    const fits = isSameKind(value, usual) && (acceptsWithin[key]?.(value) ?? true);
    return [key, fits ? value : usual];
  });
  return { ...stored, ...Object.fromEntries(fitting) };
}

function isSameKind(value: unknown, standard: unknown): boolean {
  if (Array.isArray(standard)) return Array.isArray(value);
  if (isRecord(standard)) return isRecord(value);
  return typeof value === typeof standard;
}
