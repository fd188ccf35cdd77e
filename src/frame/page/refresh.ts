// Reloads what depends on the wiki's files after they have changed, here or in another program.
import { messageOf } from "../../basics/common/errors";
import { isDirty, saveUntilClean } from "../../editor/page/open-text";
import { t } from "../../i18n/page/i18n";
import { element } from "./element";
import { features } from "./features";
import { bumpTextsRevision, findNode, getCategories, getTrash, getTree } from "./filesystem";
import { wikiSetting } from "./live-config";
import { updateFixedNavCount } from "./nav-count";
import { isPageLocked } from "./page-lock";
import { activeUiDesign, render } from "./routes/render";
import { currentSlug, shownDraft, shownNoteRelPath } from "./routes/route";
import { els, setCollapsedGroups, setTree, state } from "./state";
import { initialCollapsedGroups } from "./tree-groups";
import { openNoteOnScreen } from "./view-mode";

const SEARCH_INDEX_DELAY = 250;
const KNOWLEDGE_CARE_DELAY = 300;
const READING_HINT_DELAY = 250;
const FOCUS_REFRESH_INTERVAL = 3000;

let isInitialLoad = true;
let searchIndexRefreshTimer: ReturnType<typeof setTimeout> | undefined;
let knowledgeCareCountTimer: ReturnType<typeof setTimeout> | undefined;
let lastFocusRefreshAt = Number.NEGATIVE_INFINITY;
let focusRefreshInFlight = false;
let searchIndexing: Promise<void> | undefined;

/** Completes when the view is drawn; the search index and the counts follow by themselves. */
export async function refreshAll(): Promise<void> {
  bumpTextsRevision();
  const tree = getTree();
  if (isInitialLoad) showCategoriesDuring(tree);
  setTree(await tree);
  showPage();
  // The back end prepares the search while the page draws.
  searchIndexing = refreshSearchIndex("[Vrelka Wiki] Such-Index konnte nicht aktualisiert werden");
  collapseInitialGroups();
  features.navigation.renderNavTree({ skipIfUnchanged: true });
  await renderCurrentRouteAfterDataChange();
  if (!currentRouteLoadsIncomingList()) void refreshIncomingSidebarCount();
  void updateTrashBadge();
}

/** The document hides its body until there is something to see. */
export function showPage(): void {
  document.body.hidden = false;
}

/** For whoever needs the categories before the first refresh has brought them. */
export async function loadTree(): Promise<void> {
  setTree(await getTree());
  collapseInitialGroups();
}

/**
 * On a busy machine a large wiki is read for seconds. Its categories then stand there at once, and the
 * page says what it waits for.
 */
function showCategoriesDuring(loading: Promise<unknown>): void {
  const { navTree, contentScroll, globalStatusReady } = els;
  const text = element("p", { class: "empty-state-body" }, t("statusbar.reading"));
  const hint = element("div", { class: "empty-state", role: "status" }, text);
  let isWaiting = true;
  const timer = setTimeout(async () => {
    const categories = await getCategories().catch(() => []);
    if (!isWaiting) return;
    setTree(categories);
    collapseInitialGroups();
    showPage();
    navTree.setAttribute("aria-busy", "true");
    features.navigation.renderNavTree();
    globalStatusReady.textContent = t("statusbar.reading");
    // The user may have gone to a page already.
    if (contentScroll.childElementCount === 0) contentScroll.append(hint);
  }, READING_HINT_DELAY);
  const end = () => {
    isWaiting = false;
    clearTimeout(timer);
    navTree.removeAttribute("aria-busy");
  };
  // The page that is drawn next takes the place of the hint.
  loading.then(end, () => {
    end();
    hint.remove();
    globalStatusReady.textContent = t("statusbar.ready");
  });
}

function collapseInitialGroups(): void {
  if (!isInitialLoad) return;
  isInitialLoad = false;
  setCollapsedGroups(
    initialCollapsedGroups(
      state.tree,
      wikiSetting("categoryStartupBehavior"),
      wikiSetting("savedCollapsedGroups"),
    ),
  );
}

