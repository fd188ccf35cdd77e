// What the rows and cards that stand for a note have in common.
import { features } from "../../frame/page/features";
import { noteRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";

export const openNote = ({ relPath }: { relPath: string }): void =>
  void navigateTo(noteRoute(relPath));

/** Selection mode puts the note's checkbox at the beginning of the row; otherwise there is none. */
export function addSelectionCheckbox(
  row: HTMLElement,
  { relPath, title }: { relPath: string; title: string },
  selectableClass: string,
): HTMLInputElement | null {
  const { navigation } = features;
  row.insertAdjacentHTML("afterbegin", navigation.buildSelectionCheckboxHtml(relPath, title));
  const checkbox = row.querySelector<HTMLInputElement>(".row-select-checkbox");
  if (!checkbox) return null;
  row.classList.add(selectableClass);
  row.classList.toggle("is-selected", navigation.isNoteSelected(relPath));
  navigation.wireSelectionCheckbox(checkbox);
  return checkbox;
}
