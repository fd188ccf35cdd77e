// Decides whether the current route may be left. It saves the open note, and asks before anything
// unsaved is given up. What is given up stays in place until the route or the wiki really changes.
import { vrelkaAPI } from "../../../bridge/page/api";
import {
  closeEditor,
  forgetUnsaved,
  getEditorGeneration,
  getOpenNoteIdentity,
  getSaveError,
  handOverUnsaved,
  isDirty,
  isSameOpenNoteIdentity,
  saveUntilClean,
} from "../../../editor/page/open-text";
import { t } from "../../../i18n/page/i18n";
import { showChoiceDialog, showConfirmDialog } from "../dialogs/dialog";
import {
  entryPathMutation,
  isMissingEntryError,
  readableIpcErrorMessage,
  titleOfNote,
} from "../entry-mutation";
import { features } from "../features";
import { storeTypedField } from "../focus";
import { els, setIncomingNoteDraft } from "../state";
import { shownDraft, shownDraftId } from "./route";

interface LeaveOptions {
  /** Whether the order that asked still belongs to what the page shows; false refuses. */
  guard?: () => boolean;
}

/** What is typed into a dialog and not yet applied. */
interface DialogWork {
  hasChanges: () => boolean;
  /** Asks about changes. Completes with whether the dialog has closed. */
  leave: () => Promise<boolean>;
}

const always = () => true;

const unfinished = new Set<Promise<unknown>>();
const openDialogWork = new Set<DialogWork>();
/** What is typed for notes that aren't open yet, and when it stands there. */
const typedAhead = new Map<() => boolean, Promise<void>>();
let activeLeaveCheck: Promise<boolean> | null = null;
/** Set after the user agreed to lose work: whether that work is still exactly what is open. */
let isGivenUp: (() => boolean) | null = null;

let blockedQuitInProgress = false;

/**
 * For everything that leaves the page's work and can still be cancelled or fail afterwards: opening
 * another wiki, creating a note. `leave` runs only when the route may be left, and answers whether
 * it really was; if not, the work is where it was, and the next order to leave asks again.
 */
export async function leaveCurrentRoute(
  leave: () => Promise<boolean>,
  options: LeaveOptions = {},
): Promise<boolean> {
  if (!(await canLeaveCurrentRoute(options))) return false;
  let left = false;
  try {
    left = await leave();
  } finally {
    if (!left) keepWork();
  }
  return left;
}

/** For work on the shown note that takes a while: leaving the note and closing the window wait for it. */
export async function finishBeforeLeaving<Result>(work: Promise<Result>): Promise<Result> {
  unfinished.add(work);
  try {
    return await work;
  } finally {
    unfinished.delete(work);
  }
}

/** Leaving the route and closing the window ask for it too, until the answered function is called. */
export function guardDialogWork(work: DialogWork): () => void {
  openDialogWork.add(work);
  return () => openDialogWork.delete(work);
}

/**
 * The window closes, and another wiki opens, only once what is typed ahead stands in its note: call the
 * answered function then.
 */
export function guardTypedAhead(hasText: () => boolean): () => void {
  let resolve = () => {};
  typedAhead.set(
    hasText,
    new Promise((stands) => {
      resolve = stands;
    }),
  );
  return () => {
    typedAhead.delete(hasText);
    resolve();
  };
}

export async function whenTypedStands(): Promise<void> {
  for (const [hasText, stands] of typedAhead) if (hasText()) await stands;
}

/** The check alone, for the router: it leaves at once or calls `keepWork`. */
export async function canLeaveCurrentRoute({
  guard = always,
}: LeaveOptions = {}): Promise<boolean> {
  storeTypedField(els.contentScroll);
  await entryPathMutation;
  await Promise.allSettled(unfinished);
  while (activeLeaveCheck) {
    if (!(await activeLeaveCheck) || !guard()) return false;
    if (!holdsUnsavedNote()) return true;
  }
  activeLeaveCheck = checkLeaving(guard);
  try {
    return await activeLeaveCheck;
  } finally {
    activeLeaveCheck = null;
  }
}

/** The route was not left after all. */
export function keepWork(): void {
  if (isGivenUp) void handOverUnsaved();
  isGivenUp = null;
}

