// The cards of the notes column: what they say of a note, and how they are built.

import { element, makeKeyboardActivatable } from "../../frame/page/element";
import { formatted } from "../../frame/page/format";
import { getLanguage } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { wireSelectionCheckbox } from "./selection-checkbox";
import { buildSelectionCheckboxHtml, isNoteSelected, isSelectionMode } from "./selection-state";

/**
 * A note without an excerpt, a date or a category has an empty string there; `createCard` then
 * leaves out the snippet or the badge.
 */
export interface CardTexts {
  title: string;
  excerpt: string;
  date: string;
  category: string;
}

/** The filter reads those of all notes on every key, and saying a date takes long. */
const known = new WeakMap<NoteNode, { language: string; texts: CardTexts }>();

/**
 * The texts are kept per node object, together with the language they were made in. Another
 * language or a new node object makes them be read again; a change to the frontmatter of the same
 * object would go unnoticed. Being weak, the map doesn't keep nodes of a replaced tree alive.
 */
export function cardTexts(note: NoteNode): CardTexts {
  const language = getLanguage();
  const before = known.get(note);
  if (before?.language === language) return before.texts;
  const texts = readTexts(note);
  known.set(note, { language, texts });
  return texts;
}

function readTexts(note: NoteNode): CardTexts {
  // The first field of each pair wins, and an empty one falls through to the second: a note with
  // an empty `description` shows its `summary`.
  const { description, summary, modified, date, category } = note.frontmatter;
  return {
    title: noteTitle(note, { bare: true }),
    excerpt: String(description || summary || ""),
    date: dayAndMonth(modified || date),
    category: String(category || ""),
  };
}

export function createCard(note: NoteNode): HTMLElement {
  const { title, excerpt, date, category } = cardTexts(note);
  const meta = element("div", { class: "d4-nc-meta" }, element("span", {}, date));
  if (category) meta.append(element("span", { class: "d4-nc-badge" }, category));
  const body = element(
    "div",
    { class: "d4-nc-body" },
    element("div", { class: "d4-nc-title" }, title),
  );
  if (excerpt) body.append(element("div", { class: "d4-nc-snippet" }, excerpt));
  body.append(meta);

  const card = element("a", { class: "d4-note-card", "data-relpath": note.relPath }, body);
  makeKeyboardActivatable(card, { role: "link", label: title });
  // The mode is looked up only while the card is built, so switching it takes new cards.
  if (isSelectionMode()) {
    card.classList.add("selectable-card");
    card.classList.toggle("is-selected", isNoteSelected(note.relPath));
    card.insertAdjacentHTML("afterbegin", buildSelectionCheckboxHtml(note.relPath, title));
    const checkbox = card.querySelector<HTMLInputElement>(".row-select-checkbox");
    // The checkbox comes in as markup and has no listeners until it is wired here.
    if (checkbox) wireSelectionCheckbox(checkbox);
  }
  return card;
}

/**
 * A missing or unreadable value gives an invalid date, whose time is NaN, and ends up as an empty
 * string. A readable one becomes a two-digit day and a short month name, without the year.
 */
function dayAndMonth(value: unknown): string {
  const date = new Date(String(value ?? ""));
  return Number.isNaN(date.getTime()) ? "" : formatted(date, { day: "2-digit", month: "short" });
}
