// Opens another wiki in this window: a known one, or the one in a folder that the user chooses.
// Until the back end has really switched, everything stays as it is, unsaved work included.

import { vrelkaAPI } from "../../bridge/page/api";
import { showConfirmDialog, showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showFailure } from "../../frame/page/entry-mutation";
import { isPageLocked } from "../../frame/page/page-lock";
import { leaveCurrentRoute, whenTypedStands } from "../../frame/page/routes/leave-guard";
import { t } from "../../i18n/page/i18n";
import type { FolderInspection, KnownWikiView } from "../../wiki/common/known-wiki-records";

/**
 * Passes requests for another wiki through leaveForWiki, which admits one at a time and hands the
 * actual opening to leaveCurrentRoute as a callback. That callback answers true when another wiki
 * opens, and false after a cancelled choice, an unreachable wiki or a folder without one. Errors
 * thrown on the way end in one failure dialog. Taking a wiki off the list works apart from this,
 * though an unreachable wiki leads to it.
 */
let openProjectRequestPending = false;

export async function switchToKnownWiki(wiki: KnownWikiView): Promise<void> {
  if (wiki.isCurrent) return;
  await leaveForWiki(() => switchTo(wiki), t("app.wiki.switchFailed"));
}

export async function handleMenuOpenProjectRequest(): Promise<void> {
  await leaveForWiki(openChosenFolder, t("app.wiki.folderNoWiki"));
}

/** Takes the wiki off the list; its folder is never touched. */
export async function forgetKnownWiki(
  wiki: KnownWikiView,
  { confirmed = false } = {},
): Promise<void> {
  // The open wiki cannot be taken off the list, and a locked page ignores the call without a word,
  // even when confirmed is set.
  if (wiki.isCurrent || isPageLocked()) return;
  const isWanted =
    confirmed ||
    (await showConfirmDialog({
      title: t("app.wiki.forgetTitle"),
      message: t("app.wiki.forgetBody", { name: wiki.name }),
      confirmLabel: t("app.wiki.remove"),
      cancelLabel: t("app.cancel"),
    }));
  if (!isWanted) return;
  try {
    const answer = await vrelkaAPI.knownProjects.forget(wiki.path);
    // A refusal comes as an answer and not as a rejection; throwing brings both into the same
    // dialog.
    if (!answer.ok) throw new Error(answer.message);
  } catch (error) {
    await showFailure(t("app.wiki.notPossible"), error, t("app.wiki.forgetFailed"));
  }
}

/** `open` answers whether another wiki opens: the window then loads anew. */
async function leaveForWiki(open: () => Promise<boolean>, failure: string): Promise<void> {
  if (openProjectRequestPending || isPageLocked()) return;
  // Set before the first await, so no second request slips in between. Such a request is dropped,
  // not queued.
  openProjectRequestPending = true;
  try {
    await whenTypedStands();
    // Handed over and not called here: unsaved work may be given up only if open answers true.
    await leaveCurrentRoute(open);
  } catch (error) {
    await showFailure(t("app.wiki.openFailedTitle"), error, failure);
  } finally {
    // Runs after a failure too; otherwise one error would block later requests until the page
    // loads anew.
    openProjectRequestPending = false;
  }
}

async function switchTo(wiki: KnownWikiView): Promise<boolean> {
  const answer = await vrelkaAPI.knownProjects.switchTo(wiki.path);
  // An answer that is ok but unchanged gives false, because no other wiki opens and the page has
  // to stay as it is.
  if (answer.ok) return !answer.unchanged;
  // This reason counts as a failure and is reported by leaveForWiki. Others, such as "missing",
  // lead to the offer to forget the wiki.
  if (answer.reason === "unknown") throw new Error(answer.message);
  await offerForgetUnreachableWiki(wiki, answer.message);
  return false;
}

async function offerForgetUnreachableWiki(wiki: KnownWikiView, message: string): Promise<void> {
  const forget = await showConfirmDialog({
    title: t("app.wiki.unreachableTitle"),
    message: t("app.wiki.offerForget", {
      message: message || t("app.wiki.notFound"),
      name: wiki.name,
    }),
    confirmLabel: t("app.wiki.forgetFromList"),
    cancelLabel: t("app.wiki.keepInList"),
  });
  // The user has just agreed, so the question in forgetKnownWiki is skipped.
  if (forget) await forgetKnownWiki(wiki, { confirmed: true });
}

async function openChosenFolder(): Promise<boolean> {
  const folder = await vrelkaAPI.selectDirectory();
  // No folder was chosen, so the page stays and nothing is said.
  if (!folder) return false;
  const inspected = await vrelkaAPI.knownProjects.inspectFolder(folder);
  if (inspected.status === "wiki") {
    // A rejection passes on to leaveForWiki, so true is answered only after the opening has
    // succeeded.
    await vrelkaAPI.openExistingProject(folder);
    return true;
  }
  if (inspected.status === "no-wiki") {
    await offerNewWikiInFolder(inspected);
  } else {
    const message = inspected.message || t("app.wiki.noneInFolder");
    await showMessageDialog({
      title: t("app.wiki.openFailedTitle"),
      message: t("app.wiki.currentStaysOpen", { message }),
    });
  }
  // False even when a new wiki was made, since this window keeps its own.
  return false;
}

/** The set-up window makes the wiki; the open one stays until that has finished. */
async function offerNewWikiInFolder(
  inspected: Extract<FolderInspection, { status: "no-wiki" }>,
): Promise<void> {
  const { path, message, writable, entryCount } = inspected;
  // Creating a wiki needs a writable folder, so here the user only gets the message.
  if (!writable) {
    await showMessageDialog({ title: t("app.wiki.noWikiTitle"), message });
    return;
  }
  // With 3 entries in the folder the text adds that existing files are kept; with 0 that part
  // stays empty.
  const create = await showConfirmDialog({
    title: t("app.wiki.noWikiYetTitle"),
    message: t("app.wiki.offerCreate", {
      message,
      files: entryCount ? t("app.wiki.existingFilesKept") : "",
    }),
    confirmLabel: t("app.wiki.createNew"),
    cancelLabel: t("app.cancel"),
  });
  if (!create) return;
  const answer = await vrelkaAPI.knownProjects.createInFolder(path);
  if (answer.ok) return;
  await showMessageDialog({
    title: t("app.wiki.cannotCreateTitle"),
    message: answer.message || t("app.wiki.wizardFailed"),
  });
}
