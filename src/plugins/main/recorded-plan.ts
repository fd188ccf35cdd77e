// What the activity keeps of a plan that was carried out, and what each kind of change needs to be taken
// back.
import type { EntrySettings } from "../../wiki/main/config-paths";
import type { TextUndo } from "./text-undo";

export interface RecordedPlan {
  id: string;
  at: string;
  pluginId: string;
  pluginName: string;
  /** Absent for what was done while no wiki was open. */
  projectPath?: string;
  /** Carried out without a question. */
  quick?: true;
  changes: RecordedChange[];
}

export interface RecordedChange {
  /** Its number in the plan. */
  index: number;
  /** Such as "note.edit"; LINKS_FOLLOWED belongs to a rename and has no line of its own. */
  action: string;
  title: string;
  /** A renamed entry has it. */
  newTitle?: string;
  /** Where the entry lay before the plan, or where a new one was created. */
  relPath: string;
  /** Where it lies now, when that is elsewhere. */
  newPath?: string;
  /** Absent where nothing can be taken back (any more). */
  undo?: UndoData;
}

export const LINKS_FOLLOWED = "note.links";

export type UndoData =
  | TextUndo
  /** Another folder or name. */
  | {
      kind: "place";
      /** Among its neighbours. */
      place?: number;
      /** The title that the note got with it; `from` is absent when it had none of its own. */
      retitled?: { from?: unknown; to: unknown };
    }
  | { kind: "trash"; name: string; settings?: EntrySettings }
  | { kind: "marks"; restore: Record<string, unknown>; expect: Record<string, unknown> }
  /** Its version when it was saved. */
  | { kind: "template"; key: string; version?: string }
  /** A category that was created. */
  | { kind: "category" };

/** Where an entry lies that lay at this path before the plan: each moved once at most. */
export function placeNow(changes: readonly RecordedChange[], relPath: string): string {
  const moved = changes.find(
    (change) => change.newPath !== undefined && `${relPath}/`.startsWith(`${change.relPath}/`),
  );
  return moved ? moved.newPath + relPath.slice(moved.relPath.length) : relPath;
}
