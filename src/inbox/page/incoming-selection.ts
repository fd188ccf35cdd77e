// Selecting entries of a shown list and deleting them for good, the same in every design.
import { vrelkaAPI } from "../../bridge/page/api";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { focusContent, focusElement, focusedElement } from "../../frame/page/focus";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";

/** Ids and classes that the designs' style sheets know. */
export interface BulkLook {
  group: string;
  status: { id: string; class: string };
  button: string;
  selectAllId: string;
  clearId: string;
  deleteId: string;
}

export interface IncomingSelection {
  /** The status and the buttons, in a group. */
  element: HTMLElement;
  /** An entry without an id can be seen, but not selected for good. */
  addRow(row: HTMLElement, checkbox: HTMLInputElement, id: string | null): void;
  update(): void;
}

interface Row {
  row: HTMLElement;
  checkbox: HTMLInputElement;
  id: string | null;
}

/** `onDeleted` learns how many entries are still there although they were to go. */
export function createIncomingSelection(
  look: BulkLook,
  onDeleted: (failures: number) => Promise<void>,
): IncomingSelection {
  const rows: Row[] = [];
  const selected = tickedEntries();
  let deleting = false;

  const button = (id: string, danger = false) =>
    element("button", { type: "button", id, class: `${look.button}${danger ? " danger" : ""}` });
  const status = element("span", { ...look.status, role: "status", "aria-live": "polite" });
  const selectAll = button(look.selectAllId);
  const clear = button(look.clearId);
  const remove = button(look.deleteId, true);
  selectAll.textContent = t("incomingView.selectAll");
  clear.textContent = t("incomingView.clearSelection");

  const selectableIds = () => rows.flatMap(({ id }) => id || []);
  const update = () => {
    const ids = selectableIds();
    // A new list begins with the ticks of the one before it, as far as their entries still exist.
    for (const id of selected) if (!ids.includes(id)) selected.delete(id);
    const count = selected.size;
    const selectable = ids.length;
    status.textContent = t("incomingView.selectedCount", { count });
    selectAll.disabled = deleting || count >= selectable;
    clear.disabled = deleting || count === 0;
    remove.disabled = deleting || count === 0;
    remove.textContent =
      count > 0 ? t("incomingView.deleteBtnCount", { count }) : t("incomingView.deleteBtn");
    for (const { row, checkbox, id } of rows) {
      checkbox.disabled = deleting;
      checkbox.checked = id !== null && selected.has(id);
      row.classList.toggle("is-selected", checkbox.checked);
    }
  };

  selectAll.addEventListener("click", () => {
    for (const id of selectableIds()) selected.add(id);
    update();
  });
  clear.addEventListener("click", () => {
    selected.clear();
    update();
  });
  remove.addEventListener("click", async () => {
    const ids = selectableIds().filter((id) => selected.has(id));
    if (deleting || ids.length === 0 || !(await confirmDeleting(ids.length)) || deleting) return;
    deleting = true;
    update();
    const failures = await deleteEntries(ids);
    selected.clear();
    update();
    await onDeleted(failures);
    if (focusedElement()) return;
    // The button that was pressed is gone, or can't be used without a selection.
    const next = els.contentScroll.querySelector<HTMLElement>(".row-select-checkbox");
    if (next) focusElement(next);
    else focusContent();
  });
  const name = t("incomingView.sectionTitle");
  const attributes = { class: look.group, role: "group", "aria-label": name };
  const bar = element("div", { ...attributes, hidden: true }, status, selectAll, clear, remove);
  return {
    element: bar,
    addRow(row, checkbox, id) {
      rows.push({ row, checkbox, id });
      bar.hidden = false;
      checkbox.addEventListener("change", () => {
        if (id && checkbox.checked) selected.add(id);
        else if (id) selected.delete(id);
        update();
      });
    },
    update,
  };
}

function tickedEntries(): Set<string> {
  const rows = els.contentScroll.querySelectorAll<HTMLElement>("[data-incoming-id].is-selected");
  return new Set([...rows].map((row) => row.dataset.incomingId ?? ""));
}

function confirmDeleting(count: number): Promise<boolean> {
  const one = count === 1;
  return showConfirmDialog({
    title: t(one ? "incomingView.deleteConfirmSingle" : "incomingView.deleteConfirmMultiple"),
    message: t(
      one ? "incomingView.deleteConfirmMsgSingle" : "incomingView.deleteConfirmMsgMultiple",
    ),
    confirmLabel: t("incomingView.deleteBtn"),
    danger: true,
  });
}

async function deleteEntries(ids: readonly string[]): Promise<number> {
  let failures = 0;
  for (const id of ids) {
    try {
      const { deleted } = await vrelkaAPI.incoming.delete(id);
      if (!deleted) throw new Error(t("app.ed.inboxRemoveFailed"));
    } catch (error) {
      failures += 1;
      console.error(`Eingang konnte nicht gelöscht werden (${id})`, error);
    }
  }
  return failures;
}
