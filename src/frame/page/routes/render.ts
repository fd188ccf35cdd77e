// Draws the current route into the main window: prepares the frame, then calls the view that the
// active design has for the route.
import { getOpenRelPath } from "../../../editor/page/open-text";
import { resolveUiDesign, type UiDesign } from "../../../looks/common/ui-design";
import { setFocusMode } from "../../../looks/page/theme";
import {
  features,
  type LoadRouteViews,
  type PreparedView,
  ROUTE_NAMES,
  type RouteName,
  type RouteViews,
  type View,
} from "../features";
import { setProjectSetting, textsRevision } from "../filesystem";
import { wikiSetting } from "../live-config";
import { applyNoteDatesPlacement } from "../placements";
import { closeSidebar, d4ActiveFolderRelPath } from "../sidebar";
import { els, state } from "../state";
import { setGlobalStatusRoute } from "../status-bar";
import { rememberPlace } from "./left-places";
import { currentSlug, renderedHash, slugFromHash } from "./route";

const LONGEST_PREPARATION_MS = 300;

/** Counts the drawings. */
export let renderSequence = 0;

/** A view that was made ready, for the route and the state of the notes that it was made for. */
export interface PreparedRoute {
  readonly hash: string;
  readonly revision: number;
  readonly view: PreparedView;
}

let drawnHash: string | null = null;
let latestDrawing: Promise<void> | null = null;

export const activeUiDesign = (): UiDesign => resolveUiDesign(state.project.config?.uiDesign);

/**
 * A view takes this when it starts and calls it after every wait: once it answers false, a newer
 * drawing has begun and the view must not touch the page any more.
 */
export function currentRender(): () => boolean {
  const sequence = renderSequence;
  return () => sequence === renderSequence;
}

/**
 * Completes when the view is drawn, by this or a newer drawing, and only then can the user go on: a view
 * adds what takes longer without being waited for.
 */
export async function render(prepared: PreparedRoute | null = null): Promise<void> {
  const sequence = renderSequence + 1;
  let awaited: typeof latestDrawing = drawRoute(prepared);
  // A view may have led on to another one already, and waits for that.
  if (renderSequence === sequence) latestDrawing = awaited;
  await awaited;
  while (awaited !== latestDrawing) {
    awaited = latestDrawing;
    await awaited;
  }
}

async function drawRoute(prepared: PreparedRoute | null): Promise<void> {
  renderSequence += 1;
  const isCurrent = currentRender();
  const slug = currentSlug();
  const design = activeUiDesign();
  const route = findRoute(slug);
  const showsNote = route?.name === "note/";
  const isSystemView = route !== null && !showsNote;

  prepareClassicViewTransition(slug);
  const isSameRoute = drawnHash === renderedHash;
  if (drawnHash && !isSameRoute) rememberPlace(drawnHash);
  const offset = isSameRoute ? els.contentScroll.scrollTop : 0;
  els.contentScroll.scrollTop = offset;
  drawnHash = renderedHash;
  setGlobalStatusRoute(slug);
  // What was opened beside the view, a notes column or the sidebar, stays until the user goes elsewhere.
  if (!isSameRoute) {
    closeSidebar();
    document.body.classList.toggle("d4-system-view", isSystemView);
  }
  const showsColumn = !document.body.classList.contains("d4-system-view");
  if (design === "design4" && showsColumn && !showsNote) {
    features.navigation.renderD4NotesColumn(d4ActiveFolderRelPath);
  }

  await (takePrepared(prepared) ?? draw(route?.name ?? "home", route?.rest ?? ""));
  // A view that waits for its data is short for a moment, which moves a scrolled page to the top.
  if (offset > 0 && isCurrent() && els.contentScroll.scrollTop < offset) {
    els.contentScroll.scrollTop = offset;
  }
  features.plugins.relabelPanel();
}

/** For the view that comes next. It must not keep the user waiting where it takes longer. */
export async function prepareRoute(hash: string): Promise<PreparedRoute | null> {
  const route = findRoute(slugFromHash(hash));
  if (!route) return null;
  const views = features.views[route.name];
  const { prepare } = typeof views === "function" ? await views() : views;
  const view = prepare?.(route.rest);
  if (!view) return null;
  const prepared = { hash, revision: textsRevision(), view };
  const patience = new Promise((resolve) => setTimeout(resolve, LONGEST_PREPARATION_MS));
  await Promise.race([view.ready.catch(() => {}), patience]);
  return prepared;
}

/** Another route may be wanted by now, and a sync or another program may have changed the notes. */
function takePrepared(prepared: PreparedRoute | null): Promise<void> | undefined {
  if (!prepared) return undefined;
  const { hash, revision, view } = prepared;
  if (hash === renderedHash && revision === textsRevision() && view.draw) return view.draw();
  view.drop?.();
  return undefined;
}

export function renderActiveIncoming(): Promise<void> {
  return draw("incoming", "");
}

function findRoute(slug: string): { name: RouteName; rest: string } | null {
  const end = slug.indexOf("/") + 1;
  const prefix = end > 0 ? slug.slice(0, end) : slug;
  const name = ROUTE_NAMES.find((one) => one === prefix);
  return name ? { name, rest: slug.slice(name.length) } : null;
}

function draw(name: RouteName, rest: string): Promise<void> {
  const views = features.views[name];
  return typeof views === "function" ? drawOnceLoaded(views, rest) : viewOf(views)(rest);
}

async function drawOnceLoaded(load: LoadRouteViews, rest: string): Promise<void> {
  const isCurrent = currentRender();
  const views = await load();
  if (isCurrent()) await viewOf(views)(rest);
}

const viewOf = (views: RouteViews): View => views[activeUiDesign()] ?? views.classic;

/** Runs before any new content is built, while the elements of the outgoing view are still there. */
function prepareClassicViewTransition(slug: string): void {
  rememberScrollPositions();
  applyNoteDatesPlacement({ forceFallback: true });
  els.topbarNoteDates.textContent = "";
  if (!slug.startsWith("note/")) {
    setFocusMode(false, {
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
  const positions = wikiSetting("noteScrollPositions");
  const known = positions[relPath];
  if (known?.editor === position.editor && known.preview === position.preview) return;
  // Losing the place in a note is no reason to disturb anyone.
  setProjectSetting("noteScrollPositions", { ...positions, [relPath]: position }).catch(() => {});
}
