// The list of the trash and its controls: the filter, and the boxes that tick entries for deletion. What the filter hides is never ticked, so nothing goes that can't be seen.
import { escapeHtml } from "../../basics/common/escape-html";
import { type Steps, type Work, workInTurns } from "../../basics/common/steps";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { showFailure } from "../../frame/page/entry-mutation";
import { deleteFromTrash } from "../../frame/page/filesystem";
import { formatDateTime } from "../../frame/page/format";
import { FIRST_PORTION, fillLongList } from "../../frame/page/long-list";
import { whileDisabled } from "../../frame/page/routes/replace-content";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { TrashListItem } from "../../wiki/common/trash-records";
import { messageHtml, noMatchLine } from "./page-parts";

/** Classes and markup in which the designs differ. */
interface ToolbarLook {
  bar: string;
  selectAll: string;
  count: string;
  button: string;
  /**
   * Goes into the markup unescaped, so whoever supplies it has to escape its texts.
   */
  buttonContent: string;
}

/**
 * The largest list without a filter: 8 entries have none, 9 have one.
 */
const TRASH_ENTRIES_WITHOUT_FILTER = 8;

/**
 * For a list that is on the page, below its controls. Answers what is ticked at any later time, by name
 * in the trash, as `tickedBefore` names it.
 */
export function fillTrashList({
  listEl,
  entries,
  tickedBefore,
  buildRow,
  typeText,
  rerender,
}: {
  listEl: HTMLElement;
  entries: readonly TrashListItem[];
  tickedBefore: readonly string[];
  buildRow: (entry: TrashListItem) => HTMLElement;
  /** As the row shows it. */
  typeText: (entry: TrashListItem) => string;
  /**
   * Called after a successful deletion, to draw the trash anew.
   */
  rerender: () => Promise<void>;
}): () => string[] {
  /** By name in the trash. Of a long list only the rows near the view are built. */
  const rows = new Map<string, HTMLElement>();
  // What the filter lets through at present. "Select all" and the count refer to this and not to
  // all entries.
  let seen = entries;
  // Replaced as a whole by `tick`, which also brings boxes and count in line; setting it elsewhere
  // would leave them behind.
  let ticked: ReadonlySet<string> = new Set();
  // The search under way, or null once its result is shown.
  let search: Work | null = null;

  // Rows are kept and used again when the list is refilled. The box is set here because a row may
  // be built long after its entry was ticked, and `tick` reaches only rows that are in the map by
  // then.
  const rowOf = (entry: TrashListItem) => {
    const row = rows.get(entry.trashRelPath) ?? buildRow(entry);
    rows.set(entry.trashRelPath, row);
    boxIn(row).checked = ticked.has(entry.trashRelPath);
    return row;
  };
  const textOf = entryTexts(typeText);
  // The one place where ticks change: it takes the complete new selection, not a difference.
  const tick = (names: string[]) => {
    ticked = new Set(names);
    for (const [name, row] of rows) boxIn(row).checked = ticked.has(name);
    showCount(ticked.size, seen.length);
  };
  const none = noMatchLine();
  listEl.after(none);
  // Receives the result of a search. It hides or refills the rows first and then narrows the ticks
  // to what was found.
  const showOnly = (found: readonly TrashListItem[]) => {
    search = null;
    seen = found;
    listEl.hidden = found.length === 0;
    none.hidden = found.length > 0;
    const names = new Set(found.map(nameOf));
    // Rows kept from earlier are hidden or shown again here, so one that was hidden comes back
    // visible when the list below is refilled.
    for (const [name, row] of rows) row.hidden = !names.has(name);
    // A long list need not have all its rows built, so hiding is not enough; it is filled again
    // with the found entries only.
    if (entries.length > FIRST_PORTION) {
      listEl.replaceChildren();
      fillLongList(listEl, found, rowOf, els.contentScroll);
    }
    // With a and b ticked and b and c found, only b stays ticked. Clearing the filter does not
    // bring a back.
    tick([...ticked].filter((name) => names.has(name)));
  };

  fillLongList(listEl, entries, rowOf, els.contentScroll);
  // Goes through the present entries, so names ticked earlier that are no longer in the trash drop
  // out.
  tick(entries.map(nameOf).filter((name) => tickedBefore.includes(name)));
  // One listener on the list catches the change events that bubble up from the boxes, and so
  // covers rows built later too.
  listEl.addEventListener("change", ({ target }) => {
    const { checked, dataset } = target as HTMLInputElement;
    // The name is taken out in either case and put back only if its box is now checked.
    const others = [...ticked].filter((name) => name !== dataset.select);
    tick(checked ? [...others, dataset.select ?? ""] : others);
  });
  control("trashSelectAll")?.addEventListener("change", ({ target }) => {
    // A search still running is brought to its end first, so that `seen` matches the typed text.
    // Otherwise entries the filter is about to hide would be ticked.
    search?.finish();
    tick((target as HTMLInputElement).checked ? seen.map(nameOf) : []);
  });
  control("trashFilter")?.addEventListener("input", ({ target }) => {
    // The previous search is dropped, so its result can't replace that of the newer text.
    search?.stop();
    // Folded like the texts it is compared with, then trimmed; a field of blanks counts as empty.
    const sought = fold((target as HTMLInputElement).value).trim();
    search = workInTurns(searchEntries(entries, textOf, sought), showOnly);
  });
  // Finishes a running search before it answers, because its result may still remove ticks.
  // Deleting relies on this.
  const tickedNow = () => {
    search?.finish();
    return [...ticked];
  };
  wireTrashMultiDelete({ ticked: tickedNow, rerender });
  return tickedNow;
}

