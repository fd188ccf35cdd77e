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
  /** Of a long list only the rows near the view are built. */
  addRow(row: HTMLElement, checkbox: HTMLInputElement, id: string | null): void;
}

interface Row {
  row: HTMLElement;
  checkbox: HTMLInputElement;
}

let shown: { bar: HTMLElement; selected: ReadonlySet<string> } | null = null;

/**
 * An entry without an id can be seen, but not selected. `onDeleted` learns how many entries are still
 * there although they were to go.
 */
export function createIncomingSelection(
  look: BulkLook,
  entries: readonly { id: string | null }[],
  onDeleted: (failures: number) => Promise<void>,
): IncomingSelection {
  const ids = entries.flatMap(({ id }) => id || []);
  // A new list begins with the ticks of the one before it, as far as their entries still exist.
  const before = shown?.bar.isConnected ? shown.selected : new Set<string>();
  const selected = new Set(ids.filter((id) => before.has(id)));
  const rows = new Map<string, Row>();
  let deleting = false;

  const button = (id: string, danger = false) =>
    element("button", { type: "button", id, class: `${look.button}${danger ? " danger" : ""}` });
  const status = element("span", { ...look.status, role: "status", "aria-live": "polite" });
  const selectAll = button(look.selectAllId);
  const clear = button(look.clearId);
  const remove = button(look.deleteId, true);
  selectAll.textContent = t("incomingView.selectAll");
  clear.textContent = t("incomingView.clearSelection");

  const showRow = (id: string, { row, checkbox }: Row) => {
    checkbox.disabled = deleting;
    checkbox.checked = selected.has(id);
    row.classList.toggle("is-selected", checkbox.checked);
  };
  const update = () => {
    const count = selected.size;
    status.textContent = t("incomingView.selectedCount", { count });
    selectAll.disabled = deleting || count >= ids.length;
    clear.disabled = deleting || count === 0;
    remove.disabled = deleting || count === 0;
    remove.textContent =
      count > 0 ? t("incomingView.deleteBtnCount", { count }) : t("incomingView.deleteBtn");
    for (const [id, row] of rows) showRow(id, row);
  };

  selectAll.addEventListener("click", () => {
    for (const id of ids) selected.add(id);
    update();
  });
  clear.addEventListener("click", () => {
    selected.clear();
    update();
  });
  remove.addEventListener("click", async () => {
    const chosen = ids.filter((id) => selected.has(id));
    const { length } = chosen;
    if (deleting || length === 0 || !(await confirmDeleting(length)) || deleting) return;
    deleting = true;
    update();
    const failures = await deleteEntries(chosen);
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
  const bar = element("div", attributes, status, selectAll, clear, remove);
  bar.hidden = entries.length === 0;
  shown = { bar, selected };
  update();
  return {
    element: bar,
    addRow(row, checkbox, id) {
      checkbox.disabled = !id;
      if (!id) return;
      rows.set(id, { row, checkbox });
      showRow(id, { row, checkbox });
      checkbox.addEventListener("change", () => {
        if (checkbox.checked) selected.add(id);
        else selected.delete(id);
        update();
      });
    },
  };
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
      // Another device may have removed it before.
      await vrelkaAPI.incoming.delete(id);
    } catch (error) {
      failures += 1;
      console.error(`Eingang konnte nicht gelöscht werden (${id})`, error);
    }
  }
  return failures;
}
