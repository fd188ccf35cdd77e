// The sentences and labels that the start pages of all designs share.

import { escapeHtml } from "../../basics/common/escape-html";
import { noteCategoryLabel } from "../../frame/page/categories";
import { countLabel, pluralWord, t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { noteTags } from "../common/dashboard-view-model";

const TAGS_IN_LABEL = 2;

/** Category and first tags, such as "Reisen · Bahn, Hotel". */
export function noteTagLabel(note: NoteNode): string {
  // Further tags are dropped without a sign: Bahn, Hotel and Budget give "Bahn, Hotel".
  const tags = noteTags(note).slice(0, TAGS_IN_LABEL).join(", ");
  // Empty parts go before the join, so a note with only a category or only tags gets no stray dot,
  // and one with neither gives an empty text.
  return [noteCategoryLabel(note), tags].filter(Boolean).join(" · ");
}

/** Markup. */
export function greetingFor(wikiName: string): string {
  // Escaping comes last and covers the whole sentence: at 5 o'clock " <Haus> " gives "Guten
  // Morgen, &lt;Haus&gt;".
  return escapeHtml(
    [salutation(new Date().getHours()), wikiName.trim()].filter(Boolean).join(", "),
  );
}

/**
 * Edits of this week take precedence over the total: 3 of 9 speaks of 3 pages, 0 of 9 of 9 notes.
 */
export function dashboardSubLineText(editedThisWeek: number, totalNotes: number): string {
  if (editedThisWeek > 0) {
    const pages = pluralWord(editedThisWeek, t("home.pageSingular"), t("home.pagePlural"));
    return t("home.editedSubline", { count: editedThisWeek, pages });
  }
  const notes = pluralWord(totalNotes, t("app.noteOne"), t("app.noteMany"));
  return t("home.totalSubline", { count: totalNotes, notes });
}

/** Markup of the line that leads back to the note; empty without one. */
export function dashboardContextLineText(lastEditedNote: NoteNode | undefined): string {
  if (!lastEditedNote) return "";
  const { prefix, title } = continueWorkingParts(lastEditedNote);
  return [
    '<span class="home-continue-icon" aria-hidden="true"><svg viewBox="0 0 24 24" fill="currentColor"><path d="M7 4.5v15l12-7.5z"/></svg></span>',
    `<span class="home-continue-prefix">${escapeHtml(prefix)}</span>`,
    `<strong class="home-continue-title">${escapeHtml(title)}</strong>`,
    '<span class="home-continue-arrow" aria-hidden="true">→</span>',
  ].join("");
}

/** The words beside the note's title, which some languages put first, and the title. */
export function continueWorkingParts(note: NoteNode): { prefix: string; title: string } {
  // Stands in for the title while the sentence is split, so a colon or a repeated word in the real
  // title can't disturb the result.
  const place = "\0";
  const words = t("home.continueWorking", { title: place }).split(place);
  // "{title} Verder met" splits into an empty part and " Verder met"; the first part that isn't
  // blank after trimming becomes the prefix. With words on both sides of the title, those before
  // it win.
  return { prefix: words.map((part) => part.trim()).find(Boolean) ?? "", title: noteTitle(note) };
}

function salutation(hour: number): string {
  // The evening runs across midnight, from 18 to 4, so both ends are taken first. What remains is
  // 5 to 10 for the morning and 11 to 17 for the afternoon.
  if (hour < 5 || hour >= 18) return t("home.evening");
  return hour < 11 ? t("home.morning") : t("home.afternoon");
}

export function tagChipName(name: string, count: number): string {
  const uses = countLabel(count, t("app.dash.useOne"), t("app.dash.useMany"));
  return t("app.dash.tagChipAria", { name, count: uses });
}
