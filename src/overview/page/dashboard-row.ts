// One note as a row of the classic lists: start page, archive and tags.
import { escapeHtml } from "../../editor/common/escape-html";
import { features } from "../../frame/page/features";
import { renderIconHtml } from "../../frame/page/icons";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import { dashboardNoteTitle } from "../common/dashboard-view-model";
import { noteTagLabel } from "./dashboard-texts";

/**
 * Builds one note as a row of markup and makes it open the note by click or keyboard. The
 * selection checkbox comes from the navigation feature, which is also asked whether selecting is
 * under way and whether this note is chosen. The row carries its path as data, by which excerpts
 * that arrive later are matched to it.
 */
const PAGE_EMOJI = "📄";

/** `fallbackIcon` is markup for notes without an icon of their own. */
export function buildDashboardRow(
  note: NoteNode,
  excerpt: string,
  dateLabel: string,
  isRecent: boolean,
  fallbackIcon = renderIconHtml(undefined, PAGE_EMOJI),
): HTMLElement {
  const { navigation } = features;
  const { relPath } = note;
  const title = dashboardNoteTitle(note);
  const row = document.createElement("div");
  row.className = isRecent ? "dashboard-row recent-row" : "dashboard-row";
  row.dataset.relpath = relPath;
  // The row is set as markup, so plain texts are escaped: a title "a<b" shows as written instead
  // of starting a tag.
  row.innerHTML = [
    navigation.buildSelectionCheckboxHtml(relPath, title),
    `<span class="dr-icon">${note.icon ? renderIconHtml(note.icon, PAGE_EMOJI) : fallbackIcon}</span>`,
    `<span class="dr-title">${escapeHtml(title)}</span>`,
    `<span class="dr-excerpt">${escapeHtml(excerpt)}</span>`,
    `<span class="dr-tag">${escapeHtml(noteTagLabel(note))}</span>`,
    `<span class="dr-date">${escapeHtml(dateLabel)}</span>`,
  ].join("");
  if (navigation.isSelectionMode()) {
    row.classList.add("selectable-row");
    // The mark is taken from the navigation state, so a row drawn again still shows that its note
    // is selected.
    row.classList.toggle("is-selected", navigation.isNoteSelected(relPath));
    // Looked up after innerHTML is set, because the checkbox does not exist as an element before.
    const checkbox = row.querySelector<HTMLInputElement>(".row-select-checkbox");
    if (checkbox) navigation.wireSelectionCheckbox(checkbox);
  }
  row.addEventListener("click", () => void navigateTo(noteRoute(relPath)));
  makeKeyboardActivatable(row, { label: t("app.openAria", { title }) });
  return row;
}
