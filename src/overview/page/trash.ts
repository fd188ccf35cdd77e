// The trash: reads it, shows it in the look of each design, restores entries and empties it.

import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { showQuickFeedback } from "../../frame/page/dialogs/toast";
import { element } from "../../frame/page/element";
import { readableIpcErrorMessage, showFailure } from "../../frame/page/entry-mutation";
import {
  emptyTrash,
  getTrash,
  openTrashFolder,
  restoreFromTrash,
} from "../../frame/page/filesystem";
import { formatDateTime } from "../../frame/page/format";
import { refreshAll, updateTrashBadge } from "../../frame/page/refresh";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender, render } from "../../frame/page/routes/render";
import { replaceContent, whileDisabled } from "../../frame/page/routes/replace-content";
import { currentSlug } from "../../frame/page/routes/route";
import { countLabel, t } from "../../i18n/page/i18n";
import type { TrashListItem } from "../../wiki/common/trash-records";
import { D4_ICONS } from "../common/dashboard-icons";
import {
  design4EmptyPanel,
  design4Hero,
  design4Icon,
  elementsOf,
  emptyState,
  messageHtml,
  withDesign4Icon,
} from "./page-parts";
import {
  fillTrashList,
  trashFilterHtml,
  trashOriginLabel,
  trashOriginWithDate,
  trashRowSelectHtml,
  trashSelectionToolbarHtml,
} from "./trash-list";

/**
 * What a design supplies to `drawTrash`, which does the reading and the wiring itself. The two
 * meet through fixed ids and attributes: `btnEmptyTrash` in the head and `data-restore` in the
 * rows.
 */
interface TrashLook {
  /** Classes of the page and of its list. */
  page: string;
  list: string;
  /** Everything above the list, or all there is to see of an empty trash. */
  buildHead(count: number): HTMLElement[];
  /**
   * The row needs a button with `data-restore`, or the click listener of the list finds nothing to
   * restore.
   */
  buildRow(entry: TrashListItem): HTMLElement;
  /**
   * The type as the row shows it, an icon or a word. It is handed to the list, whose filter finds
   * entries by the word.
   */
  typeText(entry: TrashListItem): string;
}

/**
 * The page drawn last. `state` tells whether a new drawing would differ, and `ticked` is a
 * function so that the ticks are read at the moment of the next drawing.
 */
let shown: { page: HTMLElement; state: string; ticked: () => string[] } | null = null;

/** Also serves the third design and downloaded ones. */
export const renderTrash = (): Promise<void> =>
  drawTrash({
    page: "overview-page",
    list: "trash-list",
    buildHead: (count) => plainTrashHead(count, "icon-btn danger"),
    buildRow: buildClassicRow,
    typeText: trashIcon,
  });

export const renderTrashDesign2 = (): Promise<void> =>
  drawTrash({
    page: "trash-view-d2",
    list: "d2-trash-list",
    buildHead: (count) => plainTrashHead(count, "d2-trash-empty-btn"),
    buildRow: buildTrashRowDesign2,
    typeText: trashIcon,
  });

export const renderTrashDesign4 = (): Promise<void> =>
  drawTrash({
    page: "d4-dashboard-view d4-trash-view",
    list: "d4-trash-list",
    buildHead: buildHeadDesign4,
    buildRow: buildCard,
    typeText: typeLabel,
  });

/**
 * Reads the trash, builds the head off the document, and replaces the visible page only if this
 * rendering is still the current one and something has changed. Ticks of the page before are
 * handed to the new list.
 */
