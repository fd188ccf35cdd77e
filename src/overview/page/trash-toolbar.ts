// The controls above the list of the trash.
import { messageHtml } from "./markup";

/** Classes and markup in which the designs differ. */
export interface ToolbarLook {
  bar: string;
  selectAll: string;
  count: string;
  button: string;
  /**
   * Goes into the button as markup, unescaped, so whoever fills it escapes the text first, as
   * `messageHtml` does.
   */
  buttonContent: string;
}

/** Markup. */
export function trashSelectionToolbarHtml(look: ToolbarLook = plainToolbar()): string {
  // The ids are the same in every look and only the classes change. The count starts empty and the
  // button disabled, since nothing is ticked in a fresh toolbar.
  return [
    `<div class="${look.bar}" id="trashSelectBar">`,
    `<label class="${look.selectAll}"><input type="checkbox" class="row-select-checkbox" id="trashSelectAll" aria-label="${messageHtml("app.trash.selectAllAria")}">${messageHtml("app.trash.selectAll")}</label>`,
    `<span class="${look.count}" id="trashSelectCount" aria-live="polite"></span>`,
    `<button type="button" class="${look.button}" id="btnDeleteSelected" disabled>${look.buttonContent}</button>`,
    "</div>",
  ].join("");
}

/**
 * A function, so the button text is looked up at each call and not once when the module loads.
 */
const plainToolbar = (): ToolbarLook => ({
  bar: "trash-select-bar",
  selectAll: "trash-selectall",
  count: "trash-select-count",
  button: "btn trash-delete-selected",
  buttonContent: messageHtml("app.ui.trashDeleteSelected"),
});