/** Markup. */
export function trashSelectionToolbarHtml(look: ToolbarLook = plainToolbar()): string {
  // The classes vary by design but the ids are fixed, since fillTrashList and showCount find the
  // controls by them. The button starts disabled and is enabled once something is ticked.
  return [
    `<div class="${look.bar}" id="trashSelectBar">`,
    `<label class="${look.selectAll}"><input type="checkbox" class="row-select-checkbox" id="trashSelectAll" aria-label="${messageHtml("app.trash.selectAllAria")}">${messageHtml("app.trash.selectAll")}</label>`,
    `<span class="${look.count}" id="trashSelectCount" aria-live="polite"></span>`,
    `<button type="button" class="${look.button}" id="btnDeleteSelected" disabled>${look.buttonContent}</button>`,
    "</div>",
  ].join("");
}

export function trashFilterHtml(total: number): string {
  if (total <= TRASH_ENTRIES_WITHOUT_FILTER) return "";
  const label = escapeHtml(t("trash.filterAria"));
  const placeholder = escapeHtml(t("trash.filterPlaceholder"));
  return `<input type="search" id="trashFilter" class="trash-filter" autocomplete="off" aria-label="${label}" placeholder="${placeholder}">`;
}

export function trashRowSelectHtml(
  item: Pick<TrashListItem, "trashRelPath" | "title">,
  className: string,
): string {
  const title = escapeHtml(t("app.dash.selectTitle"));
  const label = escapeHtml(t("app.dash.selectAria", { title: item.title }));
  // `data-select` carries the name in the trash; the list's listener reads it, and boxIn finds the
  // box by it.
  return `<label class="${className}" title="${title}"><input type="checkbox" class="row-select-checkbox" data-select="${escapeHtml(item.trashRelPath)}" aria-label="${label}"></label>`;
}

/** The folders that a trashed entry lay in. */
export function trashOriginLabel(originalRelPath: string): string {
  // The last part is the entry's own name and is cut off: "Haus/Garten/a.md" gives "Haus /
  // Garten". For "a.md" nothing remains, and the label for the top level is used.
  const folders = originalRelPath.split("/").filter(Boolean).slice(0, -1);
  return folders.join(" / ") || t("contextMenu.topLevel");
}

export function trashOriginWithDate(
  item: Pick<TrashListItem, "originalRelPath" | "deletedAt">,
): string {
  const origin = t("trash.originallyIn", { origin: trashOriginLabel(item.originalRelPath) });
  if (!item.deletedAt) return origin;
  // A new line never begins with the point.
  return `${origin}\u00a0· ${t("trash.deletedOn", { date: formatDateTime(item.deletedAt) })}`;
}