async function drawTrash(look: TrashLook): Promise<void> {
  // Taken before the first wait, so that the check after `getTrash` can tell whether another
  // rendering has begun meanwhile.
  const isCurrent = currentRender();
  setBreadcrumb(t("trash.title"));
  setActiveNav();
  // Both outcomes take the same shape. A failure has no entries and so follows the path of the
  // empty trash below, only with another head. The second handler covers `getTrash` alone, not an
  // error thrown while building the head.
  const content = await getTrash().then(
    (entries) => ({ head: look.buildHead(entries.length), entries }),
    (error: unknown) => ({ head: unreadable(error), entries: [] }),
  );
  if (!isCurrent()) return;

  const page = element("div", { class: look.page }, ...content.head);
  // The page is drawn again whenever the window gets the focus: that must not take the ticks away.
  const state = page.outerHTML + JSON.stringify(content.entries);
  // A page no longer in the document does not count: after a visit to another page the trash is
  // drawn even if nothing has changed, and no ticks are carried over.
  const before = shown?.page.isConnected ? shown : null;
  // The state was taken before the list is appended, so it covers the head and the raw entries but
  // not ticks or rows. It must stay ahead of the append, or it would no longer compare like with
  // like.
  if (before?.state === state) return;
  // Reports no ticks until the list is filled. `shown` holds this same object, so setting `ticked`
  // on it below is enough.
  const drawn = { page, state, ticked: (): string[] => [] };
  shown = drawn;
  if (content.entries.length === 0) {
    replaceContent(page);
    // Only the head for an unreadable trash has this button; with a trash that is merely empty the
    // query finds nothing.
    page
      .querySelector("#btnOpenTrashFolder")
      ?.addEventListener("click", () => void openTrashFolder().catch(reportClosedFolder));
    return;
  }
  const { entries } = content;
  const listEl = element("div", { class: look.list, id: "trashList" });
  // One listener on the list serves all rows, whenever they are added. `closest` also catches
  // clicks on something inside the button.
  listEl.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>("[data-restore]");
    if (button) void restoreByButton(button, entries);
  });
  page.append(listEl);
  // Read while the old page is still in place, before `replaceContent` takes it away.
  const tickedBefore = before?.ticked() ?? [];
  replaceContent(page, () => {
    const { buildRow, typeText } = look;
    const rows = { listEl, entries, buildRow, typeText };
    // The returned function reads the ticks of this list. The next drawing calls it through
    // `shown`.
    drawn.ticked = fillTrashList({ ...rows, tickedBefore, rerender: redraw });
  });
  // Binds the entries this page shows, so that emptying names those and not what has come into the
  // trash since.
  page.querySelector("#btnEmptyTrash")?.addEventListener("click", () => void askToEmpty(entries));
}

/** Answers whether it worked; the user is told in either case. */
async function restoreTrashEntry(
  trashRelPath: string,
  entries: readonly TrashListItem[],
): Promise<boolean> {
  // Only the restoring itself is answered with the failure dialog and `false`.
  try {
    await restoreFromTrash(trashRelPath);
  } catch (error) {
    await showFailure(t("trash.restoreFailedTitle"), error, t("trash.restoreFailedMsg"));
    return false;
  }
  await refreshAll();
  // Looked up in the list from before the restoring, since the refreshed trash no longer holds the
  // entry. Without a match the answer is still `true`, just without the toast.
  const entry = entries.find((one) => one.trashRelPath === trashRelPath);
  if (entry) {
    const origin = trashOriginLabel(entry.originalRelPath);
    showQuickFeedback(t("trash.restoredFeedback", { title: entry.title, origin }));
  }
  return true;
}

/**
 * Keeps the button disabled while the restoring runs. After a success `refreshAll` has already
 * been called, so only a failure needs the redraw here.
 */
async function restoreByButton(
  button: HTMLButtonElement,
  entries: readonly TrashListItem[],
): Promise<void> {
  const name = button.dataset.restore ?? "";
  // What could not be restored may have left the trash by another way.
  if (!(await whileDisabled(button, () => restoreTrashEntry(name, entries)))) await redraw();
}

async function askToEmpty(entries: readonly TrashListItem[]): Promise<void> {
  const confirmed = await showConfirmDialog({
    title: t("trash.emptyConfirmTitle"),
    message: t("trash.emptyConfirmMsg"),
    confirmLabel: t("trash.deletePermanentlyBtn"),
    danger: true,
  });
  if (!confirmed) return;
  // With Apfel and Birne on the page this gives `["Apfel.md", "Birne.md"]`, even if a third entry
  // was trashed while the dialog stood open.
  const seen = entries.map(({ trashRelPath }) => trashRelPath);
  // The failure is shown and ends here, so the redraw follows in either case and the list matches
  // what is left.
  await emptyTrash(seen).catch((error) =>
    showFailure(t("app.trash.deleteFailedTitle"), error, t("app.trash.deleteFailedBody")),
  );
  await redraw();
}

