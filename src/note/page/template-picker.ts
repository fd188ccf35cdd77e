// Lets the user choose the template of a new note, and rename or delete the wiki's own templates.
import { FileText, Pencil, Star, X } from "lucide-static";
import {
  closeManagedDialogs,
  dialogButton,
  dialogCloseX,
  openSmallDialog,
  showConfirmDialog,
} from "../../frame/page/dialogs/dialog";
import { showPromptModal } from "../../frame/page/dialogs/prompt-dialog";
import { element } from "../../frame/page/element";
import { showFailure } from "../../frame/page/entry-mutation";
import type { NoteTemplate, TemplateChoice } from "../../frame/page/features";
import { focusElement } from "../../frame/page/focus";
import { svgIcon } from "../../frame/page/icons";
import { t } from "../../i18n/page/i18n";
import {
  builtinTemplates,
  changeCustomTemplate,
  customTemplates,
  defaultTemplate,
} from "./note-templates";

/**
 * Matches the class that `entryButton` sets. The buttons for renaming and deleting have another
 * class, so the arrow keys, Enter and a double click pass them by.
 */
const ENTRY = ".template-picker-btn";
const NO_TEMPLATE = { none: true } as const;

/**
 * Null stands for no template. `select` gets the same null from the entry that carries no key, and
 * so can compare the two.
 */
const keyOf = (choice: TemplateChoice): string | null => ("none" in choice ? null : choice.key);

/** Completes with a choice, or with null when the user cancels. */
export function showTemplatePickerModal({
  allowNone = false,
} = {}): Promise<TemplateChoice | null> {
  // Focus isn't given back here, because the new dialog sets its own below.
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const templates = templateList({ allowNone });
  const none = dialogButton("none-btn", t("templates.none"));
  const cancel = dialogButton("cancel", t("common.cancel"));
  const apply = dialogButton("apply", t("app.ui.templateUse"), "primary");
  const closeX = dialogCloseX();
  // `templateList` has already drawn the entries, so the active one can be looked up for the first
  // focus. Dismissing the dialog completes with the same null as Cancel.
  const { answer, answered } = openSmallDialog<TemplateChoice | null>({
    content: [
      element(
        "div",
        { class: "template-picker-title prompt-title" },
        svgIcon(FileText),
        t("templates.chooseTitle"),
      ),
      closeX,
      element("div", { class: "template-picker-columns dialog-body" }, ...templates.columns),
      element("div", { class: "prompt-actions" }, ...(allowNone ? [none] : []), cancel, apply),
    ],
    dismissed: null,
    surfaceClass: "template-modal",
    initialFocus: templates.columns[0].querySelector<HTMLElement>(`${ENTRY}.active`),
    primaryAction: apply,
  });
  // The clicks that make up a double click come first and have already selected the entry, so
  // `selected()` is the one that was hit.
  templates.columns[0].addEventListener("dblclick", ({ target }) => {
    if ((target as Element).closest(ENTRY)) answer(templates.selected());
  });
  // Enter on another button of the list, such as the one for renaming, keeps its normal effect. On
  // the active entry the default is prevented even for a repeated key, as the browser would
  // otherwise turn it into a click.
  templates.columns[0].addEventListener("keydown", (event) => {
    if (event.key !== "Enter" || !(event.target as Element).matches(`${ENTRY}.active`)) return;
    event.preventDefault();
    // The key that confirmed the title may still be held.
    if (!event.repeat) answer(templates.selected());
  });
  // `NO_TEMPLATE` is a choice, to go on without a template, while null means that the user
  // cancelled.
  none.addEventListener("click", () => answer(NO_TEMPLATE));
  apply.addEventListener("click", () => answer(templates.selected()));
  for (const button of [closeX, cancel]) button.addEventListener("click", () => answer(null));
  return answered;
}

