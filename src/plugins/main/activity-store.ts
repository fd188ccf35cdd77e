// What plugins have changed, and the old state of each change, so that the user can take it back, also
// days later. It lies with the installation, for all wikis together.
import { randomBytes } from "node:crypto";
import { isRecord } from "../../wiki/main/object-utils";
import type { ActivityListEntry, PlanUndoResult, UndoResult } from "../common/records";

export const MAX_LOG = 200;
/**
 * Holds for changes that aren't quick. A log line can outlast its undo entry and is then listed
 * without an `undoId`.
 */
export const MAX_UNDO = 30;
/** Counted apart, so that ticked tasks never push out a change that the user approved. */
export const MAX_UNDO_QUICK = 30;
/**
 * Bytes of all `before` texts together, not of one entry.
 */
export const MAX_UNDO_BYTES = 5 * 1024 * 1024;
const MAX_TITLE = 200;
const MAX_PATH = 500;

interface Change {
  planId?: string;
  pluginId: string;
  pluginName: string;
  title: string;
  relPath: string;
  projectPath?: string;
}

export interface TextChange extends Change {
  type: string;
  /** The whole text before. */
  before: string;
  /**
   * The version of the note right after the change. The text is put back only while the note still
   * has it.
   */
  afterVersion: string;
  /** Applied without a question. */
  quick?: boolean;
}

/** Fields that only some changes have. */
interface StructureFacts {
  newPath?: string;
  /** Empty for the top level. */
  oldParent?: string;
  trashPath?: string;
  oldName?: string;
  newName?: string;
  /** The name of a file does not tell the title. */
  oldTitle?: string;
  /** What the store wrote into the note when the name was taken. */
  retitled?: { from: unknown; to: unknown };
  /** The place among its neighbours. */
  place?: number;
  entryKind?: "note" | "category";
}

/**
 * The store keeps these fields without reading them; `undoStructural` gets them with the entry.
 */
interface CommandFacts {
  restore?: Record<string, unknown>;
  expect?: Record<string, unknown>;
  templateKey?: string;
}

export type StructureChange = Change & StructureFacts & { action: string };
export type CommandChange = Change & CommandFacts & { action: string };

export interface UndoEntry extends Change, StructureFacts, CommandFacts {
  id: string;
  planId: string;
  at: string;
  type: string;
  before: string;
  afterVersion: string;
  quick?: boolean;
  /** Absent for the change of a text. */
  kind?: "structure";
  action?: string;
}

/**
 * All optional, because stored lines are checked for being records but not for their fields.
 */
interface LogLine extends Partial<Change> {
  at?: string;
  action?: string;
  undoId?: string;
}

export type StructuralUndo =
  { ok: true; path: string } | { ok: false; reason?: "changed" | "error" };

export interface UndoServices {
  readNote(relPath: string): { body: string; version: string };
  /** Raises an error with the code "NOTE_CONFLICT" for another version. */
  writeNote(relPath: string, body: string, expectedVersion: string): unknown;
  /**
   * Needed for entries of the kind "structure"; without it their undo answers "error" and the
   * entry stays.
   */
  undoStructural?(entry: UndoEntry): StructuralUndo;
}

export type ActivityStore = ReturnType<typeof createActivityStore>;

interface Activity {
  log: LogLine[];
  undo: UndoEntry[];
}

/**
 * Nothing is cached between calls: each operation reads the whole activity, and each change writes
 * it back. So `read` has to return what `write` stored last.
 */
