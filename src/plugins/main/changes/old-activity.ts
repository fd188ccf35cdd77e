// Reads the activity as earlier versions kept it: one list of lines, and apart from them the old state of
// each change, with whole texts also where only a link had changed.

import { isRecord } from "../../../basics/common/objects";
import { rewriteWikiLinksOutsideCode } from "../../../editor/common/wikilink-edits";
import { foldTitle } from "../../../editor/common/wikilink-refs";
import { noteBodyVersion } from "../../../wiki/main/note-files";
import {
  inTrash,
  LINKS_FOLLOWED,
  type RecordedChange,
  type RecordedPlan,
  type UndoData,
} from "./recorded-plan";

/**
 * The types describe what is expected, but stored lines are only checked for being records;
 * originOf and planOfLine fill in missing texts. The undoId names the OldEntry that holds the old
 * state of this change.
 */
interface OldLine {
  at: string;
  pluginId: string;
  pluginName: string;
  action: string;
  title: string;
  relPath?: string;
  undoId?: string;
  projectPath?: string;
}

/**
 * Of these fields only before is checked when the record is read. Which of the optional ones are
 * present decides in undoOf how the change can be taken back.
 */
interface OldEntry extends Omit<OldLine, "undoId" | "relPath"> {
  id: string;
  planId: string;
  relPath: string;
  type: string;
  before: string;
  afterVersion: string;
  quick?: true;
  kind?: "structure";
  newPath?: string;
  trashPath?: string;
  oldName?: string;
  newName?: string;
  oldTitle?: string;
  retitled?: { from?: unknown; to: unknown };
  place?: number;
  restore?: Record<string, unknown>;
  expect?: Record<string, unknown>;
  templateKey?: string;
}

/** One plan was carried out within moments, and two of them never followed each other as fast. */
const MOMENT_MS = 1000;

/**
 * Lines whose old state is still there are represented by their entries, grouped by plan; every
 * other line becomes a plan of its own without undo. A record that can't be read as one gives an
 * empty list.
 */
export function plansOfOldRecord(stored: unknown): RecordedPlan[] {
  const { log, undo } = isRecord(stored) ? stored : {};
  const lines = (Array.isArray(log) ? log.filter(isRecord) : []) as unknown as OldLine[];
  // An entry without its old text is of no use for undoing. Its line then counts among the others
  // below, as if the entry had been dropped.
  const entries = (Array.isArray(undo) ? undo : []).filter(
    (entry) => isRecord(entry) && typeof entry.before === "string",
  ) as OldEntry[];
  const kept = new Set(entries.map(({ id }) => id));
  // Leaves out lines that have an entry, as the same change would otherwise appear twice.
  const others = lines.filter(({ undoId }) => !undoId || !kept.has(undoId));
  const plans = new Map<string, OldEntry[]>();
  for (const entry of entries) {
    // An entry without a plan id stands alone under its own id.
    const id = entry.planId || entry.id;
    plans.set(id, [...(plans.get(id) ?? []), entry]);
  }
  // The oldest comes first. The times are compared as texts, which gives the order in time as long
  // as they are written in one ISO format.
  return [
    ...others.map(planOfLine),
    ...Array.from(plans, ([id, own]) => planOfEntries(id, own, others)),
  ].sort((one, other) => (one.at < other.at ? -1 : 1));
}

/**
 * The place is that among the remaining lines, not in the whole log, and only serves to make an id
 * such as "old-3". The change gets no undo, as no old state is known.
 */
function planOfLine(line: OldLine, place: number): RecordedPlan {
  const { action = "", title = "", relPath = "" } = line;
  return { ...originOf(`old-${place}`, line), changes: [{ index: 0, action, title, relPath }] };
}

function planOfEntries(id: string, entries: OldEntry[], others: OldLine[]): RecordedPlan {
  // Each change is worked out with all entries at hand, since a change of links can only be
  // recognised by the rename that caused it.
  const changes = entries.map((entry, index) => changeOf(entry, index, entries));
  // A group is only made together with its first entry, so there always is one.
  const [first] = entries as [OldEntry];
  // Without all of its changes a plan would be taken back in part, and links would lead nowhere.
  const isWhole = !others.some((line) => isLostPart(line, first, others));
  // The changes stay listed, but none of them can be taken back any more.
  if (!isWhole) for (const change of changes) delete change.undo;
  return { ...originOf(id, first), ...(first.quick && { quick: true }), changes };
}

