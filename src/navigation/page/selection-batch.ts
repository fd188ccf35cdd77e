// Moves, archives or trashes all ticked notes at once. Nothing is changed before a backup was made,
// and a note that has changed since the question was asked is left alone.
import { showsNoteVersion } from "../../editor/page/open-text";
import { collectSubCategories } from "../../frame/page/categories";
import {
  backUpFirst,
  hasBackupFolder,
  reportBatch,
  summarizeSelectionBatchResult,
} from "../../frame/page/dialogs/batches";
import { showConfirmDialog, showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showCategoryPickerModal } from "../../frame/page/dialogs/prompt-dialog";
import { showFailure } from "../../frame/page/entry-mutation";
import {
  applyBatchArchive,
  applyBatchMove,
  applyBatchTrash,
  collectNoteSnapshots,
} from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { oneAtATime } from "../../frame/page/one-at-a-time";
import { changeAroundOpenNote } from "../../frame/page/open-note-batch";
import { refreshAll } from "../../frame/page/refresh";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type {
  ArchiveSummary,
  BatchSnapshotEntry,
  MoveSummary,
  MoveUndo,
  NoteOutcome,
  TrashSummary,
} from "../../wiki/common/batch-records";
import { showBatchMoveUndoToast } from "./move-undo";
import { exitSelectionMode } from "./selection-mode";
import { getSelectedRelPaths } from "./selection-state";

/**
 * Takes the ticked notes through one common procedure, runSelectionBatchOperation, which the three
 * buttons feed with their own texts and their own change. It records the version of each note,
 * asks the user, makes a backup, renews the entry of the open note and only then applies the
 * change. A step that fails or is declined ends the batch before the next one. After the change
 * the page is refreshed, the selection ends if something changed, and a report follows.
 */
type Summary = MoveSummary | ArchiveSummary | TrashSummary;

/**
 * The part that confirm needs; the number of notes is added there.
 */
interface BatchQuestion {
  confirmTitle: string;
  confirmMessage: string;
  confirmLabel: string;
  danger?: boolean;
}

interface BatchOptions<Result extends Summary> extends BatchQuestion {
  /** What was done to the notes, for the summary. */
  changedLabel: string;
  /**
   * Set for trashing: the open note is then held against typing while the change runs.
   */
  isRemoval?: boolean;
  /**
   * Gets the recorded versions and not bare paths, so a note that changed meanwhile can be told
   * apart.
   */
  apply: (snapshot: BatchSnapshotEntry[]) => Promise<Result>;
  /** Shows that the backup runs. */
  triggerButton?: HTMLButtonElement | null;
  /** Offers to take the change back. */
  showWayBack?: (result: Result) => void;
}

async function batchMove(): Promise<void> {
  const count = noteCountLabel(getSelectedRelPaths().length);
  if (getSelectedRelPaths().length === 0) return;
  const targets = collectSubCategories(state.tree);
  // Checked before the picker, which would have nothing to offer.
  if (targets.length === 0) {
    await showMessageDialog({
      title: t("app.batch.moveImpossibleTitle"),
      message: t("app.batch.noTarget"),
    });
    return;
  }
  const chosen = await showCategoryPickerModal(targets, t("app.batch.moveTo", { count }));
  if (chosen === null) return;
  // The question shows the label, such as A / T, while the move itself uses the path A/T. The path
  // stands in when no label is found.
  const target = targets.find(({ relPath }) => relPath === chosen)?.label ?? chosen;
  await runSelectionBatchOperation({
    confirmTitle: t("app.batch.moveConfirmTitle"),
    confirmMessage: t("app.batch.target", { target }),
    confirmLabel: t("app.batch.move"),
    changedLabel: t("app.batch.moved"),
    triggerButton: els.btnBatchMove,
    // The common procedure hands over only the snapshot, so the target is bound here.
    apply: (snapshot) => applyBatchMove(snapshot, chosen),
    // Skipped and failed notes kept their place, so only the changed ones are offered for taking
    // back.
    showWayBack: ({ results }) =>
      showBatchMoveUndoToast(results.filter((note) => note.status === "changed")),
  });
}

async function batchArchive(): Promise<void> {
  await runSelectionBatchOperation({
    confirmTitle: t("app.batch.archiveConfirmTitle"),
    confirmMessage: t("app.batch.archiveConfirmBody"),
    confirmLabel: t("app.batch.archive"),
    changedLabel: t("app.batch.archived"),
    triggerButton: els.btnBatchArchive,
    apply: applyBatchArchive,
  });
}

/**
 * Here danger shapes the question, while isRemoval decides how the open note is treated.
 */
async function batchTrash(): Promise<void> {
  await runSelectionBatchOperation({
    confirmTitle: t("app.batch.trashConfirmTitle"),
    confirmMessage: t("app.batch.trashConfirmBody"),
    confirmLabel: t("app.batch.toTrash"),
    danger: true,
    changedLabel: t("app.batch.trashed"),
    isRemoval: true,
    triggerButton: els.btnBatchDelete,
    apply: applyBatchTrash,
  });
}