export function createActivityStore({
  read,
  write,
  getProjectPath = () => null,
  now = Date.now,
}: {
  read(): unknown;
  write(activity: Activity): void;
  getProjectPath?(): string | null;
  now?(): number;
}) {
  /** While several changes are recorded together. */
  let open: Activity | undefined;

  // All changes of the stored state outside `together` pass through here. `work` alters the
  // activity in place; if it throws, nothing is saved by this call.
  function change<Result>(work: (activity: Activity) => Result): Result {
    const activity = open ?? cleanActivity(read());
    const result = work(activity);
    if (!open) save(activity);
    return result;
  }
  // The log is cut only on saving, so within `together` it may grow past the limit for a while. Of
  // 230 lines the first 30 go.
  const save = ({ log, undo }: Activity) => write({ log: log.slice(-MAX_LOG), undo });

  function currentWiki(): string | undefined {
    // A getter that throws counts as no open wiki, so recording and listing still work.
    try {
      return getProjectPath() || undefined;
    } catch {
      return undefined;
    }
  }
  // Only two known, different paths keep an entry out. One without a path belongs to every wiki,
  // and with no wiki open all of them pass. `list` hands over the wiki so that it isn't asked for
  // again with each line.
  const isHere = ({ projectPath }: { projectPath?: string }, wiki = currentWiki()) =>
    !wiki || !projectPath || projectPath === wiki;

  function addLine(activity: Activity, line: LogLine): void {
    // Callers pass objects with more fields than these; only what is named here reaches the log.
    const { pluginId = "", pluginName, action = "", title = "", relPath, undoId } = line;
    const projectPath = line.projectPath || currentWiki();
    activity.log.push({
      at: new Date(now()).toISOString(),
      pluginId,
      pluginName: pluginName || pluginId,
      action,
      title: title.slice(0, MAX_TITLE),
      ...(relPath && { relPath: relPath.slice(0, MAX_PATH) }),
      ...(undoId && { undoId }),
      ...(projectPath && { projectPath }),
    });
  }

  function keep(
    entry: Omit<UndoEntry, "id" | "at" | "planId"> & { planId?: string },
    line: LogLine,
  ) {
    return change((activity) => {
      const id = randomBytes(8).toString("hex");
      const projectPath = entry.projectPath || currentWiki();
      const at = new Date(now()).toISOString();
      const { planId = "" } = entry;
      // The new entry goes to the end, because `withinLimits` takes the order of the array for the
      // age. The spread stands first so that the values made here win.
      activity.undo.push({ ...entry, id, planId, at, ...(projectPath && { projectPath }) });
      // This can drop the new entry itself, for instance a quick one when approved changes fill
      // the space. Its id is still returned, and an undo with it answers "gone".
      activity.undo = withinLimits(activity.undo);
      addLine(activity, { ...line, undoId: id });
      return id;
    });
  }

  function undo(undoId: string, services: UndoServices): UndoResult {
    const entry = cleanActivity(read()).undo.find(({ id }) => id === undoId);
    if (!entry) return { ok: false, reason: "gone" };
    // The entry is left in place, so it can be undone once its own wiki is open.
    if (!isHere(entry)) return { ok: false, reason: "changed" };
    const outcome = entry.kind === "structure" ? undoStructure(entry) : undoText(entry);
    if (!outcome.ok) return outcome;
    // Only a successful undo removes the entry; after a failure it can be tried again. The
    // activity is fetched anew, so that changes recorded while the services worked aren't
    // overwritten with the state read above.
    change((activity) => {
      activity.undo = activity.undo.filter(({ id }) => id !== undoId);
      const { pluginId, pluginName, title } = entry;
      // Only a structural undo reports a path, since the entry may now lie elsewhere than
      // recorded.
      const relPath = outcome.path || entry.relPath;
      addLine(activity, { pluginId, pluginName, title, relPath, action: "undo" });
    });
    return { ...outcome, title: entry.title };

    function undoStructure(recorded: UndoEntry): UndoResult {
      if (!services.undoStructural) return { ok: false, reason: "error" };
      try {
        const answer = services.undoStructural(recorded);
        if (answer?.ok) return { ok: true, title: recorded.title, path: answer.path };
        return { ok: false, reason: answer?.reason ?? "changed" };
      } catch {
        return { ok: false, reason: "changed" };
      }
    }

    function undoText({ relPath, before, afterVersion, title }: UndoEntry): UndoResult {
      try {
        // Checked here for a clear answer; the same version goes to `writeNote` as well, for a
        // change that comes between reading and writing.
        if (services.readNote(relPath).version !== afterVersion) {
          return { ok: false, reason: "changed" };
        }
      } catch {
        return { ok: false, reason: "missing" };
      }
      try {
        services.writeNote(relPath, before, afterVersion);
        return { ok: true, title };
      } catch (error) {
        const isConflict = (error as NodeJS.ErrnoException).code === "NOTE_CONFLICT";
        return { ok: false, reason: isConflict ? "changed" : "error" };
      }
    }
  }

  return {
    /** Null when the old text is too large to be kept. */
    recordChange(fields: TextChange): string | null {
      // Takes the old text out of what goes into the log line; a type "edit" is logged as
      // "note.edit".
      const { type, before, quick, ...facts } = fields;
      const line = { ...facts, action: `note.${type}` };
      // Checked before anything is stored: as the newest entry, such a text would push out older
      // ones in `withinLimits` before going itself. Bytes are counted, not characters, so "ä"
      // counts as two.
      if (Buffer.byteLength(before) > MAX_UNDO_BYTES) {
        change((activity) => addLine(activity, line));
        return null;
      }
      return keep({ ...facts, type, before, ...(quick === true && { quick }) }, line);
    },

    recordStructure(fields: StructureChange): string {
      // The log shows where the entry is now, while the undo entry keeps the recorded `relPath`
      // beside `newPath`.
      const line = { ...fields, relPath: fields.newPath || fields.relPath };
      return keep({ ...structural(fields), ...fields }, line);
    },

    recordCommand: (fields: CommandChange): string =>
      keep({ ...structural(fields), ...fields }, fields),

    log: (line: LogLine): void => change((activity) => addLine(activity, line)),

    /** Each write takes its time when many old texts are kept: a plan's changes share one. */
    together<Result>(work: () => Result): Result {
      // A nested call joins the outer one, which does the single write.
      if (open) return work();
      const activity = cleanActivity(read());
      // From here on `change` uses this object and doesn't save. `work` has to be synchronous: a
      // promise would be returned at once, and what it records later would be written one by one.
      open = activity;
      try {
        return work();
      } finally {
        // Also reached when `work` throws, so changes recorded up to then are stored and later
        // calls read from storage again.
        open = undefined;
        save(activity);
      }
    },

    list(limit = 20): ActivityListEntry[] {
      const { log, undo: entries } = cleanActivity(read());
      const wiki = currentWiki();
      // The ids that still have an undo entry for this wiki. A line whose id is missing here is
      // listed, but can't be undone.
      const kept = new Set(entries.filter((entry) => isHere(entry, wiki)).map(({ id }) => id));
      // Lines of other wikis go before the limit is applied, so `limit` counts only lines that can
      // be shown.
      return log
        .filter((line) => isHere(line, wiki))
        .slice(-limit)
        .reverse()
        .map(({ at = "", pluginId = "", pluginName = "", action = "", title = "", ...line }) => ({
          at,
          pluginId,
          pluginName,
          action,
          title,
          ...(line.relPath && { relPath: line.relPath }),
          undoId: line.undoId && kept.has(line.undoId) ? line.undoId : null,
        }));
    },

    undo,

    canUndoPlan: (planId: string): boolean =>
      cleanActivity(read()).undo.some((entry) => entry.planId === planId),

    /** The newest change first, so that each finds its note where it left it. */
    undoPlan(planId: string, services: UndoServices): PlanUndoResult {
      const entries = cleanActivity(read()).undo.filter((entry) => entry.planId === planId);
      // A failure doesn't stop the rest; each entry is tried and stored on its own.
      const results = entries.reverse().map(({ id }) => undo(id, services).ok);
      const undone = results.filter(Boolean).length;
      const failed = results.length - undone;
      // With three entries of which one fails, this gives `ok` false, `undone` 2 and `failed` 1. A
      // plan without entries isn't ok either, though nothing failed.
      return { ok: failed === 0 && undone > 0, undone, failed };
    },
  };
}

