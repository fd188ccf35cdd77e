// Knowledge care, as far as the designs share it: searches the wiki for what it lists, waits for the
// result and shows it.
import { workInTurns } from "../../editor/common/steps";
import { flattenNotes, getSearchDocuments } from "../../frame/page/filesystem";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { NoteNode, SearchDocument } from "../../wiki/common/records";
import {
  type KnowledgeCareViewModel,
  searchKnowledgeCareIssues,
} from "../common/knowledge-care-data";
import { replaceContent } from "./replace-content";

interface CareLook {
  /** The class by which the page is known. */
  page: string;
  buildWaiting(): HTMLElement;
  buildFailure(): HTMLElement;
  showResult(model: KnowledgeCareViewModel): void;
}

let searched: SearchDocument[] | null = null;
let issues: Promise<KnowledgeCareViewModel>;

export async function drawKnowledgeCare(look: CareLook): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("knowledgeCareView.title"));
  setActiveNav();
  // A page that is drawn again keeps its last result until the new one is there.
  if (!els.contentScroll.querySelector(`.${look.page}`)) replaceContent(look.buildWaiting());
  void showFound(look, isCurrent);
}

async function showFound(look: CareLook, isCurrent: () => boolean): Promise<void> {
  try {
    const notes = flattenNotes(state.tree);
    const model = await findKnowledgeCareIssues(notes, await getSearchDocuments());
    if (isCurrent()) look.showResult(model);
  } catch (error) {
    if (!isCurrent()) return;
    console.error("[Vrelka Wiki] Wissenspflege-Prüfung fehlgeschlagen", error);
    replaceContent(look.buildFailure());
  }
}

/** All notes of the wiki, with the archived ones. */
export function findKnowledgeCareIssues(
  notes: NoteNode[],
  documents: SearchDocument[],
): Promise<KnowledgeCareViewModel> {
  if (searched !== documents) {
    searched = documents;
    issues = new Promise((resolve) => {
      workInTurns(searchKnowledgeCareIssues({ notes, documents }), resolve);
    });
  }
  return issues;
}

/** For the count in the sidebar. */
export async function countKnowledgeCareIssues(
  notes: NoteNode[],
  documents: SearchDocument[],
): Promise<number> {
  const found = await findKnowledgeCareIssues(notes, documents);
  return found.brokenLinks.length + found.notesWithoutTags.length + found.emptyNotes.length;
}

/** 100 is a wiki without flaws. Missing tags don't count. */
export function calculateKnowledgeHealthScore(notes: number, broken: number, empty: number) {
  return notes === 0 ? 100 : Math.max(0, 100 - 5 * broken - 2 * empty);
}

export function brokenTargetText(issue: { target: string; targetNoteCount: number }): string {
  const missing = t("knowledgeCareView.missingTargetPrefix", { target: issue.target });
  if (issue.targetNoteCount <= 1) return missing;
  return `${missing} · ${t("knowledgeCareView.inNotes", { count: issue.targetNoteCount })}`;
}
