// Knowledge care, as far as the designs share it: searches the wiki for what it lists, waits for the
// result and shows it.

import { afterNextFrame, inTurns } from "../../basics/common/steps";
import { vrelkaAPI } from "../../bridge/page/api";
import { flattenNotes, textsRevision } from "../../frame/page/filesystem";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { activeNotes } from "../common/dashboard-view-model";
import { findNotesWithoutTags, type KnowledgeCareViewModel } from "../common/knowledge-care-data";

interface CareLook {
  /** The class by which the page is known. */
  page: string;
  buildWaiting(): HTMLElement;
  buildFailure(): HTMLElement;
  showResult(model: KnowledgeCareViewModel): void;
}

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
    const [found, notesWithoutTags] = await Promise.all([
      vrelkaAPI.texts.findCareIssues(textsRevision()),
      // The page comes first.
      inTurns(searchNotesWithoutTags(), 0),
    ]);
    await new Promise<void>(afterNextFrame);
    if (isCurrent()) look.showResult({ ...found, notesWithoutTags });
  } catch (error) {
    if (!isCurrent()) return;
    console.error("[Vrelka Wiki] Wissenspflege-Prüfung fehlgeschlagen", error);
    replaceContent(look.buildFailure());
  }
}

function* searchNotesWithoutTags(): ReturnType<typeof findNotesWithoutTags> {
  return yield* findNotesWithoutTags(activeNotes(flattenNotes(state.tree)));
}

export function brokenTargetText(issue: { target: string; targetNoteCount: number }): string {
  const missing = t("knowledgeCareView.missingTargetPrefix", { target: issue.target });
  if (issue.targetNoteCount <= 1) return missing;
  return `${missing} · ${t("knowledgeCareView.inNotes", { count: issue.targetNoteCount })}`;
}