/** What the filter looks through. Words that stand in every row, as on its button, would find them all. */
function entryTexts(typeText: (entry: TrashListItem) => string): (entry: TrashListItem) => string {
  // Kept by entry object, so each text is put together once, at the first search that reaches it,
  // and not again at each key.
  const texts = new Map<TrashListItem, string>();
  return (entry) => {
    const known = texts.get(entry);
    if (known !== undefined) return known;
    const { title, originalRelPath, deletedAt } = entry;
    const date = deletedAt ? formatDateTime(deletedAt) : "";
    const parts = [title, trashOriginLabel(originalRelPath), date, typeText(entry)];
    // The parts are folded before they are joined. Folding turns line breaks into blanks, so the
    // searched text never holds one and no match can run from the end of one part into the next.
    const text = parts.map(fold).join("\n");
    texts.set(entry, text);
    return text;
  };
}

/** Dates hold blanks that no key types. */
const fold = (text: string): string => text.toLocaleLowerCase("de").replace(/\s/g, " ");

function* searchEntries(
  entries: readonly TrashListItem[],
  textOf: (entry: TrashListItem) => string,
  sought: string,
): Steps<readonly TrashListItem[]> {
  // An empty search gives back the full list at once, without a pause.
  if (!sought) return entries;
  const found: TrashListItem[] = [];
  for (const [index, entry] of entries.entries()) {
    // The first portion is searched in one go; after that there is a pause before each entry,
    // where the search can be stopped. A list no longer than the portion has none.
    if (index >= FIRST_PORTION) yield;
    if (textOf(entry).includes(sought)) found.push(entry);
  }
  return found;
}

function wireTrashMultiDelete({
  ticked,
  rerender,
}: {
  /** Names in the trash. */
  ticked: () => string[];
  rerender: () => Promise<void>;
}): void {
  const button = control("btnDeleteSelected");
  button?.addEventListener("click", async () => {
    // Read once, before the question, so that what is deleted is what the dialog counted, even if
    // ticks change meanwhile.
    const names = ticked();
    if (!(await confirmDeletion(names.length))) return;
    try {
      // The button is disabled during the deletion, so a second click can't start another.
      await whileDisabled(button, () => deleteFromTrash(names));
    } catch (error) {
      await showFailure(t("app.trash.deleteFailedTitle"), error, t("app.trash.deleteFailedBody"));
      // The list is not redrawn after a failure, so the ticks stay for another try.
      return;
    }
    await rerender();
  });
}

function confirmDeletion(count: number): Promise<boolean> {
  return showConfirmDialog({
    title: count === 1 ? t("app.trash.deleteOneTitle") : t("app.trash.deleteManyTitle", { count }),
    message: t("app.trash.deleteBody"),
    confirmLabel: t("app.trash.deleteConfirm"),
    danger: true,
  });
}

/**
 * Brings the count, the "select all" box and the delete button in line with the selection. `total`
 * is the number of entries the filter shows.
 */
function showCount(count: number, total: number): void {
  const text = count > 0 ? t("app.trash.selectedCount", { count }) : "";
  document.getElementById("trashSelectCount")?.replaceChildren(text);
  const selectAll = control("trashSelectAll");
  if (selectAll) {
    // With 5 entries shown, 5 ticked give a checked box, 2 the state in between, and 0 neither. An
    // empty list is unchecked too, as the count has to be above zero.
    selectAll.checked = count > 0 && count === total;
    selectAll.indeterminate = count > 0 && count < total;
  }
  const button = control("btnDeleteSelected");
  if (button) button.disabled = count === 0;
}

const nameOf = ({ trashRelPath }: TrashListItem): string => trashRelPath;

/**
 * Each row builder has to place a box with `data-select`; without one this is null, and setting
 * its tick would throw.
 */
const boxIn = (row: HTMLElement): HTMLInputElement =>
  row.querySelector("[data-select]") as HTMLInputElement;

/** Fields and buttons have in common what is needed here. */
const control = (id: string): HTMLInputElement | null => document.querySelector(`#${id}`);

/**
 * A function and not a constant, so that the label is looked up when the toolbar is drawn and not
 * when the module loads.
 */
const plainToolbar = (): ToolbarLook => ({
  bar: "trash-select-bar",
  selectAll: "trash-selectall",
  count: "trash-select-count",
  button: "btn trash-delete-selected",
  buttonContent: messageHtml("app.ui.trashDeleteSelected"),
});