/** The route is being left: closes what the next view would not replace by itself. */
export function releaseWork(): void {
  const leavesDraft = shownDraft() !== null;
  if (leavesDraft || isGivenUp?.()) closeEditor();
  if (leavesDraft) setIncomingNoteDraft(null);
  isGivenUp = null;
}

/** Whether something would be lost if the page were unloaded now. */
export function holdsUnsavedWork(): boolean {
  if (entryPathMutation || unfinished.size > 0) return true;
  if ([...openDialogWork].some((work) => work.hasChanges())) return true;
  return (isDirty() || shownDraft()?.hasUnsavedChanges === true) && !isGivenUp?.();
}

function holdsUnsavedNote(): boolean {
  return getOpenNoteIdentity() !== null && isDirty() && !isGivenUp?.();
}

async function checkLeaving(guard: () => boolean): Promise<boolean> {
  if (!guard()) return false;
  for (const work of openDialogWork) if (!(await work.leave())) return false;
  if (shownDraftId() !== null) return mayLeaveDraft();
  if (!holdsUnsavedNote()) return true;
  if (await saveUntilClean()) return true;
  return guard() && resolveUnsavableOpenNote(guard);
}

async function mayLeaveDraft(): Promise<boolean> {
  const draft = shownDraft();
  if (!draft?.hasUnsavedChanges || isGivenUp?.()) return true;
  const generation = getEditorGeneration();
  const isSameDraft = () => shownDraft() === draft && getEditorGeneration() === generation;
  const discard = await showConfirmDialog({
    title: t("app.ed.leaveDraftTitle"),
    message: t("app.ed.discardDraft"),
    confirmLabel: t("app.ed.leaveDraftDiscard"),
    cancelLabel: t("app.ed.leaveDraftStay"),
    danger: true,
  });
  if (!discard || !isSameDraft()) return false;
  isGivenUp = isSameDraft;
  forgetUnsaved();
  return true;
}

async function resolveUnsavableOpenNote(guard: () => boolean): Promise<boolean> {
  const identity = getOpenNoteIdentity();
  if (!identity || !isDirty()) return true;
  const failure = getSaveError();
  const isSameNote = () => isSameOpenNoteIdentity(getOpenNoteIdentity(), identity);
  const choice = await showChoiceDialog({
    title: t("app.ed.saveFailedTitle"),
    message: t("app.ed.saveFailedBody", {
      title: titleOfNote(identity.relPath),
      reason: readableIpcErrorMessage(failure) || t("app.ed.errorUnknown"),
    }),
    choices: [
      { value: "cancel", label: t("app.ed.stayHere") },
      { value: "discard", label: t("app.ed.discardChanges"), look: "danger" },
      {
        value: "save",
        label: t(isMissingEntryError(failure) ? "app.ed.writeAgain" : "app.ed.saveAsCopy"),
        look: "primary",
      },
    ],
  });
  if (choice === "cancel") return false;
  // It may have been saved by itself while the user thought.
  if (!isDirty()) return guard();
  if (choice === "save") {
    if (!(await features.note.saveTextElsewhere())) return false;
    if (!isDirty()) return true;
  }
  // The user decided about exactly this text: a rebuilt editor or newer changes were never asked for.
  if (!isSameNote() || !guard()) return false;
  isGivenUp = isSameNote;
  forgetUnsaved();
  return true;
}

export function guardUnloading(): void {
  window.addEventListener("beforeunload", (event) => {
    storeTypedField();
    const isTypedAhead = [...typedAhead.keys()].some((hasText) => hasText());
    if (!isTypedAhead && !holdsUnsavedWork()) return;
    event.preventDefault();
    event.returnValue = "";
  });
  vrelkaAPI.windowControls.onUnsavedChangesBlockedQuit(() => void resolveBlockedQuit());
}

/** The back end waits in its quitting state: it is told to go on or to stay. */
async function resolveBlockedQuit(): Promise<void> {
  if (blockedQuitInProgress) return;
  blockedQuitInProgress = true;
  try {
    await whenTypedStands();
    const closes = await leaveCurrentRoute(async () => {
      await vrelkaAPI.windowControls.close();
      return true;
    });
    if (!closes) await vrelkaAPI.windowControls.cancelQuit();
  } finally {
    blockedQuitInProgress = false;
  }
}