/** Another page may be shown by now. */
async function redraw(): Promise<void> {
  // Away from the trash the second item is plain `false`, which `Promise.all` accepts, so only the
  // badge is updated.
  await Promise.all([updateTrashBadge(), currentSlug() === "trash" && render()]);
}

/**
 * Defined after its use in `drawTrash`, which works because it is first needed on a click, long
 * after the module has loaded.
 */
const reportClosedFolder = (error: unknown) => showFailure(t("trash.openFolderFailed"), error);

/**
 * Stands in for the head when reading fails. `drawTrash` finds the button by its id, so the two
 * must agree.
 */
function unreadable(error: unknown): HTMLElement[] {
  return [
    element("h1", { class: "home-heading" }, t("trash.title")),
    element("p", { class: "overview-failure", role: "alert" }, readableIpcErrorMessage(error)),
    element(
      "button",
      { type: "button", class: "btn", id: "btnOpenTrashFolder" },
      t("trash.openFolder"),
    ),
  ];
}

/** Head and controls of the designs that need no drawing around them. */
function plainTrashHead(count: number, emptyButtonClass: string): HTMLElement[] {
  const header = element(
    "header",
    { class: "trash-header" },
    element(
      "div",
      {},
      element("h1", { class: "home-heading" }, t("trash.title")),
      element("p", { class: "home-sub" }, trashCountLabel(count)),
    ),
  );
  // An empty trash gets neither the button for emptying nor the toolbar and filter, as there is
  // nothing to act on.
  if (count === 0) return [header, emptyState(D4_ICONS.trash, "trash.emptyState")];
  const name = t("trash.emptyTrashTooltip");
  // The button holds only an image with an empty `alt`, so its name has to come from `aria-label`.
  const emptyButton = element("button", {
    type: "button",
    class: emptyButtonClass,
    id: "btnEmptyTrash",
    title: name,
    "aria-label": name,
  });
  emptyButton.append(
    element("img", { class: "lib-icon", src: "assets/icon-library/actions/trash.svg", alt: "" }),
  );
  header.append(emptyButton);
  // `trashFilterHtml` gives an empty string up to eight entries, so a short list gets the toolbar
  // alone.
  return [header, ...elementsOf(trashSelectionToolbarHtml() + trashFilterHtml(count))];
}

function buildHeadDesign4(count: number): HTMLElement[] {
  const title = t("trash.title");
  const hero = { title, badge: title, isDanger: true };
  if (count === 0) {
    return [
      design4Hero({ ...hero, meta: t("trash.emptyState") }),
      design4EmptyPanel("trash", "trash.emptyState", "app.tip.trash"),
    ];
  }
  // Carries the same id as the button of the plain head, by which `drawTrash` wires both.
  const emptyButton = element(
    "button",
    {
      type: "button",
      class: "d4-btn-hero-danger",
      id: "btnEmptyTrash",
      title: t("trash.emptyTrashTooltip"),
    },
    t("trash.emptyBtn"),
  );
  const actions = element(
    "div",
    { class: "d4-dash-hero-actions" },
    withDesign4Icon(emptyButton, "trash"),
  );
  // Same ids as the plain toolbar, other classes. The icon is put in as markup, the text through
  // `messageHtml`.
  const toolbar = trashSelectionToolbarHtml({
    bar: "d4-trash-bulk-bar",
    selectAll: "d4-trash-selectall",
    count: "d4-trash-select-count",
    button: "d4-trash-delete-btn",
    buttonContent: `${D4_ICONS.trash}${messageHtml("trash.deletePermanentlyBtn")}`,
  });
  return [
    design4Hero({ ...hero, meta: trashCountLabel(count), actions }),
    ...elementsOf(toolbar + trashFilterHtml(count)),
  ];
}