/** Draws the current route again. What isn't saved stays as it is. */
export async function renderCurrentRouteAfterDataChange(): Promise<void> {
  const open = openNoteOnScreen();
  // It may be on its way to another place. The text of a note that is gone has only its editor.
  if (open !== null && !findNode(state.tree, open) && !(await saveUntilClean())) return;
  if (shownDraft()?.hasUnsavedChanges) return;
  await render();
}

/** After a note's text or front matter was saved: lists show its title, tags and date. */
export async function refreshAfterSave(): Promise<void> {
  scheduleSearchIndexRefresh();
  try {
    setTree(await getTree());
    features.navigation.renderNavTree({ skipIfUnchanged: true });
    // A view that was opened during the save shows the notes as they were before it.
    if (shownNoteRelPath() === null) await renderCurrentRouteAfterDataChange();
  } catch (error) {
    console.error("[Vrelka Wiki] Notizen konnten nicht neu geladen werden:", error);
  }
}

export function scheduleKnowledgeCareSidebarCount(): void {
  clearTimeout(knowledgeCareCountTimer);
  knowledgeCareCountTimer = setTimeout(async () => {
    // Both go through all texts.
    await searchIndexing;
    void features.navigation.updateKnowledgeCareSidebarCount();
  }, KNOWLEDGE_CARE_DELAY);
}

export async function updateTrashBadge(): Promise<void> {
  try {
    const { length } = await getTrash();
    updateFixedNavCount(els.btnTrash, els.trashCount, length, {
      title: t("topbar.trash"),
      singular: t("app.nav.entryOne"),
      plural: t("app.nav.entryMany"),
    });
  } catch (error) {
    console.error("[Vrelka Wiki] Papierkorb-Anzahl konnte nicht ermittelt werden:", error);
  }
}

export async function refreshIncomingSidebarCount(): Promise<void> {
  try {
    await features.navigation.loadIncomingWithSidebarCount();
  } catch (error) {
    console.error("[Vrelka Wiki] Eingang-Anzahl konnte nicht ermittelt werden:", error);
  }
}

/** These views load the list themselves and set the count in passing. */
export function currentRouteLoadsIncomingList(): boolean {
  const slug = currentSlug();
  return slug === "incoming" || (slug === "home" && activeUiDesign() === "design2");
}

/** Other programs may have changed the files while the window was in the background. */
export function refreshOnWindowFocus(): void {
  window.addEventListener("focus", async () => {
    const mustWait =
      !state.project.path || document.hidden || isDirty() || focusRefreshInFlight || isPageLocked();
    const now = performance.now();
    if (mustWait || now - lastFocusRefreshAt < FOCUS_REFRESH_INTERVAL) return;
    lastFocusRefreshAt = now;
    focusRefreshInFlight = true;
    try {
      await refreshAll();
    } catch (error) {
      console.warn("[Vrelka Wiki] Fokus-Aktualisierung fehlgeschlagen:", messageOf(error));
    } finally {
      focusRefreshInFlight = false;
    }
  });
}

/** Saves in quick succession cause one rebuild. */
function scheduleSearchIndexRefresh(): void {
  clearTimeout(searchIndexRefreshTimer);
  searchIndexRefreshTimer = setTimeout(() => {
    bumpTextsRevision();
    searchIndexing = refreshSearchIndex(
      "[Vrelka Wiki] Such-Index konnte nach dem Speichern nicht aktualisiert werden",
    );
  }, SEARCH_INDEX_DELAY);
}

async function refreshSearchIndex(failure: string): Promise<void> {
  try {
    const { applied } = await features.search.rebuildIndex();
    if (!applied) return;
  } catch (error) {
    console.error(failure, error);
  }
  features.search.refreshSearchDropdownForCurrentQuery();
}
