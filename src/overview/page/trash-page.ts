// The trash, as far as the designs share it: reads it, draws it in the look of a design, restores
// entries and empties it.
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { currentSlug } from "../../frame/page/current-route";
import { showConfirmDialog } from "../../frame/page/dialog";
import { element } from "../../frame/page/element";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { showFailure } from "../../frame/page/failure-dialog";
import {
  emptyTrash,
  getTrash,
  openTrashFolder,
  restoreFromTrash,
} from "../../frame/page/filesystem";
import { refreshAll, updateTrashBadge } from "../../frame/page/refresh";
import { currentRender, render } from "../../frame/page/render";
import { showQuickFeedback } from "../../frame/page/toast";
import { t } from "../../i18n/page/i18n";
import type { TrashListItem } from "../../wiki/common/trash-records";
import { buildTrashViewModel } from "../common/trash-data";
import { replaceContent, whileDisabled } from "./replace-content";
import { trashOriginLabel } from "./row-texts";
import { fillTrashList } from "./trash-list";

export interface TrashLook {
  /** Classes of the page and of its list. */
  page: string;
  list: string;
  /** Everything above the list, or all there is to see of an empty trash. */
  buildHead(count: number): HTMLElement[];
  buildRow(entry: TrashListItem): HTMLElement;
}

let shown: { page: HTMLElement; state: string } | null = null;

export async function drawTrash(look: TrashLook): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("trash.title"));
  setActiveNav();
  const content = await getTrash().then(
    (items) => {
      const { totalCount, entries } = buildTrashViewModel(items);
      return { head: look.buildHead(totalCount), entries };
    },
    (error: unknown) => ({ head: unreadable(error), entries: [] }),
  );
  if (!isCurrent()) return;

  const page = element("div", { class: look.page }, ...content.head);
  // The page is drawn again whenever the window gets the focus: that must not take the ticks away.
  const state = page.outerHTML + JSON.stringify(content.entries);
  if (shown?.page.isConnected && shown.state === state) return;
  shown = { page, state };
  if (content.entries.length === 0) {
    replaceContent(page);
    page
      .querySelector("#btnOpenTrashFolder")
      ?.addEventListener("click", () => void openTrashFolder().catch(reportClosedFolder));
    return;
  }
  const { entries } = content;
  const listEl = element("div", { class: look.list, id: "trashList" });
  listEl.addEventListener("click", ({ target }) => {
    const button = (target as Element).closest<HTMLButtonElement>("[data-restore]");
    if (button) void restoreByButton(button, entries);
  });
  page.append(listEl);
  replaceContent(page, () =>
    fillTrashList({ listEl, entries, buildRow: look.buildRow, rerender: redraw }),
  );
  page.querySelector("#btnEmptyTrash")?.addEventListener("click", () => void askToEmpty());
}

/** Answers whether it worked; the user is told in either case. */
export async function restoreTrashEntry(
  trashRelPath: string,
  entries: readonly TrashListItem[],
): Promise<boolean> {
  try {
    await restoreFromTrash(trashRelPath);
  } catch (error) {
    await showFailure(t("trash.restoreFailedTitle"), error, t("trash.restoreFailedMsg"));
    return false;
  }
  await refreshAll();
  const entry = entries.find((one) => one.trashRelPath === trashRelPath);
  if (entry) {
    const origin = trashOriginLabel(entry.originalRelPath);
    showQuickFeedback(t("trash.restoredFeedback", { title: entry.title, origin }));
  }
  return true;
}

async function restoreByButton(
  button: HTMLButtonElement,
  entries: readonly TrashListItem[],
): Promise<void> {
  const name = button.dataset.restore ?? "";
  // What could not be restored may have left the trash by another way.
  if (!(await whileDisabled(button, () => restoreTrashEntry(name, entries)))) await redraw();
}

async function askToEmpty(): Promise<void> {
  const confirmed = await showConfirmDialog({
    title: t("trash.emptyConfirmTitle"),
    message: t("trash.emptyConfirmMsg"),
    confirmLabel: t("trash.deletePermanentlyBtn"),
    danger: true,
  });
  if (!confirmed) return;
  await emptyTrash().catch((error) =>
    showFailure(t("app.trash.deleteFailedTitle"), error, t("app.trash.deleteFailedBody")),
  );
  await redraw();
}

/** Another page may be shown by now. */
async function redraw(): Promise<void> {
  await Promise.all([updateTrashBadge(), currentSlug() === "trash" && render()]);
}

const reportClosedFolder = (error: unknown) => showFailure(t("trash.openFolderFailed"), error);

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
