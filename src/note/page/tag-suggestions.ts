// Offers the wiki's tags below a field while one is typed, so that none is written in two ways.

import { markActiveOption } from "../../frame/page/active-option";
import { announceStatus } from "../../frame/page/announce";
import { element } from "../../frame/page/element";
import { flattenNotes } from "../../frame/page/filesystem";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { completeTag, countTags, suggestTags } from "../common/tags";

/**
 * Shows matching tags in a list below the field, each with its count, and puts the chosen one into
 * the text. Every input event counts the wiki's tags anew and draws the list again with no option
 * active. The list takes no focus of its own, so the field's owner has to pass key events to
 * handleKey and act itself on those answered with false.
 */
const MOST_SUGGESTIONS = 8;
const LIST_ID = "tagSuggestList";

export interface TagSuggestions {
  /** Answers true when the key belonged to the open list. */
  handleKey(event: KeyboardEvent): boolean;
}

/** Those of a page that goes. */
export function closeTagSuggestions(): void {
  // Finds the list by its id, so it works without the object that attachTagSuggestions returned.
  document.getElementById(LIST_ID)?.remove();
}

export function attachTagSuggestions(input: HTMLInputElement): TagSuggestions {
  const list = element("div", {
    id: LIST_ID,
    class: "tag-suggest",
    role: "listbox",
    "aria-label": t("editor.tagSuggestAria"),
    hidden: true,
  });
  input.setAttribute("role", "combobox");
  input.setAttribute("aria-autocomplete", "list");
  input.setAttribute("aria-expanded", "false");
  input.setAttribute("aria-controls", list.id);

  let options: HTMLElement[] = [];
  // The index in options, or -1 while none is chosen.
  let active = -1;

  const setActive = (index: number) => {
    active = index;
    markActiveOption(input, options, active);
  };
  const hide = () => {
    list.hidden = true;
    options = [];
    setActive(-1);
    input.setAttribute("aria-expanded", "false");
  };
  const pick = (name: string) => {
    // Setting the value from code fires no input event, so the list doesn't open again.
    input.value = completeTag(input.value, name);
    hide();
    input.focus();
  };
  const show = () => {
    const known = countTags(flattenNotes(state.tree));
    const suggested = suggestTags(input.value, known, MOST_SUGGESTIONS);
    // An open list is closed as well when the text no longer matches a tag.
    if (suggested.length === 0) return hide();
    options = suggested.map(({ name, count }, index) => {
      const option = element(
        "div",
        {
          id: `tagSuggestOption-${index}`,
          class: "tag-suggest-item",
          role: "option",
          "data-tag": name,
        },
        `${name} (${count})`,
      );
      // The field keeps the focus: leaving it would store the half-typed tag.
      option.addEventListener("mousedown", (event) => {
        event.preventDefault();
        pick(name);
      });
      return option;
    });
    list.setAttribute("aria-label", t("editor.tagSuggestAria"));
    list.replaceChildren(...options);
    // The list joins the page only when first needed. One left from another field has the same id
    // and has to go first.
    if (!list.isConnected) {
      closeTagSuggestions();
      document.body.append(list);
    }
    // The list hangs on the body, not on the field, so its place is measured each time it is
    // shown.
    const { left, bottom, width } = input.getBoundingClientRect();
    list.style.left = `${Math.round(left)}px`;
    list.style.top = `${Math.round(bottom + 2)}px`;
    list.style.minWidth = `${Math.round(width)}px`;
    list.hidden = false;
    input.setAttribute("aria-expanded", "true");
    setActive(-1);
    announceStatus(t("editor.tagSuggestCount", { count: options.length }));
  };
  input.addEventListener("input", show);
  input.addEventListener("blur", hide);

  return {
    handleKey(event) {
      // With a closed list all keys stay with the caller.
      if (list.hidden) return false;
      const chosen = options[active]?.dataset.tag;
      // Both arrows go round. With three options, down leads from 2 to 0. Up leads from -1 to 2,
      // and from 0 back to -1, where nothing is chosen. Enter and Tab then stay with the caller,
      // so a new tag can be entered as typed.
      if (event.key === "ArrowDown") setActive((active + 1) % options.length);
      else if (event.key === "ArrowUp") setActive((active < 0 ? options.length : active) - 1);
      else if ((event.key === "Enter" || event.key === "Tab") && chosen !== undefined) pick(chosen);
      else if (event.key === "Escape") {
        // Escape closes only the list and doesn't reach handlers further out.
        event.stopPropagation();
        hide();
      } else return false;
      event.preventDefault();
      return true;
    },
  };
}
