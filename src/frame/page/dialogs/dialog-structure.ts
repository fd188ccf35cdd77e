// Marks the parts of a dialog, on which the sheets of every design build, and brings its buttons
// into their common order: other actions, the cancelling one, the primary one.

const ACTION_BAR_SELECTOR =
  ".dialog-actions, .prompt-actions, .table-editor-actions, [data-dialog-actions]";
/**
 * Only direct children count here. A matching element deeper in the dialog is not found, and
 * findOrWrapBody then builds a wrapper.
 */
const BODY_SELECTOR =
  ":scope > .dialog-body, :scope > .settings-modal-body, :scope > .table-editor-grid-wrap";
/**
 * The order within this list gives no precedence: querySelector returns the first match in
 * document order, so an h3 standing before a [data-dialog-title] element wins.
 */
const TITLE_SELECTOR =
  "[data-dialog-title], .prompt-title, .settings-modal-header > span, h1, h2, h3";
const DESCRIPTION_SELECTOR = "[data-dialog-description], .sync-modal-note, .settings-hint, p";

const PRIMARY_ACTIONS = ["ok", "apply", "open-github", "open-codeberg", "syncall"];
const SECONDARY_ACTIONS = ["cancel", "close", "close-x"];

export interface DialogStructure {
  title: HTMLElement | null;
  description: HTMLElement | null;
  body: HTMLElement | null;
  actionBars: HTMLElement[];
}

/**
 * Steps depend on each other: header and action bars must be marked before findOrWrapBody runs,
 * since it keeps them out of the body by those attributes. A second run finds the wrapper by its
 * dialog-body class and adds no other.
 */
export function normalizeDialogStructure(
  dialog: HTMLElement,
  titleElement?: HTMLElement | null,
  descriptionElement?: HTMLElement | null,
): DialogStructure {
  mark(dialog, "dialog-surface");
  const title = titleElement ?? dialog.querySelector<HTMLElement>(TITLE_SELECTOR);
  if (title) {
    mark(title, "dialog-title");
    mark(title.closest<HTMLElement>(".settings-modal-header") ?? title, "dialog-header");
  }
  const description = descriptionElement ?? dialog.querySelector<HTMLElement>(DESCRIPTION_SELECTOR);
  if (description) mark(description, "dialog-description");

  const actionBars = [...dialog.querySelectorAll<HTMLElement>(ACTION_BAR_SELECTOR)];
  for (const bar of actionBars) {
    mark(bar, "dialog-actions");
    orderActions(bar);
  }
  const body = findOrWrapBody(dialog);
  for (const button of dialog.querySelectorAll("button")) {
    const role = actionRole(button);
    // A button without a role keeps whatever attribute it had.
    if (role) button.dataset.dialogAction = role;
  }
  return { title, description, body, actionBars };
}

/** Sets the class and the attribute of the same name, "data-" ahead. */
function mark(element: HTMLElement, name: string): void {
  element.classList.add(name);
  element.setAttribute(`data-${name}`, "");
}

function actionRole(button: HTMLButtonElement): "primary" | "secondary" | null {
  const action = button.dataset.action ?? "";
  // Looks are tested before the action name, so a button with data-action "cancel" and the class
  // "danger" counts as primary.
  if (button.matches(".primary, .danger") || PRIMARY_ACTIONS.includes(action)) return "primary";
  return SECONDARY_ACTIONS.includes(action) ? "secondary" : null;
}

function orderActions(bar: HTMLElement): void {
  const buttons = [...bar.querySelectorAll<HTMLButtonElement>(":scope > button")];
  const secondary = buttons.filter((button) => actionRole(button) === "secondary");
  const primary = buttons.filter((button) => actionRole(button) === "primary");
  // Appending moves the existing buttons to the end and leaves the others in front: primary,
  // other, cancel becomes other, cancel, primary. With only one of the two kinds present, the
  // given order stays.
  if (secondary.length > 0 && primary.length > 0) bar.append(...secondary, ...primary);
}

function findOrWrapBody(dialog: HTMLElement): HTMLElement | null {
  const found = dialog.querySelector<HTMLElement>(BODY_SELECTOR);
  if (found) {
    mark(found, "dialog-body");
    return found;
  }
  // Only the first bar that is a direct child stays outside; further ones move into the body with
  // the content.
  const bar = dialog.querySelector(":scope > [data-dialog-actions]");
  const content = [...dialog.children].filter(
    (child) => child !== bar && !child.hasAttribute("data-dialog-header"),
  );
  if (content.length === 0) return null;
  const body = document.createElement("div");
  mark(body, "dialog-body");
  body.classList.add("dialog-body-layout-neutral");
  body.append(...content);
  // The bar was left out of the moved content, so it is still a child of the dialog and a valid
  // reference. Where it is null, insertBefore puts the body at the end.
  dialog.insertBefore(body, bar);
  return body;
}