function originOf(id: string, { at = "", pluginId = "", pluginName = "", projectPath }: OldLine) {
  return { id, at, pluginId, pluginName, ...(projectPath && { projectPath }) };
}

/**
 * Texts and structure took different fields in the old record: anything not marked as "structure"
 * is a changed text and gets both action and undo from textChange.
 */
function changeOf(entry: OldEntry, index: number, entries: OldEntry[]): RecordedChange {
  const { title, relPath, newPath, newName, kind, type } = entry;
  const change = { index, title, relPath };
  if (kind !== "structure") return { ...change, ...textChange(entry, entries) };
  const undo = undoOf(entry);
  // Optional fields are left out rather than set to undefined. Of the two sources for newPath the
  // trash comes later and wins.
  return {
    ...change,
    action: type,
    ...(type.endsWith(".rename") && newName && { newTitle: newName }),
    ...(newPath && { newPath }),
    ...(entry.trashPath && { newPath: inTrash(entry.trashPath) }),
    ...(undo && { undo }),
  };
}

/** Links were changed after the renames that they follow, and each note for one of them. */
function textChange(entry: OldEntry, entries: OldEntry[]): Pick<RecordedChange, "action" | "undo"> {
  const { type, before, afterVersion } = entry;
  // The versions are those of the note's body before and after the change; the later one is also
  // what the attempts below are compared with.
  const versions = { before: noteBodyVersion(before), after: afterVersion };
  // Repeats each rename of the plan on the old text. If that gives exactly the version that was
  // stored as the result, the change was nothing but links following this rename, and the links
  // alone are kept instead of the whole text.
  for (const [rename, { type: action, title, oldTitle = title, newName }] of entries.entries()) {
    if (action !== "note.rename" || !newName) continue;
    // Without an old title in the entry, its title stands in for it. Folding makes the spelling of
    // a link match.
    const newTitles = new Map([[foldTitle(oldTitle), newName]]);
    const { text, rewritten } = rewriteWikiLinksOutsideCode(before, newTitles);
    if (noteBodyVersion(text) !== afterVersion) continue;
    // The position of the rename in the list is also its index in the new plan, so each part
    // points to the change it depends on.
    const parts = rewritten.map(({ at, length, before: link }) => ({
      at,
      length,
      before: link,
      rename,
    }));
    return { action: LINKS_FOLLOWED, undo: { kind: "text", parts, ...versions } };
  }
  // No rename explains the change, so one part covers the text from its start to whatever end it
  // has.
  const parts = [{ at: 0, length: Number.MAX_SAFE_INTEGER, before }];
  return { action: `note.${type}`, undo: { kind: "text", parts, ...versions } };
}

/**
 * The order of the cases matters: moves and renames are settled by their type before the fields
 * are looked at. A change that fits none gives undefined and can't be taken back.
 */
function undoOf(entry: OldEntry): UndoData | undefined {
  const { type, place, retitled, oldTitle, newName, trashPath, restore, expect, templateKey } =
    entry;
  // Compared with undefined, because 0 is a valid place.
  const order = place === undefined ? {} : { place };
  if (type.endsWith(".move")) return { kind: "place", ...order, ...(retitled && { retitled }) };
  if (type === "category.rename") return { kind: "place" };
  if (type === "note.rename") {
    // The old title goes first, and the old name takes over where none was stored.
    return { kind: "place", retitled: { from: oldTitle ?? entry.oldName, to: newName } };
  }
  if (trashPath) return { kind: "trash", name: trashPath };
  if (templateKey) return { kind: "template", key: templateKey };
  // Marks need both what to restore and what is expected; one without the other gives no undo.
  return restore && expect ? { kind: "marks", restore, expect } : undefined;
}

/** The old state of this change was dropped, and not because it was taken back by itself. */
function isLostPart(line: OldLine, first: OldEntry, others: OldLine[]): boolean {
  // Milliseconds from the line to the first kept entry. 700 counts as the same plan, 1200 doesn't,
  // and neither does a line that is later than the entry. A time that can't be read gives NaN,
  // which fails both comparisons, so the plan stays whole.
  const before = Date.parse(first.at) - Date.parse(line.at);
  return (
    line.undoId !== undefined &&
    line.pluginId === first.pluginId &&
    before >= 0 &&
    before < MOMENT_MS &&
    !others.some(({ action, title }) => action === "undo" && title === line.title)
  );
}