/** Answers nothing when the batch was cancelled, blocked or failed; the user has been told why. */
export async function runSelectionBatchOperation<Result extends Summary>(
  options: BatchOptions<Result>,
): Promise<Result | undefined> {
  // Read once, so that the count in the question and the notes of the batch belong together.
  const paths = getSelectedRelPaths();
  if (paths.length === 0) return;
  const failed = (fallback: string) => (error: unknown) =>
    showFailure(t("app.batch.actionFailed"), error, fallback);
  // The versions are recorded before the question, so changes by others after it can be noticed.
  // Nothing moves in this step, hence the open note keeps its path.
  const snapshot = await changeAroundOpenNote({
    relPaths: paths,
    change: () => collectNoteSnapshots(paths),
    placeAfter: (_, openRelPath) => openRelPath,
  }).catch(failed(t("app.batch.cannotDetermine")));
  if (!snapshot || !(await confirm(options, paths.length))) return;
  const failureText = (reason: { message: string }) => t("app.batch.backupFailedBody", reason);
  // Without a backup the batch ends here, before a note was moved, archived or trashed.
  if (!(await backUpFirst(options.triggerButton, failureText))) return;

  const result = await changeAroundOpenNote({
    relPaths: paths,
    isRemoval: options.isRemoval,
    // Renewed inside the change, because the open note is saved by then and its stored version may
    // be newer than the recorded one.
    change: async (openRelPath) => options.apply(await renewSnapshot(snapshot, openRelPath)),
    placeAfter,
  }).catch(failed(t("app.batch.cannotPerform")));
  if (!result) return;
  await refreshAll();
  const { showWayBack, changedLabel } = options;
  const hasChanged = result.changed > 0;
  // When nothing was changed, the ticks stay for another try.
  if (hasChanged) exitSelectionMode();
  // Spreading false adds no property, so a way back is offered only if something changed and the
  // batch has one, which archiving and trashing have not.
  await reportBatch(result, {
    title: t("app.batch.doneTitle"),
    summary: summarizeSelectionBatchResult(result, changedLabel),
    ...(hasChanged && showWayBack && { showWayBack: () => showWayBack(result) }),
  });
  return result;
}

/** Called once, when the page loads. */
export function wireBatchButtons(): void {
  // The three buttons share this one guard, so it works across them and not for each button alone.
  const run = oneAtATime(async (batch: () => Promise<void>) => {
    if (await hasBackupFolder()) await batch();
  });
  els.btnBatchMove.addEventListener("click", () => void run(batchMove));
  els.btnBatchArchive.addEventListener("click", () => void run(batchArchive));
  els.btnBatchDelete.addEventListener("click", () => void run(batchTrash));
}

/**
 * Hides the browser's own confirm in this module. Unlike that one it answers with a promise, so it
 * has to be awaited: a promise by itself would count as yes.
 */
function confirm(
  { confirmTitle, confirmMessage, confirmLabel, danger }: BatchQuestion,
  count: number,
): Promise<boolean> {
  const selected = t("app.batch.selectedCount", { count: noteCountLabel(count) });
  return showConfirmDialog({
    title: confirmTitle,
    message: `${confirmMessage}\n${selected}`,
    confirmLabel,
    danger,
  });
}

/** The page is free while the backup runs: what was typed since then is no change by others. */
async function renewSnapshot(
  snapshot: BatchSnapshotEntry[],
  openRelPath: string | null,
): Promise<BatchSnapshotEntry[]> {
  // Without an open note nothing was typed here, so the recorded versions stand.
  if (openRelPath === null) return snapshot;
  const [current] = await collectNoteSnapshots([openRelPath]);
  // The newer version is accepted only if it is the one the page shows. If it came from elsewhere,
  // the old entry stays, and the note counts as changed since the question.
  if (!current?.bodyVersion || !showsNoteVersion(openRelPath, current.bodyVersion)) return snapshot;
  // Exchanges one entry, for example v1 for v2 of A/S/1.md; the others keep the version from
  // before the question.
  return snapshot.map((entry) => (entry.relPath === openRelPath ? current : entry));
}

/** Null for a note that was archived or trashed. */
function placeAfter({ results }: Summary, openRelPath: string): string | null {
  // The type adds an optional newRelPath, which not each kind of summary has.
  const outcome: (NoteOutcome<string> & Partial<MoveUndo>) | undefined = results.find(
    ({ relPath }) => relPath === openRelPath,
  );
  // A move to A/T/1.md answers that path, and a change without a new path answers null. A note
  // that was skipped, failed or is not in the results stays where it was.
  return outcome?.status === "changed" ? (outcome.newRelPath ?? null) : openRelPath;
}
