// Names the controls of each settings row by its label, for assistive technology.

/** Never starts again, so that no number is given twice in the page. */
let labelRowCounter = 0;

const FIELDS = "input:not([type=radio], [type=checkbox]), textarea";
const GROUPS = ".vks-select-menu, .vks-seg, .vks-radios";

export function labelSettingsRows(root: ParentNode): void {
  for (const row of root.querySelectorAll(".vks-row")) {
    const label = row.querySelector(".vks-label > b");
    const controls = row.querySelector(".vks-ctl");
    if (!label || !controls) continue;
    const id = ensureId(label, "vksLabel");
    for (const control of controls.querySelectorAll(`${FIELDS}, ${GROUPS}`)) {
      if (!control.matches("[aria-label], [aria-labelledby]")) {
        control.setAttribute("aria-labelledby", id);
      }
    }
    // The current choice is read after the label.
    for (const field of controls.querySelectorAll(".vks-select-value")) {
      field.setAttribute("aria-labelledby", `${id} ${ensureId(field, "vksSel")}`);
    }
    const note = row.querySelector(".vks-note");
    if (!note) continue;
    const described = `${FIELDS}, .vks-select-value, .vks-seg, .vks-radios, .vks-switch`;
    for (const control of controls.querySelectorAll(described)) {
      control.setAttribute("aria-describedby", ensureId(note, "vksNote"));
    }
  }
}

function ensureId(element: Element, prefix: string): string {
  if (!element.id) {
    labelRowCounter += 1;
    element.id = `${prefix}-${labelRowCounter}`;
  }
  return element.id;
}
