// Builds the settings window's rows and controls as markup. Texts are escaped here; what a parameter
// calls `body`, `control`, `action` or `html` is markup, made by these functions.
import { escapeHtml } from "../../basics/common/escape-html";
import { t } from "../../i18n/page/i18n";
import { ICONS, type IconName } from "./settings-icons";

interface Option {
  value: string | number;
  label: string;
}

// Layout

export function pane(...columns: string[]): string {
  const cells = columns.map((column) => `<div class="vks-col">${column}</div>`);
  return `<div class="${classes("vks-pane", columns.length === 1 && "is-single")}">${cells.join("")}</div>`;
}

/** A card. Its heading is also what the chips above the sections look for. */
export function group(mark: string, body: string): string {
  return `<section class="vks-group vks-inset-card is-open" data-acc-mark="${escapeHtml(mark)}">
    <h2 class="vks-group-head">${escapeHtml(mark)}</h2>
    <div class="vks-group-body vks-acc-body">${body}</div>
  </section>`;
}

/** A card without a heading. */
export function card(body: string): string {
  return `<section class="vks-group vks-inset-card is-open"><div class="vks-group-body">${body}</div></section>`;
}

/**
 * One setting. The note stands below the label, so that all controls end on one line. With an id for
 * `labelButton` the label can be pressed, and the tooltip is its own.
 * `below` is markup that takes the whole width under both.
 */
export function row(
  label: string,
  note: string,
  control: string,
  { disabled = false, title = "", labelButton = "", below = "" } = {},
): string {
  const look = classes("vks-row", note !== "" && "has-note", disabled && "is-disabled");
  const search = escapeHtml(`${label} ${note}`.toLowerCase());
  const tip = title && ` title="${escapeHtml(title)}"`;
  const name = labelButton
    ? `<button type="button" class="vks-row-name" id="${labelButton}"${tip}>${escapeHtml(label)}</button>`
    : escapeHtml(label);
  return `<div class="${look}" data-search="${search}"${labelButton ? "" : tip}>
    <div class="vks-label"><b>${name}</b>${note && `<span class="vks-note">${escapeHtml(note)}</span>`}</div>
    <div class="vks-ctl">${control}</div>${below}
  </div>`;
}

/** As wide as a row, without a label. */
export function block(body: string): string {
  return `<div class="vks-block">${body}</div>`;
}

/** Several controls side by side. */
export function inlineGroup(html: string): string {
  return `<div class="vks-inline">${html}</div>`;
}

export interface StateRow {
  id: string;
  /** Something is left for the user to do. */
  needsAction: boolean;
  title: string;
  sub?: string;
  subMono?: boolean;
  action?: string;
}

export function stateRow({
  id,
  needsAction,
  title,
  sub = "",
  subMono = false,
  action = "",
}: StateRow): string {
  const subLine = `<span class="${classes("vks-state-sub", subMono && "is-mono")}">${escapeHtml(sub)}</span>`;
  return `<div class="${classes("vks-state", needsAction && "needs-action")}" id="${id}">
    <div class="vks-state-text" role="status"><b class="vks-state-title">${escapeHtml(title)}</b>${sub && subLine}</div>
    ${action}
  </div>`;
}

export function feedbackLine(id: string, message = "", isError = false): string {
  return `<p class="${classes("vks-feedback", isError && "is-error")}" id="${id}" role="status">${escapeHtml(message)}</p>`;
}

// Fields

interface TextInput {
  id: string;
  value?: string;
  placeholder?: string;
  type?: string;
  className?: string;
  /** Further attributes, as markup. */
  attrs?: string;
}

export function textInput(field: TextInput): string {
  const { id, value = "", placeholder = "", type = "text", className = "", attrs = "" } = field;
  return `<input type="${type}" class="${classes("vks-input", className)}" id="${id}" value="${escapeHtml(value)}" placeholder="${escapeHtml(placeholder)}" spellcheck="false" ${attrs}>`;
}

/** Looks like a field, and is as high as its text needs. */
export function readonlyValue({
  id,
  text,
  className = "is-mono",
}: Record<"id" | "text", string> & { className?: string }): string {
  // Long paths break between their folders.
  const lines = escapeHtml(text).replaceAll("/", "/<wbr>");
  return `<div class="${classes("vks-input is-readonly", className)}" id="${id}">${lines}</div>`;
}

interface Measure {
  id: string;
  value: number;
  unit: string;
  min: number;
  max: number;
  step?: number;
  title?: string;
}

