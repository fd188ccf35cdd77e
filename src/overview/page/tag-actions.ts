// What can be done with a tag in the whole wiki: rename it, merge it into another one, delete it. All
// notes that carry it change, archived ones too: nothing before a backup was made, and no note that has
// changed since the question was asked.
import {
  backUpFirst,
  hasBackupFolder,
  reportBatch,
  showBatchUndoToast,
  summarizeTagBatchResult,
  summarizeUndoResult,
} from "../../frame/page/dialogs/batches";
import { showConfirmDialog, showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showCategoryPickerModal, showPromptModal } from "../../frame/page/dialogs/prompt-dialog";
import { element } from "../../frame/page/element";
import { showFailure } from "../../frame/page/entry-mutation";
import {
  applyTagOperation,
  collectNotesByTags,
  undoTagOperation,
} from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { oneAtATime } from "../../frame/page/one-at-a-time";
import { refreshAll } from "../../frame/page/refresh";
import { currentSlug, tagRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { t } from "../../i18n/page/i18n";
import type { TagOperation, TagSummary, TagUndoEntry } from "../../wiki/common/batch-records";
import type { TagCloudViewModel } from "../common/tags-data";

/**
 * Builds the three buttons for a tag and carries out what they start. Each press first asks for a
 * backup folder, then collects what its action needs; renaming and merging both end in replaceTag
 * and differ only in how the new name is chosen and in their texts. runTagBatchOperation does the
 * work for all three in a fixed order: find the notes, ask, back up, change, refresh, report. Its
 * answer decides whether the page of the old tag is left.
 */
const { compare } = new Intl.Collator("de");

export interface TagActionsLook {
  /** Classes of the buttons. */
  button: string;
  dangerButton: string;
  /** Ends the ids of the buttons. */
  idEnd: string;
}

interface TagBatchOptions {
  confirmTitle: string;
  confirmMessage: string;
  confirmLabel: string;
  /**
   * Set for deleting only, and handed on to the question.
   */
  danger?: boolean;
  /** Shows that the backup runs. */
  triggerButton?: HTMLButtonElement;
}

export function tagActions(
  tag: string,
  cloud: TagCloudViewModel,
  { button, dangerButton, idEnd }: TagActionsLook,
): HTMLElement {
  // The name goes into the id of the button, so Rename with the ending X gives btnRenameTagX. It
  // also picks the class, as Delete alone gets the one for danger.
  const action = (
    name: "Rename" | "Merge" | "Delete",
    label: string,
    act: (pressed: HTMLButtonElement) => Promise<void>,
  ) => {
    const made = element(
      "button",
      {
        type: "button",
        class: name === "Delete" ? dangerButton : button,
        id: `btn${name}Tag${idEnd}`,
      },
      label,
    );
    // The whole course, dialogs and backup included, runs inside oneAtATime, since act resolves
    // only when everything is over.
    made.addEventListener(
      "click",
      oneAtATime(async () => {
        // Asked before any dialog opens, so that nobody fills in a new name for a change that
        // could not be backed up.
        if (await hasBackupFolder()) await act(made);
      }),
    );
    return made;
  };
  return element(
    "div",
    { class: "tag-actions-row" },
    action("Rename", t("app.tag.rename"), (pressed) => renameTag(tag, pressed)),
    action("Merge", t("app.tag.merge"), (pressed) => mergeTag(tag, cloud, pressed)),
    action("Delete", t("app.tag.delete"), (pressed) => deleteTag(tag, pressed)),
  );
}

async function renameTag(from: string, triggerButton: HTMLButtonElement): Promise<void> {
  const to = await showPromptModal({
    title: t("app.tag.renameTitle"),
    defaultValue: from,
    okLabel: t("app.tag.next"),
  });
  // Null means that the dialog was cancelled. An unchanged name ends here too, before any note is
  // looked up.
  if (to === null || to === from) return;
  await replaceTag(from, to, {
    confirmTitle: t("app.tag.renameConfirmTitle"),
    confirmMessage: t("app.tag.renameConfirmBody", { from, to }),
    confirmLabel: t("app.tag.rename"),
    triggerButton,
  });
}

async function mergeTag(
  from: string,
  { tags }: TagCloudViewModel,
  triggerButton: HTMLButtonElement,
): Promise<void> {
  // A tag cannot be merged into itself. If it is the only one, there is nothing to choose from,
  // and a message says so in place of an empty picker.
  const others = tags.map(({ name }) => name).filter((name) => name !== from);
  if (others.length === 0) {
    await showMessageDialog({
      title: t("app.tag.mergeImpossibleTitle"),
      message: t("app.tag.mergeImpossibleBody", { tag: from }),
    });
    return;
  }
  // The picker is made for categories, so the name of the tag serves as path and label alike.
  // Sorting in place is harmless to the cloud, because filter has made a new array.
  const to = await showCategoryPickerModal(
    others.sort(compare).map((name) => ({ relPath: name, label: name })),
    t("app.tag.mergeTarget", { tag: from }),
  );
  if (to === null) return;
  await replaceTag(from, to, {
    confirmTitle: t("app.tag.mergeConfirmTitle"),
    confirmMessage: t("app.tag.mergeConfirmBody", { from, to }),
    confirmLabel: t("app.tag.merge"),
    triggerButton,
  });
}

/** A tag that takes the name of another one becomes one with it. */
async function replaceTag(from: string, to: string, options: TagBatchOptions): Promise<void> {
  // Merging has no operation of its own: it is a rename to a name that exists already.
  const result = await runTagBatchOperation({ type: "rename", from, to }, options);
  if (result) await leaveTag(from, tagRoute(to));
}

async function deleteTag(tag: string, triggerButton: HTMLButtonElement): Promise<void> {
  const result = await runTagBatchOperation(
    { type: "delete", tag },
    {
      confirmTitle: t("app.tag.deleteConfirmTitle"),
      confirmMessage: t("app.tag.deleteConfirmBody", { tag }),
      confirmLabel: t("app.tag.delete"),
      danger: true,
      triggerButton,
    },
  );
  if (result) await leaveTag(tag, "#tags");
}

/** Who has gone elsewhere while the backup was made stays there. */
async function leaveTag(tag: string, route: string): Promise<void> {
  // Compared only now, after the batch, because the user can have moved on in the meantime.
  if (currentSlug() === `tags/${tag}`) await navigateTo(route);
}

/** Answers nothing when the batch was cancelled, blocked or failed; the user has been told why. */
async function runTagBatchOperation(
  operation: TagOperation,
  { confirmTitle, confirmMessage, confirmLabel, danger, triggerButton }: TagBatchOptions,
): Promise<TagSummary | undefined> {
  const tag = operation.type === "delete" ? operation.tag : operation.from;
  // Makes a handler for catch that shows the error with the fitting fallback text. What
  // showFailure answers takes the place of the result, and the checks after both calls rely on it
  // being empty.
  const failed = (fallback: string) => (error: unknown) =>
    showFailure(t("app.tag.opFailedTitle"), error, fallback);
  // Collected before the question, and the same snapshot goes to applyTagOperation later. The
  // number the user agrees to and the notes that are worked on thus come from one reading.
  // Collecting again after the backup would let in notes that nobody was asked about.
  const snapshot = await collectNotesByTags([tag]).catch(failed(t("app.tag.cannotDetermine")));
  if (!snapshot) return;
  if (snapshot.length === 0) {
    await showMessageDialog({
      title: t("app.tag.noneAffectedTitle"),
      message: t("app.tag.noneAffectedBody"),
    });
    return;
  }
  const affected = t("app.tag.affected", { count: noteCountLabel(snapshot.length) });
  const confirmed = await showConfirmDialog({
    title: confirmTitle,
    message: `${confirmMessage}\n${affected}`,
    confirmLabel,
    ...(danger && { danger }),
  });
  if (!confirmed) return;
  const failureText = (reason: { message: string }) => t("app.tag.backupFailedBody", reason);
  // The last point at which the batch can end without having touched a note. The button is passed
  // along so that it can show the running backup.
  if (!(await backUpFirst(triggerButton, failureText))) return;

  const result = await applyTagOperation(operation, snapshot).catch(
    failed(t("app.tag.cannotPerform")),
  );
  if (!result) return;
  // Comes before the report, so that the page behind the dialog already shows the new state.
  await refreshAll();
  const changed = result.results.filter((note) => note.status === "changed");
  // The way back is offered only if at least one note really changed; with none, the key is
  // missing altogether.
  await reportBatch(result, {
    title: t("app.tag.opDoneTitle"),
    summary: summarizeTagBatchResult(result),
    ...(changed.length > 0 && { showWayBack: () => showTagUndoToast(changed) }),
  });
  return result;
}

/** What is needed for the way back lives as long as the toast. */
function showTagUndoToast(changed: readonly TagUndoEntry[]): void {
  // Takes over just the three fields that undoing needs, so the toast does not hold on to the rest
  // of the results.
  const entries = changed.map(({ relPath, previousTags, tags }) => ({
    relPath,
    previousTags,
    tags,
  }));
  showBatchUndoToast({
    message: t("app.tag.changeDone", { count: noteCountLabel(entries.length) }),
    undo: () => undoTagOperation(entries),
    summarize: summarizeUndoResult,
    failedText: t("app.tag.undoFailedBody"),
  });
}
