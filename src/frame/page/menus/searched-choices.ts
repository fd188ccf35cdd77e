// The choices of a field that has more of them than one looks through: typing narrows them.
import { createSearchList } from "../dialogs/search-list";
import { element } from "../element";
import { isComposing, isTab } from "../focus";
import { chooseOption, nameOf, type OpenChoices, showList } from "./drop-down";

export const openSearchedChoices: OpenChoices = (field, options, onClosed) => {
  const usable = options.filter(({ disabled, hidden }) => !disabled && !hidden);
  const entries = usable.map((option) => ({ relPath: option.value, label: option.text, option }));
  const [chosen] = field.selectedOptions;
  const preselected = entries.find(({ option }) => option === chosen);
  const name = element("span", { id: "searchedChoices", hidden: true }, nameOf(field));
  const { input, list, chosen: active } = createSearchList(entries, preselected, name.id);
  const popup = element("div", { class: "context-menu drop-down" }, name, input, list);
  const close = showList(field, popup, onClosed);
  input.focus({ preventScroll: true });
  const choose = () => {
    const entry = entries.find((one) => one === active());
    if (!entry) return;
    close();
    chooseOption(field, entry.option);
  };
  // A press has marked the entry already.
  list.addEventListener("click", ({ target }) => {
    if ((target as Element).closest("[role=option]")) choose();
  });
  popup.addEventListener("keydown", (event) => {
    // The page has keys of its own, which are not meant here.
    event.stopPropagation();
    if (isComposing(event)) return;
    const isLeaving = event.key === "Escape" || isTab(event);
    if (!isLeaving && event.key !== "Enter") return;
    event.preventDefault();
    if (isLeaving) close();
    else choose();
  });
  return close;
};