function structural({ action }: { action: string }) {
  // There is no old text here, but `before` must be a string, or `cleanActivity` would drop the
  // entry at the next read.
  return { kind: "structure", type: action, before: "", afterVersion: "" } as const;
}

/** Stored data of another shape counts for nothing. */
function cleanActivity(value: unknown): Activity {
  const { log, undo } = isRecord(value) ? value : {};
  // Both lists are checked separately, entry by entry, so one damaged entry doesn't cost the
  // others.
  return {
    log: Array.isArray(log) ? log.filter(isRecord) : [],
    undo: Array.isArray(undo)
      ? undo.filter((entry) => isRecord(entry) && typeof entry.before === "string")
      : [],
  };
}

/** Oldest first out; for lack of space the quick ones go before any other. */
function withinLimits(entries: UndoEntry[]): UndoEntry[] {
  const isQuick = ({ quick }: UndoEntry) => quick === true;
  // Without `Math.max`, 28 entries of at most 30 would give -2, which `slice` counts from the end,
  // and 26 entries would be dropped.
  const surplus = (pool: UndoEntry[], most: number) =>
    pool.slice(0, Math.max(0, pool.length - most));
  const dropped = new Set([
    ...surplus(entries.filter(isQuick), MAX_UNDO_QUICK),
    ...surplus(
      entries.filter((entry) => !isQuick(entry)),
      MAX_UNDO,
    ),
  ]);
  const kept = entries.filter((entry) => !dropped.has(entry));
  // Measured once for each entry, so the loop below only subtracts.
  const sizes = new Map(kept.map((entry) => [entry, Buffer.byteLength(entry.before)]));
  let total = [...sizes.values()].reduce((sum, size) => sum + size, 0);
  while (total > MAX_UNDO_BYTES && kept.length > 0) {
    const quick = kept.findIndex(isQuick);
    // `findIndex` gives -1 when no quick entry is left; that becomes 0, the oldest of the others.
    const [gone] = kept.splice(Math.max(0, quick), 1);
    total -= (gone && sizes.get(gone)) ?? 0;
  }
  return kept;
}