function buildClassicRow(entry: TrashListItem): HTMLElement {
  const row = element("div", { class: "note-card trash-card" });
  // The markup comes first and the elements are appended after it: assigning `innerHTML` later
  // would throw them away. Title and origin are not written into this markup.
  row.innerHTML = `${trashRowSelectHtml(entry, "trash-select")}<span class="trash-card-icon" aria-hidden="true">${trashIcon(entry)}</span>`;
  row.append(
    element(
      "div",
      { class: "trash-card-text" },
      element("div", { class: "trash-card-title" }, entry.title),
      element("div", { class: "trash-card-origin" }, trashOriginWithDate(entry)),
    ),
    restoreButton(entry, "btn", `↩ ${t("trash.restoreBtn")}`),
  );
  return row;
}

function buildTrashRowDesign2(entry: TrashListItem): HTMLElement {
  const row = element("div", { class: "d2-trash-row" });
  row.innerHTML = `${trashRowSelectHtml(entry, "d2-trash-select")}<span class="d2-trash-icon" aria-hidden="true">${trashIcon(entry)}</span>`;
  row.append(
    element("span", { class: "d2-trash-title" }, entry.title),
    element("span", { class: "d2-trash-meta" }, trashOriginWithDate(entry)),
    restoreButton(entry, "d2-trash-restore", t("trash.restoreBtn")),
  );
  return row;
}

/**
 * Unlike the other two rows, shows the type as a word next to the origin; `typeLabel` serves both
 * this pill and the filter.
 */
function buildCard(entry: TrashListItem): HTMLElement {
  const card = element("div", { class: "d4-trash-card" });
  card.innerHTML = trashRowSelectHtml(entry, "d4-trash-select-box");
  const restore = withDesign4Icon(
    restoreButton(entry, "d4-trash-restore-btn", t("trash.restoreBtn")),
    "restore",
  );
  restore.title = t("trash.restoreBtn");
  card.append(
    design4Icon(entry.type === "folder" ? "folder" : "document", "d4-trash-icon-wrap"),
    element(
      "div",
      { class: "d4-trash-card-main" },
      element("div", { class: "d4-trash-card-title" }, entry.title),
      element(
        "div",
        { class: "d4-trash-card-sub" },
        element("span", { class: "d4-dash-cat-pill" }, typeLabel(entry)),
        originLabel(entry),
      ),
    ),
    element("div", { class: "d4-trash-card-actions" }, restore),
  );
  return card;
}

/** The sentence of the other designs, with the former folders in an element of their own. */
function originLabel({ originalRelPath, deletedAt }: TrashListItem): HTMLElement {
  // The text is fetched without a value, so that its placeholder is left to split at.
  // "Ursprünglich in: {origin}" gives "Ursprünglich in: " and an empty rest. Without a placeholder
  // the whole text would stand before the path.
  const [before = "", after = ""] = t("trash.originallyIn").split("{origin}");
  const path = element(
    "span",
    { class: "d4-trash-origin-path" },
    trashOriginLabel(originalRelPath),
  );
  // An entry with an empty deletion date shows its origin only, without the separating dot.
  const date = deletedAt ? ` · ${t("trash.deletedOn", { date: formatDateTime(deletedAt) })}` : "";
  return element("span", { class: "d4-trash-origin-label" }, before, path, after + date);
}

function restoreButton(
  { trashRelPath, title }: TrashListItem,
  className: string,
  label: string,
): HTMLElement {
  // `data-restore` carries the path that the click listener hands on. The label names the entry as
  // well, since the visible text is the same in each row.
  return element(
    "button",
    {
      type: "button",
      class: className,
      "data-restore": trashRelPath,
      "aria-label": `${t("trash.restoreBtn")}: ${title}`,
    },
    label,
  );
}

const trashCountLabel = (count: number): string =>
  countLabel(count, t("trash.entrySingular"), t("trash.entryPlural"));

/**
 * Whatever is not a folder counts as a note.
 */
const typeLabel = ({ type }: TrashListItem): string =>
  t(type === "folder" ? "app.dash.typeFolder" : "app.dash.typeNote");

/** In the designs without drawings of their own. */
const trashIcon = ({ type }: TrashListItem): string => (type === "folder" ? "📁" : "📄");
