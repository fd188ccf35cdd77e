// Knowledge care, as far as the designs share it: waits for the check and shows what it found.
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { flattenNotes, getSearchDocuments } from "../../frame/page/filesystem";
import { currentRender } from "../../frame/page/render";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { KnowledgeCareViewModel } from "../common/knowledge-care-data";
import { findKnowledgeCareIssues } from "./knowledge-care-issues";
import { replaceContent } from "./replace-content";

export interface CareLook {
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
    const notes = flattenNotes(state.tree);
    const model = await findKnowledgeCareIssues(notes, await getSearchDocuments());
    if (isCurrent()) look.showResult(model);
  } catch (error) {
    if (!isCurrent()) return;
    console.error("[Vrelka Wiki] Wissenspflege-Prüfung fehlgeschlagen", error);
    replaceContent(look.buildFailure());
  }
}