/** A number with its unit. The section limits what is typed. */
export function measure({ id, value, unit, min, max, step = 1, title = "" }: Measure): string {
  const tip = title && ` title="${escapeHtml(title)}"`;
  return `<div class="vks-measure"${tip}>
    <input type="number" class="vks-input is-mono" id="${id}" value="${value}" min="${min}" max="${max}" step="${step}"${tip}>
    <span>${escapeHtml(unit)}</span>
  </div>`;
}

interface Choice<Each extends Option = Option> {
  id: string;
  value: unknown;
  options: readonly Each[];
}

export function select({ id, value, options }: Choice): string {
  const chosen = options.find((option) => isChosen(option, value)) ?? options[0];
  const entries = options.map((option) => {
    const active = isChosen(option, value);
    return `<button type="button" role="option" class="${classes("vks-select-option", active && "is-active")}" data-value="${escapeHtml(option.value)}" aria-selected="${active}" tabindex="-1">${escapeHtml(option.label)}</button>`;
  });
  return `<div class="vks-select" data-select id="${id}">
    <button type="button" class="vks-select-value" id="${id}-value" aria-haspopup="listbox" aria-expanded="false"><span>${escapeHtml(chosen?.label)}</span>${ICONS.chevron}</button>
    <div class="vks-select-menu" role="listbox" hidden>${entries.join("")}</div>
  </div>`;
}

/** For two or three short choices. */
export function segmented({ id, value, options }: Choice<Option & { icon?: IconName }>): string {
  const buttons = options.map((option) => {
    const active = isChosen(option, value);
    return `<button type="button" class="${classes("vks-seg-btn", active && "is-active")}" id="${id}-${escapeHtml(option.value)}" data-value="${escapeHtml(option.value)}" aria-pressed="${active}">${option.icon ? ICONS[option.icon] : ""}${escapeHtml(option.label)}</button>`;
  });
  return `<div class="vks-seg" id="${id}" role="group">${buttons.join("")}</div>`;
}

/** For more choices, or longer ones. */
export function radios({ id, value, options }: Choice<Option & { isDefault?: boolean }>): string {
  const standard = `<span class="vks-default">${escapeHtml(t("settingsWin.default"))}</span>`;
  const entries = options.map(
    (option) => `<label class="vks-radio">
      <input type="radio" name="${id}" value="${escapeHtml(option.value)}"${isChosen(option, value) ? " checked" : ""}>
      <span class="vks-dot"></span><span>${escapeHtml(option.label)}${option.isDefault ? ` ${standard}` : ""}</span>
    </label>`,
  );
  return `<div class="vks-radios" id="${id}" role="radiogroup">${entries.join("")}</div>`;
}

interface Toggle {
  id: string;
  on: boolean;
  label: string;
  disabled?: boolean;
}

/** The switch. `aria-checked` alone says how it looks. */
export function toggle({ id, on, label, disabled = false }: Toggle): string {
  return `<button type="button" class="vks-switch" id="${id}" role="switch" aria-checked="${on}" aria-label="${escapeHtml(label)}"${disabled ? " disabled" : ""}><span></span></button>`;
}

export function toggleWithWord({ word, ...given }: Toggle & { word: string }): string {
  return controlLine(stateWord(word) + toggle(given));
}

/** Small controls beside each other. They leave the rest of the row to its words. */
export function controlLine(html: string): string {
  return `<div class="vks-switch-line">${html}</div>`;
}

/** `isOn` puts a dot before it, lit or not. */
export function stateWord(word: string, { isOn }: { isOn?: boolean } = {}): string {
  const dot = isOn !== undefined && (isOn ? "has-dot is-on" : "has-dot");
  return `<span class="${classes("vks-state-word", dot)}">${escapeHtml(word)}</span>`;
}

// Buttons

/** The main action of a card. */
export const button1 = button("vks-btn1");
export const button2 = button("vks-btn2");
/** For what can't be taken back. */
export const dangerButton = button("vks-btn2 is-danger");
/** Looks like a link. */
export const textAction = button("vks-link");

function button(className: string) {
  return (id: string, label: string, { disabled = false, isBusy = false } = {}): string => {
    const state = isBusy ? ' disabled aria-busy="true"' : disabled ? " disabled" : "";
    return `<button type="button" class="${className}" id="${id}"${state}>${escapeHtml(label)}</button>`;
  };
}

function isChosen(option: Option, value: unknown): boolean {
  return String(option.value) === String(value);
}

function classes(...names: (string | false)[]): string {
  return names.filter(Boolean).join(" ");
}
