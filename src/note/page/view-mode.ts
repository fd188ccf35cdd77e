// Shows editor, preview or both. Every page with an editor beside a preview has the same elements and
// shares one mode; a note's page also stores what is chosen there.
import { setProjectSetting } from "../../frame/page/filesystem";
import { focusCurrentWritingArea } from "../../frame/page/focus-mode";
import { setViewMode, state, VIEW_MODES } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { clampSplitEditorWidth, sharePanes } from "./split-resizer";

/** Brings the shown page in line with the mode; does nothing on a page without an editor. */
export function applyViewMode(): void {
  const split = document.getElementById("noteSplit");
  if (!split) return;
  const mode = state.viewMode;
  const look = `note-split mode-${mode}`;
  // The pane that has the focus may be the one that goes.
  const focusMoves = split.className !== look && split.contains(document.activeElement);
  split.className = look;
  sharePanes();
  clampSplitEditorWidth();

  for (const button of document.querySelectorAll<HTMLElement>("#viewToggle [data-mode]")) {
    const isActive = button.dataset.mode === mode;
    button.classList.toggle("active", isActive);
    button.setAttribute("aria-pressed", String(isActive));
  }
  const syncScroll = document.getElementById("btnSyncScroll");
  if (syncScroll) {
    setDisabled(syncScroll, mode !== "split");
    syncScroll.title = t(mode === "split" ? "app.ed.syncScroll" : "app.ed.syncScrollOnly");
  }
  const writing = "#formatToolbar button, #btnUndo, #btnRedo, #btnFindReplace";
  for (const button of document.querySelectorAll(writing)) {
    setDisabled(button, mode === "preview");
  }
  if (focusMoves) focusCurrentWritingArea();
}

export function wireViewToggle(toggle: HTMLElement): void {
  toggle.addEventListener("click", ({ target }) => {
    const chosen = (target as Element).closest<HTMLElement>("[data-mode]")?.dataset.mode;
    const mode = VIEW_MODES.find((known) => known === chosen);
    if (!mode) return;
    setViewMode(mode);
    applyViewMode();
    setProjectSetting("viewMode", mode).catch(() => {});
  });
}

function setDisabled(button: Element, disabled: boolean): void {
  button.toggleAttribute("disabled", disabled);
  button.setAttribute("aria-disabled", String(disabled));
}
