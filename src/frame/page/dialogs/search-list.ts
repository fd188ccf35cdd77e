// A list of more entries than one looks through: typing narrows it, and the keys move in it while the
// focus stays in the field.
import { t } from "../../../i18n/page/i18n";
import { markActiveOption } from "../active-option";
import { element } from "../element";
import { isComposing } from "../focus";
import type { PickerEntry } from "./prompt-dialog";

export const MOST_WITHOUT_SEARCH = 20;

/** Who doesn't see the entry among these types more of it. */
const MOST_SHOWN = 100;

export interface SearchList {
  input: HTMLInputElement;
  list: HTMLElement;
  /**
   * Undefined once a search has found nothing. It reads the current state at the time of the call,
   * so ask when the user confirms and not before.
   */
  chosen(): PickerEntry | undefined;
}

export function createSearchList(
  entries: readonly PickerEntry[],
  preselected: PickerEntry | undefined,
  titleId: string,
): SearchList {
  const list = element("div", {
    id: `${titleId}List`,
    class: "search-list",
    role: "listbox",
    "aria-labelledby": titleId,
  });
  const input = element("input", {
    type: "text",
    class: "prompt-input",
    autocomplete: "off",
    placeholder: t("dialog.searchList"),
    role: "combobox",
    "aria-autocomplete": "list",
    "aria-expanded": "true",
    "aria-controls": list.id,
    "aria-labelledby": titleId,
  });
  let shown: PickerEntry[] = [];
  let active = 0;
  // The index counts in `shown`, whose order the options in the list share, so one number serves
  // both.
  const activate = (index: number) => {
    active = index;
    markActiveOption(input, list.querySelectorAll<HTMLElement>("[role=option]"), active);
  };
  const show = () => {
    // Each word has to occur somewhere in the label, in whatever order: "29 notiz" finds "Notiz
    // 29" and also "Notiz 129". Doubled spaces give an empty word, which fits every label.
    const words = input.value.toLocaleLowerCase("de").split(" ");
    const isSought = ({ label }: PickerEntry) =>
      words.every((word) => label.toLocaleLowerCase("de").includes(word));
    const found = entries.filter(isSought);
    shown = found.slice(0, MOST_SHOWN);
    const options = shown.map(({ label }, index) =>
      element(
        "button",
        { type: "button", id: `${list.id}-${index}`, role: "option", tabindex: -1 },
        label,
      ),
    );
    // With 300 matches 100 become options and `more` is 200.
    const more = found.length - shown.length;
    const hint =
      found.length === 0 ? t("dialog.noneFound") : t("dialog.moreFound", { count: more });
    const hints = found.length === 0 || more > 0 ? [element("p", { role: "status" }, hint)] : [];
    // The hint goes after the options, because the mouse handler takes a child's position in the
    // list as its index in `shown`.
    list.replaceChildren(...options, ...hints);
    activate(0);
  };
  show();
  // Found by identity, so it has to be one of the `entries` objects. One beyond the first 100
  // gives -1, which becomes the first option.
  if (preselected) activate(Math.max(0, shown.indexOf(preselected)));

  input.addEventListener("input", show);
  input.addEventListener("keydown", (event) => {
    const next = { ArrowDown: active + 1, ArrowUp: active - 1 }[event.key];
    if (next === undefined || isComposing(event)) return;
    event.preventDefault();
    // There is no entry before the first or after the last, so the choice stops at both ends
    // instead of wrapping.
    if (shown[next]) activate(next);
  });
  // The field keeps the focus, so Enter confirms what was pressed.
  list.addEventListener("mousedown", (event) => {
    event.preventDefault();
    // A press on the hint or between the options finds none and leaves the choice as it is.
    const option = (event.target as Element).closest("[role=option]");
    if (option) activate([...list.children].indexOf(option));
  });
  return { input, list, chosen: () => shown[active] };
}
