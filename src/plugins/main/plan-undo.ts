// Takes a recorded plan back, or one change of it. What was changed again since stays as it is, and is
// named.
import type { UndoResult } from "../common/records";
import type { ActivityStore } from "./activity-store";
import { LINKS_FOLLOWED, placeNow, type RecordedChange } from "./recorded-plan";
import type { StructureOps } from "./structure-ops";
import { type ReplacedPart, type TextUndo, withoutParts } from "./text-undo";

export interface UndoServices {
  activity: Pick<ActivityStore, "find" | "update">;
  structure: Pick<StructureOps, "takeBack" | "settle">;
  readNote(relPath: string): { body: string; version: string };
  /** Raises an error with the code "NOTE_CONFLICT" for another version. */
  writeNote(relPath: string, body: string, expectedVersion: string): { version: string };
}

const DISK_FAILURES = ["ENOSPC", "EDQUOT", "EROFS", "EACCES", "EPERM", "EIO"];

/** `index` names one change of the plan; the links of a rename always go with it. */
export async function undoPlan(
  { activity, structure, readNote, writeNote }: UndoServices,
  planId: string,
  index?: number,
): Promise<UndoResult> {
  const result: UndoResult = { undone: 0, left: [], moved: [] };
  const plan = activity.find(planId);
  if (!plan) return result;
  const changes = plan.changes.map((change) => ({ ...change }));
  const wanted = changes.filter(
    (change) =>
      change.undo &&
      change.action !== LINKS_FOLLOWED &&
      (index === undefined || change.index === index),
  );
  // Whatever lies in a folder can only return once that is there, and links follow their notes.
  const isPlaced = ({ undo }: RecordedChange) => undo?.kind === "place" || undo?.kind === "trash";
  const undone = [
    ...wanted.filter(isPlaced).reverse(),
    ...wanted.filter((change) => !isPlaced(change)).reverse(),
  ].filter((change) => attempt(change, "changed", () => takeBack(change)));
  for (const change of changes) {
    if (change.action === LINKS_FOLLOWED) attempt(change, "links", () => returnLinks(change));
  }
  result.undone = undone.length;
  activity.update(
    { ...plan, changes: changes.filter(({ action, undo }) => undo || action !== LINKS_FOLLOWED) },
    undone.map(({ title, relPath }) => ({ title, relPath: placeNow(changes, relPath) })),
  );
  await structure.settle();
  return result;

  function attempt(
    { title, newTitle = title }: RecordedChange,
    reason: "changed" | "links",
    work: () => boolean,
  ): boolean {
    try {
      if (work()) return true;
      result.left.push({ title: newTitle, reason });
    } catch (error) {
      const { code = "", cause } = error as NodeJS.ErrnoException;
      const codes = [code, (cause as NodeJS.ErrnoException | undefined)?.code ?? ""];
      const isFailure = codes.some((one) => DISK_FAILURES.includes(one));
      if (isFailure) console.error("[Vrelka Wiki] Rückgängig gescheitert:", error);
      result.left.push({ title: newTitle, reason: isFailure ? "failed" : reason });
    }
    return false;
  }

  function takeBack(change: RecordedChange): boolean {
    const { undo, title, relPath } = change;
    const place = placeNow(changes, relPath);
    if (!undo) return false;
    if (undo.kind === "text") {
      if (!writeBack(place, undo, () => true)) return false;
    } else {
      const path = structure.takeBack({ ...change, newPath: place }, undo);
      if (path === undefined) return false;
      if (path !== place) result.moved.push({ title, relPath: path, oldRelPath: place });
      // A note has its title, whatever its file is called.
      const isRenamed = isPlaced(change) && path !== relPath && !/\.md$/i.test(relPath);
      if (isRenamed) result.left.push({ title, reason: "renamed" });
      if (path === relPath) delete change.newPath;
      else change.newPath = path;
    }
    delete change.undo;
    return true;
  }

  /** Those to notes that have their old titles again. */
  function returnLinks(change: RecordedChange): boolean {
    const undo = change.undo as TextUndo;
    const isBack = ({ rename }: ReplacedPart) =>
      (index === undefined || rename === index) &&
      changes.some((other) => other.index === rename && !other.undo);
    if (!undo.parts.some(isBack)) return true;
    const rest = writeBack(placeNow(changes, change.relPath), undo, isBack);
    if (!rest) return false;
    if (rest.parts.length > 0) change.undo = rest;
    else delete change.undo;
    return true;
  }

  /** Answers what is left to be taken back; nothing when somebody else has changed the text. */
  function writeBack(
    relPath: string,
    undo: TextUndo,
    isBack: (part: ReplacedPart) => boolean,
  ): TextUndo | undefined {
    const { body, version } = readNote(relPath);
    if (version === undo.before) return { ...undo, parts: [] };
    if (version !== undo.after) return undefined;
    const { text, rest } = withoutParts(body, undo.parts, isBack);
    return { ...undo, parts: rest, after: writeNote(relPath, text, version).version };
  }
}
