// Brings the controls of a drawn section to life. A control that isn't there is passed over.

export function setFeedback(el: ParentNode, id: string, message = "", isError = false): void {
  const line = find(el, id);
  if (!line) return;
  line.textContent = message;
  line.classList.toggle("is-error", isError && message !== "");
}

/** Draws anew at the same place. What was typed and is not saved yet stays in its field. */
export function replaceContent(el: HTMLElement, markup: string): void {
  const typed = [...el.querySelectorAll<HTMLInputElement>("input")].filter(
    ({ id, value, defaultValue }) => id && value !== defaultValue,
  );
  const { scrollTop } = el;
  el.innerHTML = markup;
  el.scrollTop = scrollTop;
  for (const { id, value } of typed) {
    const field = find<HTMLInputElement>(el, id);
    if (field) field.value = value;
  }
}

export function onClick(
  el: ParentNode,
  id: string,
  action: (button: HTMLButtonElement) => unknown,
): void {
  const button = find<HTMLButtonElement>(el, id);
  button?.addEventListener("click", () => void action(button));
}

/** One run at a time. */
export async function whileBusy<Answer>(
  button: HTMLButtonElement,
  label: string | null,
  act: () => Promise<Answer>,
): Promise<Answer> {
  const former = button.textContent;
  button.disabled = true;
  button.ariaBusy = "true";
  button.textContent = label ?? former;
  try {
    return await act();
  } finally {
    button.disabled = false;
    button.ariaBusy = null;
    button.textContent = former;
  }
}

/** Text and number fields: when the user has finished typing. */
export function onFieldChange(
  el: ParentNode,
  id: string,
  save: (field: HTMLInputElement) => unknown,
): void {
  const field = find<HTMLInputElement>(el, id);
  field?.addEventListener("change", () => void save(field));
}

/** `id` is that of the group; the values are those that the control was built with. */
export function onRadioChange<Value extends string>(
  el: ParentNode,
  id: string,
  save: (value: Value) => unknown,
): void {
  find(el, id)?.addEventListener("change", (event) => {
    void save((event.target as HTMLInputElement).value as Value);
  });
}

export function onSegmentChange<Value extends string>(
  el: ParentNode,
  id: string,
  save: (value: Value) => unknown,
): void {
  const bar = find(el, id);
  bar?.addEventListener("click", (event) => {
    const chosen = (event.target as Element).closest<HTMLElement>(".vks-seg-btn");
    if (!chosen) return;
    for (const segment of bar.querySelectorAll(".vks-seg-btn")) {
      mark(segment, "aria-pressed", segment === chosen);
    }
    void save((chosen.dataset.value ?? "") as Value);
  });
}

/** The switch turns at once, and back when `save` fails or answers false. */
export function onToggle(el: ParentNode, id: string, save: (on: boolean) => unknown): void {
  onClick(el, id, async (control) => {
    const on = control.getAttribute("aria-checked") !== "true";
    const show = (state: boolean) => control.setAttribute("aria-checked", String(state));
    show(on);
    try {
      if ((await save(on)) === false) show(!on);
    } catch (error) {
      console.error("[Vrelka Wiki] Einstellung wurde nicht gespeichert:", error);
      show(!on);
    }
  });
}

/** Sets the look and what assistive technology reads together. */
export function mark(
  el: Element,
  attribute: "aria-pressed" | "aria-selected",
  active: boolean,
): void {
  el.classList.toggle("is-active", active);
  el.setAttribute(attribute, String(active));
}

export function find<Found extends HTMLElement = HTMLElement>(
  el: ParentNode,
  id: string,
): Found | null {
  return el.querySelector<Found>(`[id="${id}"]`);
}
