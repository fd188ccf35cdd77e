// What the start page and the sidebar tell of knowledge care.
import { vrelkaAPI } from "../../bridge/page/api";
import { textsRevision } from "../../frame/page/filesystem";

export const countKnowledgeCareIssues = (): Promise<number> =>
  vrelkaAPI.texts.countCareIssues(textsRevision());

/** 100 is a wiki without flaws. Missing tags don't count. */
export function calculateKnowledgeHealthScore(notes: number, broken: number, empty: number) {
  return notes === 0 ? 100 : Math.max(0, 100 - 5 * broken - 2 * empty);
}
