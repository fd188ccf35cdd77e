// Offers the wiki's notes below the field in which the target of a link is typed.

import { vrelkaAPI } from "../../bridge/page/api";
import { markActiveOption } from "../../frame/page/active-option";
import { element } from "../../frame/page/element";
import { setProjectSetting, textsRevision } from "../../frame/page/filesystem";
import { isComposing } from "../../frame/page/focus";
import { wikiSetting } from "../../frame/page/live-config";
import { t } from "../../i18n/page/i18n";
import type { LinkableNote } from "../common/note-ranking";

const MIN_CHARS = 2;
/**
 * Counted from the last change of the field, so fast typing leads to one request instead of one
 * for each letter.
 */
const TYPING_PAUSE_MS = 120;
const MOST_RECENT = 20;

export interface NoteSuggestions {
  /** The list, and what it says to screen readers. */
  elements: HTMLElement[];
  isShown(): boolean;
  hide(): void;
}

/**
 * Turns the given field into a combobox. Typing starts a timer, the timer runs show, and a pick by
 * mouse or keyboard goes to onPick, which has to fill the field itself. The caller places the
 * returned elements near the field.
 */
export function suggestNotes(
  input: HTMLInputElement,
  onPick: (title: string) => void,
): NoteSuggestions {
  const list = element("div", {
    id: "wikiLinkSuggestions",
    class: "wikilink-suggestions",
    role: "listbox",
    "aria-label": t("app.wikilink.target"),
    hidden: true,
  });
  const status = element("div", {
    id: "wikiLinkStatus",
    class: "visually-hidden",
    role: "status",
    "aria-live": "polite",
  });
  for (const [name, value] of Object.entries({
    role: "combobox",
    "aria-autocomplete": "list",
    "aria-expanded": "false",
    "aria-controls": list.id,
  })) {
    input.setAttribute(name, value);
  }

  // Kept here as well as in the settings, so that the next request already ranks with what was
  // picked in this dialog.
  let recent = wikiSetting("recentWikilinkTargets");
  let shown: LinkableNote[] = [];
  // An index into shown; -1 means that no entry is marked.
  let active = -1;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const setActive = (index: number) => {
    active = index;
    markActiveOption(input, list.querySelectorAll<HTMLElement>(".wikilink-suggestion"), active);
  };
  // The timer is cleared too, or a search still waiting would open the list again.
  const hide = () => {
    clearTimeout(timer);
    list.hidden = true;
    shown = [];
    setActive(-1);
    input.setAttribute("aria-expanded", "false");
  };
  const pick = (note: LinkableNote) => {
    hide();
    onPick(note.title);
    const { relPath } = note;
    // The picked note moves to the front without appearing twice: with a, b, c remembered, picking
    // c gives c, a, b. Beyond 20 the oldest drops out.
    recent = [relPath, ...recent.filter((other) => other !== relPath)].slice(0, MOST_RECENT);
    // A forgotten target only changes the order of the suggestions.
    setProjectSetting("recentWikilinkTargets", recent).catch(() => {});
  };
  const show = async () => {
    const query = input.value.trim();
    if (query.length < MIN_CHARS) return hide();
    // Without the notes a target can still be typed.
    const { notes, count } = await vrelkaAPI.texts
      .suggestNotes(textsRevision(), query, recent)
      .catch(() => ({ notes: [], count: 0 }));
    // The answer may come late. It is dropped when the text has changed since the question or the
    // user has left the field.
    if (input.value.trim() !== query || document.activeElement !== input) return;
    // Has to be set before entries runs, which reads it.
    shown = notes;
    list.replaceChildren(...(shown.length > 0 ? entries(count) : [noMatches(query)]));
    list.hidden = false;
    setActive(-1);
    input.setAttribute("aria-expanded", "true");
    status.textContent = shown.length > 0 ? t("app.wikilink.countAria", { count }) : "";
  };
  const entries = (count: number) => {
    const titles = shown.map(({ title }) => title);
    const options = shown.map((note, index) => {
      // Two notes may share a title; only then does the entry need its category to tell them
      // apart.
      const isDouble = titles.indexOf(note.title) !== titles.lastIndexOf(note.title);
      const option = suggestion(note, index, isDouble);
      // The field keeps the focus.
      option.addEventListener("mousedown", (event) => {
        event.preventDefault();
        pick(note);
      });
      return option;
    });
    // The count covers all matches, the list only those sent: 25 matches with 20 shown leave a
    // hint about 5 more.
    const more = count - shown.length;
    return more > 0
      ? [...options, hint("more", t("app.wikilink.moreHint", { count: more }))]
      : options;
  };

  input.addEventListener("input", () => {
    clearTimeout(timer);
    timer = setTimeout(show, TYPING_PAUSE_MS);
  });
  input.addEventListener("keydown", (event) => {
    // With the list closed, keys keep their usual meaning, and Enter reaches the dialog.
    if (list.hidden || isComposing(event)) return;
    // With nothing marked, this is the first entry, so Enter picks it at once. Without matches it
    // is undefined, and only Escape is handled. The arrows stop at both ends of the list.
    const chosen = shown[Math.max(active, 0)];
    if (event.key === "Escape") hide();
    else if (!chosen) return;
    else if (event.key === "ArrowDown") setActive(Math.min(active + 1, shown.length - 1));
    else if (event.key === "ArrowUp") setActive(Math.max(active - 1, 0));
    else if (event.key === "Enter") pick(chosen);
    else return;
    event.preventDefault();
    // Otherwise the Enter that picks a note would also submit the dialog.
    event.stopPropagation();
  });
  return { elements: [list, status], isShown: () => !list.hidden, hide };
}

/**
 * The id gives each option a name that the field can refer to while it keeps the focus; for the
 * same reason the button is left out of the tab order.
 */
function suggestion({ title, category }: LinkableNote, index: number, isDouble: boolean) {
  const place = element("span", { class: "wikilink-suggestion-category" }, category);
  return element(
    "button",
    {
      type: "button",
      id: `wikiLinkOption-${index}`,
      class: "wikilink-suggestion",
      role: "option",
      "aria-selected": "false",
      tabindex: -1,
      "data-index": index,
    },
    element("span", { class: "wikilink-suggestion-title" }, title),
    ...(isDouble && category ? [place] : []),
  );
}

const noMatches = (query: string) => hint("empty", t("app.wikilink.noMatches", { query }));

/**
 * The class differs from that of the options, so setActive, which looks for
 * `.wikilink-suggestion`, passes over these lines.
 */
const hint = (kind: string, text: string) =>
  element("div", { class: `wikilink-suggestion-${kind}` }, text);
