// Takes a recorded plan back, or one change of it. What was changed again since stays as it is, and is
// named.
import { nameOf, parentOf } from "../../../basics/common/paths";
import type { UndoResult } from "../../common/records";
import type { ActivityStore } from "./activity-store";
import { LINKS_FOLLOWED, placeAfter, type RecordedChange } from "./recorded-plan";
import type { StructureOps } from "./structure-ops";
import { type ReplacedPart, type TextUndo, withoutParts } from "./text-undo";

export interface UndoServices {
  activity: Pick<ActivityStore, "findWithLater" | "update">;
  structure: Pick<StructureOps, "takeBack" | "takeBackUnfinished" | "settle">;
  readNote(relPath: string): { body: string; version: string };
  /** Raises an error with the code "NOTE_CONFLICT" for another version. */
  writeNote(relPath: string, body: string, expectedVersion: string): { version: string };
}

const DISK_FAILURES = ["ENOSPC", "EDQUOT", "EROFS", "EACCES", "EPERM", "EIO"];

/** `index` names one change of the plan; the links of a rename always go with it. */
export async function undoPlan(
  { activity, structure, readNote, writeNote }: UndoServices,
  planId: unknown,
  index?: number,
): Promise<UndoResult> {
  const result: UndoResult = { ok: false, undone: 0, left: [], moved: [] };
  const [plan, ...later] = activity.findWithLater(planId);
  if (!plan) return result;
  const { at, isUnfinished } = plan;
  activity.update({ ...plan, isUnfinished: true });
  /** Recorded like a plan, so that whatever moves now is found again. */
  const undone: RecordedChange[] = [];
  const placeNow = (relPath: string) => placeAfter([plan, ...later, { changes: undone }], relPath);
  const changes = plan.changes.map((change) => ({ ...change }));
  const wanted = changes.filter(
    (change) =>
      change.undo &&
      change.action !== LINKS_FOLLOWED &&
      (index === undefined || change.index === index),
  );
  // Whatever lies in a folder can only return once that is there, and links follow their notes.
  const isPlaced = ({ undo }: RecordedChange) => undo?.kind === "place" || undo?.kind === "trash";
  const depthOf = ({ relPath }: RecordedChange) => relPath.split("/").length;
  for (const change of [
    ...wanted
      .filter(isPlaced)
      .reverse()
      .sort((one, other) => depthOf(one) - depthOf(other)),
    ...wanted.filter((other) => !isPlaced(other)).reverse(),
  ]) {
    attempt(change, "changed", () => takeBack(change));
  }
  for (const change of changes) {
    const { action, undo } = change;
    if (action !== LINKS_FOLLOWED || undo?.kind !== "text") continue;
    attempt(change, "links", () => returnLinks(change, undo));
  }
  result.undone = undone.length;
  result.ok = undone.length > 0 && result.left.length === 0;
  const rest = changes.filter(({ action, undo }) => undo || action !== LINKS_FOLLOWED);
  activity.update({ ...plan, changes: rest }, undone);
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
    if (!undo) return false;
    const entry = placeNow(relPath);
    const line = { index: undone.length, action: "undo", title };
    if (undo.kind === "text") {
      if (!writeBack(relPath, undo, () => true)) return false;
      undone.push({ ...line, relPath: entry });
    } else {
      if (wasMovedSince(change)) return false;
      const formerPath = withParent(placeNow(parentOf(relPath)), relPath);
      const path = isUnfinished
        ? structure.takeBackUnfinished(entry, formerPath, undo, at)
        : structure.takeBack(entry, formerPath, undo);
      if (path === undefined) return false;
      undone.push({ ...line, relPath: entry, ...(path !== entry && { newPath: path }) });
      if (undo.kind === "place") result.moved.push({ title, relPath: path, oldRelPath: entry });
      // A note has its title, whatever its file is called.
      const isRenamed = isPlaced(change) && path !== formerPath && !/\.md$/i.test(path);
      if (isRenamed) result.left.push({ title, reason: "renamed" });
    }
    delete change.undo;
    return true;
  }

  /** By a later plan, and not with the folder around it. */
  function wasMovedSince({ relPath, newPath = relPath }: RecordedChange): boolean {
    const folder = placeAfter(later, parentOf(newPath));
    return placeAfter(later, newPath) !== withParent(folder, newPath);
  }

  /** Those to notes that have their old titles again. */
  function returnLinks(change: RecordedChange, undo: TextUndo): boolean {
    const isBack = ({ rename }: ReplacedPart) =>
      (index === undefined || rename === index) &&
      changes.some((other) => other.index === rename && !other.undo);
    if (!undo.parts.some(isBack)) return true;
    const rest = writeBack(change.relPath, undo, isBack);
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
    const { place, body, version } = findNote(relPath);
    if (version === undo.before) return { ...undo, parts: [] };
    if (version !== undo.after) return undefined;
    const { text, rest } = withoutParts(body, undo.parts, isBack);
    return { ...undo, parts: rest, after: writeNote(place, text, version).version };
  }

  function findNote(relPath: string) {
    const place = placeNow(relPath);
    try {
      return { place, ...readNote(place) };
    } catch (error) {
      if (place === relPath) throw error;
      // A sudden end may have left it where it was.
      return { place: relPath, ...readNote(relPath) };
    }
  }
}

const withParent = (folder: string, relPath: string): string =>
  `${folder && `${folder}/`}${nameOf(relPath)}`;
