// The pinned notes on the classic start page.
import { escapeHtml } from "../../editor/common/escape-html";
import { element } from "../../frame/page/element";
import { renderIconHtml } from "../../frame/page/icons";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import { renderDashboardIcon } from "../common/dashboard-icons";
import { type DashboardViewModel, dashboardNoteTitle } from "../common/dashboard-view-model";
import { messageHtml } from "./markup";
import { bindShowMore, showMoreButton } from "./show-more";

/**
 * Shows the first pinned notes as a strip of chips, or a hint on how to pin where there are none.
 * The test uses `pinnedAll`, the full list, and not the shortened `pinned`.
 */
export function pinnedArea({ pinned, pinnedAll }: DashboardViewModel): HTMLElement {
  if (pinnedAll.length === 0) return noPinnedNotes();
  const strip = element(
    "div",
    { class: "pinned-strip", id: "pinnedStrip" },
    element("h2", { class: "pinned-strip-title" }, t("home.pinnedTitle")),
    ...pinned.map(pinnedChip),
  );
  // With 5 chips for 11 pinned notes a button is added; with 5 for 5 there is nothing more to
  // show.
  if (pinnedAll.length > pinned.length) {
    const total = pinnedAll.length;
    const button = showMoreButton({ class: "pinned-show-more" }, total);
    // Relies on `pinned` being the beginning of `pinnedAll`; otherwise notes would be missing or
    // appear twice.
    const rest = () => pinnedAll.slice(pinned.length);
    strip.append(button);
    // The strip itself is the list, so heading, chips and button are siblings in it.
    bindShowMore(button, { list: strip, rest, total, build: pinnedChip });
  }
  return strip;
}

/**
 * Each chip has its own listener, so chips added later by the button for more work like the first
 * ones.
 */
function pinnedChip(note: NoteNode): HTMLElement {
  const chip = element("button", {
    type: "button",
    class: "pinned-chip",
    "data-relpath": note.relPath,
  });
  // A note's own icon goes before the common pin.
  const icon = note.icon ? renderIconHtml(note.icon) : renderDashboardIcon("pinned");
  // Escaped because the title becomes part of the markup below.
  const title = escapeHtml(dashboardNoteTitle(note));
  chip.innerHTML = `<span class="pinned-chip-icon" aria-hidden="true">${icon}</span><span class="pinned-chip-title">${title}</span>`;
  chip.addEventListener("click", () => void navigateTo(noteRoute(note.relPath)));
  return chip;
}

function noPinnedNotes(): HTMLElement {
  const area = element("section", { class: "dashboard-section pinned-empty-section" });
  area.innerHTML = [
    `<h2 class="dashboard-section-title">${renderDashboardIcon("pinned")}${messageHtml("home.pinnedTitle")}</h2>`,
    `<p class="dashboard-empty-compact"><strong>${messageHtml("home.noFavoritesTitle")}</strong> <span>${messageHtml("home.noFavoritesBody")}</span></p>`,
  ].join("");
  return area;
}