/** The entries, and beside them what the selected one holds. */
function templateList({ allowNone }: { allowNone: boolean }) {
  const builtins = builtinTemplates();
  // Replaced as a whole by what `store` gets back; the built-in ones stay the same while the
  // dialog is open.
  let customs = customTemplates();
  let selection: TemplateChoice = defaultTemplate();
  const list = element("div", { class: "template-picker-list" });
  const preview = element("div", { class: "template-preview" });

  // Falls back to `NO_TEMPLATE` both for a missing key, as from the entry for no template, and for
  // a key that has just been deleted.
  const find = (key: string | null | undefined): TemplateChoice =>
    [...builtins, ...customs].find((template) => template.key === key) ?? NO_TEMPLATE;
  const select = (choice: TemplateChoice) => {
    selection = choice;
    preview.replaceChildren(...previewOf(choice));
    for (const entry of list.querySelectorAll<HTMLElement>(ENTRY)) {
      // The defaults chain: a custom entry gives its `customKey`, a built-in one its `key`, and
      // the entry for no template gives null, which equals `keyOf(NO_TEMPLATE)`.
      const { key = null, customKey = key } = entry.dataset;
      const isSelected = customKey === keyOf(choice);
      entry.classList.toggle("active", isSelected);
      entry.setAttribute("aria-pressed", String(isSelected));
    }
  };
  const draw = () => {
    const heading = element(
      "div",
      { class: "template-picker-heading" },
      t("templates.customTitle"),
    );
    // This throws away the old buttons, and with them the focus and the active mark. `select` at
    // the end sets the mark again, and `store` takes care of the focus.
    list.replaceChildren(
      ...(allowNone ? [entryButton(FileText, t("templates.none"), { "data-none": "true" })] : []),
      ...builtins.map(({ key, label }) => entryButton(FileText, label, { "data-key": key })),
      ...(customs.length > 0 ? [heading] : []),
      ...customs.map(customRow),
    );
    select(selection);
  };

  /** Only what the wiki has stored is shown. A deleted template can't be applied any more. */
  const store = async (key: string, change: Partial<NoteTemplate> | null) => {
    try {
      // If this fails, `customs` keeps its former value and nothing is redrawn, so the list goes
      // on showing what it did before.
      customs = await changeCustomTemplate(key, change);
    } catch (error) {
      await showFailure(t("templates.saveFailed"), error);
      return;
    }
    // The old selection may be outdated: after a rename it is looked up again to get the new
    // label, and after a deletion it becomes `NO_TEMPLATE`.
    selection = find(keyOf(selection));
    draw();
    const buttons = [...list.querySelectorAll("button")];
    // After a rename the focus returns to the same template's rename button. A deleted template
    // has none left, so the first button of the list gets it.
    const next = buttons.find(({ dataset }) => dataset.renameKey === key) ?? buttons[0];
    if (next) focusElement(next);
  };
  const rename = async ({ key, label: former }: NoteTemplate) => {
    const label = await askForLabel(former);
    if (label !== null) await store(key, { label });
  };
  const remove = async ({ key }: NoteTemplate) => {
    if (await confirmRemoval()) await store(key, null);
  };

  // One listener on the list serves the buttons of later redraws too.
  list.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest("button");
    if (!button) return;
    const { key, customKey, renameKey, deleteKey } = button.dataset;
    // For a click on an entry both keys are undefined, so no template is found and the click
    // selects. For the two actions, `renameKey` tells which one was meant.
    const changed = customs.find((custom) => custom.key === (renameKey ?? deleteKey));
    if (!changed) select(find(key ?? customKey));
    else void (renameKey === undefined ? remove(changed) : rename(changed));
  });
  list.addEventListener("keydown", (event) => {
    // Other keys give no step, and a target that isn't an entry has position -1. At the ends
    // nothing happens: from 0, ArrowUp asks for index -1, which is undefined, so the list doesn't
    // wrap around.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    const entries = [...list.querySelectorAll<HTMLElement>(ENTRY)];
    const position = entries.indexOf(event.target as HTMLElement);
    const next = step && position >= 0 ? entries[position + step] : undefined;
    if (!next) return;
    event.preventDefault();
    focusElement(next, { byKey: true });
    next.scrollIntoView({ block: "nearest" });
    // The click goes through the list's own listener and selects the entry. Focus and selection
    // thus move together, which Enter relies on, as it answers only from the active entry.
    next.click();
  });
  draw();
  // `selected` is a function because the selection changes after this returns. The two columns
  // stay the same elements; only their content is replaced.
  return { columns: [list, preview] as const, selected: () => selection };
}

/** Null when the user cancels or keeps the name. */
async function askForLabel(former: string): Promise<string | null> {
  const title = t("templates.renameTitle");
  // The picker is itself an open dialog, and `closeExisting: false` asks that it be left standing
  // under the prompt.
  const label = await showPromptModal({ title, defaultValue: former, closeExisting: false });
  return label === former ? null : label;
}

const confirmRemoval = (): Promise<boolean> =>
  showConfirmDialog({
    title: t("templates.deleteTitle"),
    message: t("templates.deleteConfirm"),
    confirmLabel: t("common.delete"),
    danger: true,
  });

function entryButton(icon: string, label: string, data: Record<string, string>): HTMLElement {
  return element(
    "button",
    { type: "button", class: "template-picker-btn", ...data },
    svgIcon(icon),
    element("span", { class: "template-picker-label" }, label),
  );
}

function customRow({ key, label }: NoteTemplate): HTMLElement {
  // `name` is the data attribute that carries the key: `data-rename-key` is read as
  // `dataset.renameKey` by the list's click listener, so the two have to match.
  const action = (name: string, text: string, icon: string) =>
    element(
      "button",
      {
        type: "button",
        class: "template-picker-action",
        [name]: key,
        title: text,
        "aria-label": text,
      },
      svgIcon(icon),
    );
  // The actions stand beside the entry, as HTML allows no button inside another.
  return element(
    "div",
    { class: "template-picker-row", role: "group", "aria-label": label },
    entryButton(Star, label, { "data-custom-key": key }),
    action("data-rename-key", t("common.rename"), Pencil),
    action("data-delete-key", t("common.delete"), X),
  );
}

function previewOf(choice: TemplateChoice): HTMLElement[] {
  const isNone = "none" in choice;
  const badge = isNone ? t("templates.none") : t("app.ui.templateBadge");
  // A template with an empty label shows the badge's text as its title.
  const title = isNone ? badge : choice.label || badge;
  // The replacement is a function, so that a `$&` or `$1` in the sample title would be taken
  // literally. Other placeholders stay visible: "# {title}" is filled in, "{date}" is not.
  const text = isNone
    ? t("app.ui.templateNoneHint")
    : choice.body.replaceAll("{title}", () => t("app.ui.templateSampleTitle"));
  return [
    element("span", { class: "template-preview-badge", id: "tmplPreviewBadge" }, badge),
    element("div", { class: "template-preview-title", id: "tmplPreviewTitle" }, title),
    // The keys scroll it.
    element(
      "pre",
      { id: "tmplPreviewCode", role: "region", tabindex: 0, "aria-labelledby": "tmplPreviewTitle" },
      text,
    ),
  ];
}
