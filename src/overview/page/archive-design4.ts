// The archive in the fourth design.
import { noteCategoryLabel } from "../../frame/page/categories";
import { element } from "../../frame/page/element";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { t } from "../../i18n/page/i18n";
import type { ArchiveEntry } from "../common/archive-data";
import { drawArchive, restoreNoteButton } from "./archive-page";
import { areTextsLoaded } from "./dashboard-data";
import { design4EmptyPanel, design4Hero, withDesign4Icon } from "./hero-design4";
import { addSelectionCheckbox, openNote } from "./note-entry";

/**
 * Draws the archive as cards under a hero, with the same hero above an empty panel when nothing is
 * archived. drawArchive decides between the two, supplies the worded count and the date labels,
 * and later writes arriving excerpts into the cards. The placeholder for notes without text is
 * therefore given twice: here for late answers, and in the card builder for the first drawing.
 */
export const renderArchiveDesign4 = (): Promise<void> =>
  drawArchive({
    page: "d4-dashboard-view d4-archive-view",
    buildEmpty: () => [
      hero(t("archiveView.metaSub")),
      design4EmptyPanel("archive", "archiveView.emptyTitle", "archiveView.emptyBody"),
    ],
    buildFrame: (count, list) => [hero(count), list],
    list: { class: "d4-archive-list", id: "d4ArchiveList" },
    buildRow: buildCard,
    excerpt: ".d4-archive-excerpt",
    noExcerpt: t("app.dash.noExcerpt"),
  });

const hero = (meta: string): HTMLElement =>
  design4Hero({ title: t("archiveView.title"), badge: t("archiveView.badge"), meta });

function buildCard(entry: ArchiveEntry, dateLabel: string): HTMLElement {
  const { note, relPath, title } = entry;
  // While texts are still loading the place stays blank, so the placeholder does not claim that a
  // note is empty before that is known.
  const excerpt = entry.excerpt || (areTextsLoaded() ? t("app.dash.noExcerpt") : "");
  const category = noteCategoryLabel(note) || t("app.ui.archiveFallbackCategory");
  // Without a date label the separating dot goes too, so nothing dangles after the excerpt.
  const date = dateLabel ? ` · ${t("app.ui.archivedOn", { date: dateLabel })}` : "";
  const label = t("archiveView.restoreBtn");
  const restore = withDesign4Icon(
    restoreNoteButton(entry, "d4-archive-restore-btn", label),
    "restore",
  );
  restore.title = label;

  const card = element("div", { class: "d4-archive-card", "data-relpath": relPath });
  const checkbox = addSelectionCheckbox(card, entry, "selectable-card");
  // The date stands beside the inner excerpt span, not in it, because a late excerpt replaces the
  // whole text content of that span.
  card.append(
    element("div", { class: "d4-archive-card-title" }, title),
    element(
      "div",
      { class: "d4-archive-card-sub" },
      element("span", { class: "d4-dash-cat-pill" }, category),
      element("span", {}, element("span", { class: "d4-archive-excerpt" }, excerpt), date),
    ),
    element("div", { class: "d4-archive-card-actions" }, restore),
  );
  card.addEventListener("click", () => (checkbox ? checkbox.click() : openNote(entry)));
  makeKeyboardActivatable(card, { label: t("app.openAria", { title }) });
  return card;
}
