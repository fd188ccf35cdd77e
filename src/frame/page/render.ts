// Draws the current route into the main window: prepares the frame, then calls the view that the
// active design has for the route.

import { getOpenRelPath } from "../../editor/page/editor";
import { currentSlug, renderedHash } from "./current-route";
import { features } from "./features";
import { setProjectSetting } from "./filesystem";
import { applyNoteDatesPlacement } from "./placements";
import { closeSidebar, d4ActiveFolderRelPath } from "./sidebar";
import { els, state } from "./state";
import { setGlobalStatusRoute } from "./status-bar";
import { resolveUiDesign, type UiDesign } from "./ui-design";

/** `rest` is what follows the route's prefix, decoded: a tag, an id or a note's path. */
type Draw = (rest: string) => Promise<void>;

/** A design without a view of its own shows the classic one. */
type RouteViews = { classic: Draw } & { [Design in UiDesign]?: Draw };

const { overview, inbox, note } = features;

const HOME: RouteViews = {
  classic: () => overview.renderHome(),
  design2: () => overview.renderHomeDesign2(),
  design4: () => overview.renderHomeDesign4(),
};

const INCOMING: RouteViews = {
  classic: () => inbox.renderIncoming(),
  design2: () => inbox.renderIncomingDesign2(),
  design4: () => inbox.renderIncomingDesign4(),
};

/** A route that ends with a slash stands for all that begin with it. */
const ROUTES = new Map<string, RouteViews>([
  ["home", HOME],
  ["incoming", INCOMING],
  ["incoming-draft/", { classic: (id) => inbox.renderIncomingNoteDraft(id) }],
  ["incoming/", { classic: (id) => inbox.renderIncomingEntry(id) }],
  [
    "knowledge-care",
    {
      classic: () => overview.renderKnowledgeCare(),
      design2: () => overview.renderKnowledgeCareDesign2(),
      design4: () => overview.renderKnowledgeCareDesign4(),
    },
  ],
  [
    "archive",
    {
      classic: () => overview.renderArchive(),
      design2: () => overview.renderArchiveDesign2(),
      design4: () => overview.renderArchiveDesign4(),
    },
  ],
  [
    "trash",
    {
      classic: () => overview.renderTrash(),
      design2: () => overview.renderTrashDesign2(),
      design4: () => overview.renderTrashDesign4(),
    },
  ],
  [
    "tags",
    {
      classic: () => overview.renderTagsOverview(),
      design2: () => overview.renderTagsOverviewDesign2(),
    },
  ],
  [
    "tags/",
    {
      classic: (tag) => overview.renderTagsOverview(tag),
      design2: (tag) => overview.renderTagsOverviewDesign2(tag),
    },
  ],
  [
    "stats",
    {
      classic: () => overview.renderStatsPage(),
      design2: () => overview.renderStatsPageDesign2(),
    },
  ],
  ["note/", { classic: (relPath) => note.renderNote(relPath) }],
]);

/** Counts the drawings. */
export let renderSequence = 0;
let drawnHash: string | null = null;

export const activeUiDesign = (): UiDesign => resolveUiDesign(state.project.config?.uiDesign);

/**
 * A view takes this when it starts and calls it after every wait: once it answers false, a newer
 * drawing has begun and the view must not touch the page any more.
 */
export function currentRender(): () => boolean {
  const sequence = renderSequence;
  return () => sequence === renderSequence;
}

export async function render(): Promise<void> {
  renderSequence += 1;
  const isCurrent = currentRender();
  const slug = currentSlug();
  const design = activeUiDesign();
  const route = findRoute(slug);
  const showsNote = route?.prefix === "note/";
  const isSystemView = route !== null && !showsNote;

  prepareClassicViewTransition(slug);
  const isSameRoute = drawnHash === renderedHash;
  const offset = isSameRoute ? els.contentScroll.scrollTop : 0;
  els.contentScroll.scrollTop = offset;
  drawnHash = renderedHash;
  setGlobalStatusRoute(slug);
  // A notes column that was opened beside the view stays until the user goes elsewhere.
  if (!isSameRoute) document.body.classList.toggle("d4-system-view", isSystemView);
  const showsColumn = !document.body.classList.contains("d4-system-view");
  features.navigation.updateSelectionBarPlacement();
  if (design === "design4" && showsColumn && !showsNote) {
    features.navigation.renderD4NotesColumn(d4ActiveFolderRelPath);
  }

  const { views, rest } = route ?? { views: HOME, rest: "" };
  await (views[design] ?? views.classic)(rest);
  // A view that waits for its data is short for a moment, which moves a scrolled page to the top.
  if (isCurrent() && els.contentScroll.scrollTop < offset) els.contentScroll.scrollTop = offset;
}

export function renderActiveIncoming(): Promise<void> {
  return (INCOMING[activeUiDesign()] ?? INCOMING.classic)("");
}

function findRoute(slug: string): { prefix: string; views: RouteViews; rest: string } | null {
  const end = slug.indexOf("/") + 1;
  const prefix = end > 0 ? slug.slice(0, end) : slug;
  const views = ROUTES.get(prefix);
  return views ? { prefix, views, rest: slug.slice(prefix.length) } : null;
}

/** Runs before any new content is built, while the elements of the outgoing view are still there. */
function prepareClassicViewTransition(slug: string): void {
  rememberScrollPositions();
  closeSidebar();
  applyNoteDatesPlacement({ forceFallback: true });
  els.topbarNoteDates.textContent = "";
  if (!slug.startsWith("note/")) {
    features.looks.setFocusMode(false, {
      editorEl: document.getElementById("editorContainer"),
      focusButton: document.getElementById("btnFocusMode"),
    });
  }
}

function rememberScrollPositions(): void {
  const relPath = getOpenRelPath();
  const editor = document.querySelector("#editorContainer .cm-scroller");
  const preview = document.getElementById("previewContainer");
  if (relPath === null || !(editor || preview)) return;

  const position = {
    editor: Math.round(editor?.scrollTop ?? 0),
    preview: Math.round(preview?.scrollTop ?? 0),
  };
  const positions = (state.project.config?.noteScrollPositions ?? {}) as Record<
    string,
    typeof position | undefined
  >;
  const known = positions[relPath];
  if (known?.editor === position.editor && known.preview === position.preview) return;
  // Losing the place in a note is no reason to disturb anyone.
  setProjectSetting("noteScrollPositions", { ...positions, [relPath]: position }).catch(() => {});
}
