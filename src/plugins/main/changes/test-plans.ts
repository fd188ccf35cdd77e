// For tests: plans on a wiki of their own, as the application carries them out and takes them back.
import { readNote, writeNote } from "../../../wiki/main/notes";
import { getSearchDocuments } from "../../../wiki/main/search-documents";
import type { PlanAppliedInfo, PlanApprovalRequest } from "../../common/records";
import { normalizeRules } from "../calls/access-rules";
import { createActivityStore } from "./activity-store";
import { createPlanEngine, type PlanServices } from "./plan-engine";
import { undoPlan } from "./plan-undo";
import { createStructureOps } from "./structure-ops";

/** What was stored outlives each start, as that of the application does. */
export interface Disk {
  stored?: unknown;
  isFull?: boolean;
}

/**
 * Joins an activity store, a plan engine and the undo around one project path, so a plan proposed
 * here can be taken back through the same store. A second start with the same disk object finds
 * what the first one wrote.
 */
export function startPlans(
  getProjectPath: () => string,
  disk: Disk,
  services: Partial<PlanServices> & Pick<PlanServices, "requestApproval">,
) {
  const needSpace = () => {
    // ENOSPC is Node's code for a disk without room. It is raised before the write, so a failed
    // one leaves the old content as it was.
    if (disk.isFull) throw Object.assign(new Error("full"), { code: "ENOSPC" });
  };
  const activity = createActivityStore({
    read: () => disk.stored,
    write(next) {
      needSpace();
      // The round trip through JSON stores a copy, so later changes to the store's own objects
      // don't reach the disk.
      disk.stored = JSON.parse(JSON.stringify(next));
    },
    getProjectPath,
  });
  const structure = createStructureOps({ getProjectPath });
  const notes = {
    readNote: (relPath: string) => readNote(getProjectPath(), relPath),
    writeNote(relPath: string, body: string, version: string) {
      needSpace();
      return writeNote(getProjectPath(), relPath, body, null, version);
    },
  };
  let applied: PlanAppliedInfo | undefined;
  // The test's services are spread last and win over the defaults. With an onApplied of its own, a
  // test leaves `applied` unset, and undo then needs an explicit plan id.
  const engine = createPlanEngine({
    ...notes,
    isWriteEnabled: () => true,
    getProjectPath,
    getSearchDocuments,
    getRules: () => normalizeRules({}),
    structure,
    activity,
    onApplied: (info) => {
      applied = info;
    },
    ...services,
  });
  const context = { pluginId: "one", pluginName: "Eins", permissions: [], networkHosts: [] };
  return {
    activity,
    moreChanges: engine.moreChanges,
    whenSettled: engine.whenSettled,
    propose: async (...actions: object[]) =>
      (await engine.propose(context, { actions })).results.map(({ status }) => status),
    /** Of the last plan. */
    getApplied: () => applied,
    undo: (planId = applied?.planId ?? "", change?: number) =>
      undoPlan({ ...notes, activity, structure }, planId, change),
  };
}

/**
 * Approves a plan in full, by answering with the index of each item.
 */
export const everything = ({ items }: PlanApprovalRequest): number[] =>
  items.map(({ index }) => index);
