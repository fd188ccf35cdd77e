// The small counts at the sidebar's fixed links.
import { vrelkaAPI } from "../../bridge/page/api";
import { features } from "../../frame/page/features";
import { updateFixedNavCount } from "../../frame/page/nav-count";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";

/** Counts the requests for the inbox; only the latest one may change the count. */
let incomingSidebarCountRequest = 0;

/** The entries of the inbox. Pages that show them load them here, and the count follows. */
export async function loadIncomingWithSidebarCount(): Promise<unknown[]> {
  incomingSidebarCountRequest += 1;
  const request = incomingSidebarCountRequest;
  const answer: unknown = await vrelkaAPI.incoming.load();
  const entries = Array.isArray(answer) ? answer : [];
  if (request === incomingSidebarCountRequest) {
    updateFixedNavCount(els.incomingLink, els.incomingNavCount, entries.length, {
      title: t("app.nav.incoming"),
      singular: t("app.nav.entryOne"),
      plural: t("app.nav.entryMany"),
    });
  }
  return entries;
}

export async function updateKnowledgeCareSidebarCount(): Promise<void> {
  if (!els.knowledgeCareLink || !els.careNavCount) return;
  try {
    const count = await features.overview.countKnowledgeCareIssues();
    updateFixedNavCount(els.knowledgeCareLink, els.careNavCount, count, {
      title: t("knowledgeCareView.title"),
      singular: t("knowledgeCareView.issueSingular"),
      plural: t("knowledgeCareView.issuePlural"),
    });
  } catch (error) {
    console.warn("[Vrelka Wiki] Wissenspflege-Zähler konnte nicht aktualisiert werden:", error);
  }
}
