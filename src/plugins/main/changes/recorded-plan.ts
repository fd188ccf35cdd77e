// What the activity keeps of a plan that was carried out, and what each kind of change needs to be taken
// back.
import type { EntrySettings } from "../../../wiki/main/config-paths";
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
  /** Since a sudden end, some of it may never have happened, or be taken back already. */
  isUnfinished?: true;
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
  /** All that changed in the note. */
  task?: string;
  /** Where the entry lay before the plan, or where a new one was created. */
  relPath: string;
  /** Where it lay after that, when it was elsewhere; `inTrash` once it was deleted. */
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
  /** Without a name, the plan ended before it could tell. */
  | { kind: "trash"; name?: string; settings?: EntrySettings }
  | { kind: "marks"; restore: Record<string, unknown>; expect: Record<string, unknown> }
  /** Its version when it was saved. */
  | { kind: "template"; key: string; version?: string }
  /** A category that was created. */
  | { kind: "category" };

/** Nothing that changes in the wiki meanwhile concerns an entry there. */
export const inTrash = (name: string): string => `${TRASH}${name}`;
const TRASH = ".trash/";

/**
 * Where something lies that lay at this path before these plans, which followed each other. An undo is
 * recorded like a plan.
 */
export function placeAfter(
  plans: readonly Pick<RecordedPlan, "changes">[],
  relPath: string,
): string {
  return plans.reduce((path, { changes }) => {
    // Changes of one plan never hang on each other.
    const moved = changes.find(
      (change) => change.newPath !== undefined && `${path}/`.startsWith(`${change.relPath}/`),
    );
    return moved ? moved.newPath + path.slice(moved.relPath.length) : path;
  }, relPath);
}

/** The same for people, for whom an entry in the trash is still the one that lay in its category. */
export function shownPlaceAfter(plans: readonly Pick<RecordedPlan, "changes">[], relPath: string) {
  const place = placeAfter(plans, relPath);
  return place.startsWith(TRASH) ? relPath : place;
}
