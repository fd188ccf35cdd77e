// The one place to set up the sync, to run it and to decide its conflicts.

import { afterNextFrame } from "../../basics/common/steps";
import { vrelkaAPI } from "../../bridge/page/api";
import { writingPause } from "../../frame/page/attention";
import {
  closeManagedDialogs,
  dialogButton,
  manageModalDialog,
  showConfirmDialog,
} from "../../frame/page/dialogs/dialog";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { formatRelativeTime } from "../../frame/page/format";
import { adoptConfig, wikiSetting } from "../../frame/page/live-config";
import { isPageLocked } from "../../frame/page/page-lock";
import { refreshAll } from "../../frame/page/refresh";
import { t } from "../../i18n/page/i18n";
import type {
  MissingDecision,
  SyncConflict,
  SyncCredentials,
  SyncResult,
  SyncSettings,
  SyncStatus,
} from "../common/records";
import { wirePassword } from "./stored-password";
import { countDecidable, inTurn, renderConflicts } from "./sync-conflicts";
import { createSyncForm, fillIntervals, type SyncForm } from "./sync-form";
import { wireSyncHistory } from "./sync-history";
import { onSyncStatus, syncProgressText } from "./sync-indicators";

/** A decision is the user's, about what both sides have changed or one has lost. */
type StatusKind = "pending" | "ok" | "decision" | "error";

/**
 * `setStatus` looks up each `StatusKind` here, so a new kind needs an entry. The look `idle` is
 * not among them, as `showIdle` writes it by itself.
 */
const PILLS = {
  pending: "app.sy.connecting",
  ok: "app.ui.syncPillOk",
  decision: "app.ui.syncPillDecision",
  error: "app.ui.syncPillError",
} as const;

/**
 * When this time is over, `known` is null and the dialog opens with its setup part unfolded, as if
 * no password were stored.
 */
const KEYCHAIN_PATIENCE_MS = 100;

/** The question about the first sync comes once, until the page loads again. */
let syncConfirmedThisSession = false;

/**
 * Builds and fills the form while it is still detached, then shows it, wires it, and at last asks
 * how the latest sync ended. The promise resolves after that status has been shown. Each await
 * gives the page time to change, which is why the lock and other open dialogs are checked again
 * before the form is appended.
 */
export async function openSyncSettingsModal(): Promise<void> {
  if (isPageLocked()) return;
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });
  // A failed read becomes null, so this promise can be used twice without further handling: in the
  // race below, and by `wirePassword`, which gets the promise itself and so also an answer that
  // comes after the race.
  const view = vrelkaAPI.syncApi.getSettings().then(
    (answer) => {
      // Adopted before the answer is passed on, so that `wikiSetting` below reads the fresh config
      // if the answer came in time.
      adoptConfig(answer.config);
      return answer;
    },
    (error) => {
      console.error("[Vrelka Wiki] Sync-Einstellungen konnten nicht gelesen werden:", error);
      return null;
    },
  );
  // A keychain that hangs holds up nothing but what depends on it.
  const known = await Promise.race([view, pause(KEYCHAIN_PATIENCE_MS)]);
  const form = createSyncForm();
  // The fields are filled from the page's config and not from `known`, so they have their values
  // even when the answer is late.
  const { url, username, allowSelfSignedCertificate, autoSync }: SyncSettings = wikiSetting("sync");
  form.url.value = url ?? "";
  form.user.value = username ?? "";
  form.selfSigned.input.checked = allowSelfSignedCertificate === true;
  // A missing or unreadable interval gives NaN, and that or 0 becomes undefined, for which
  // `fillIntervals` takes its default.
  fillIntervals(form.interval, Number(autoSync?.intervalMinutes) || undefined);
  // Who has set it up comes to synchronise.
  form.setup.open = !isComplete(form) || !known?.hasSavedPassword;
  const maybePersistPassword = wirePassword(form, view, autoSync?.enabled === true);
  // The frame that shows the dialog has enough to lay out.
  await new Promise<void>(afterNextFrame);
  await writingPause();
  if (isPageLocked()) return;
  // A second click may have been faster than the answer.
  closeManagedDialogs(".sync-overlay", { restoreFocus: false });
  // Only an element in the document can take the focus, so this comes before `wireClosing`, which
  // names the initial one.
  document.body.append(form.overlay);

  wireFields(form);
  wireClosing(form);
  const refreshHistory = wireSyncHistory(form.historyToggle, form.history);
  const own: OwnWork = { isRunning: false };
  const synchronise = wireActions(form, own, maybePersistPassword, refreshHistory);
  // Progress is shown for any run. Beyond that, a run of the dialog's own reports its end through
  // `act`, and the status is ignored meanwhile. For a foreign run, the status that ends it is no
  // longer running itself, but the buttons are still busy from the one before, so `isBusy` lets it
  // through. An idle status that follows nothing leaves the line as it is.
  const follow = (status: SyncStatus) => {
    if (status.progress) setStatus(form, syncProgressText(status.progress), "pending");
    if (own.isRunning) return;
    // The automatic sync, or what was started before the dialog was closed and opened again.
    if (isRunning(status) || isBusy(form)) showStatus(form, status, synchronise);
  };
  // The listener removes itself at the first status after the dialog has left the document, so
  // closing needs no step for it.
  const unfollow = onSyncStatus((status) => {
    if (form.overlay.isConnected) follow(status);
    else unfollow();
  });
  // It only informs: without an answer the dialog works all the same.
  const status = await vrelkaAPI.syncApi.getStatus().catch(() => null);
  // The user may have started something meanwhile.
  if (status && form.status.hidden) showStatus(form, status, synchronise);
}

/** What the dialog itself has started. It tells how that ended. */
interface OwnWork {
  /**
   * `act` sets it before its first await and clears it after the result is shown. `follow` reads
   * it to keep the two from writing over each other.
   */
  isRunning: boolean;
}

/**
 * The third argument of `setTimeout` is handed to `resolve`, so the promise answers null, just
 * like a failed read of the settings.
 */
function pause(time: number): Promise<null> {
  return new Promise((resolve) => setTimeout(resolve, time, null));
}

/**
 * An empty text hides the line, while the pill still takes the kind. Whether the line is hidden
 * also tells the opening code if anything has been reported yet.
 */
function setStatus(form: SyncForm, text: string, kind: StatusKind): void {
  form.status.textContent = text;
  form.status.hidden = text === "";
  form.status.dataset.kind = kind;
  form.pill.textContent = t(PILLS[kind]);
  form.pill.dataset.kind = kind;
}

/** The buttons keep the focus meanwhile, and do nothing. */
function setBusy(form: SyncForm, isBusy: boolean): void {
  // Busy is kept apart from `disabled`, which `wireFields` uses for missing entries. Neither state
  // can undo the other.
  for (const button of [form.test, form.upload, form.syncAll]) {
    button.setAttribute("aria-disabled", String(isBusy));
  }
}

/**
 * `setBusy` treats the three buttons alike, so one of them is enough. A new form has no such
 * attribute and counts as not busy.
 */
function isBusy(form: SyncForm): boolean {
  return form.syncAll.getAttribute("aria-disabled") === "true";
}

/**
 * The credentials are passed as a function, so a decision uses what the fields hold when it is
 * made. With two conflicts, settling one leaves 1 and keeps asking for a decision, and settling
 * the other leaves 0 and turns the pill to success.
 */
function showConflicts(form: SyncForm, conflicts: readonly SyncConflict[]): void {
  renderConflicts(form.conflicts, conflicts, {
    currentCredentials: () => currentCredentials(form),
    onSettled: (left) =>
      left > 0
        ? setStatus(form, t("app.sy.unresolved", { count: left }), "decision")
        : setStatus(form, t("app.sy.allResolved"), "ok"),
  });
}

/** The card of a dialog in which nothing has happened since the last key. */
function showIdle(form: SyncForm): void {
  const isReady = isComplete(form);
  form.pill.textContent = t(isReady ? "statusbar.ready" : "settingsWin.sync.notConfigured");
  form.pill.dataset.kind = isReady ? "ok" : "idle";
}

/**
 * Typing an address or a user decides anew whether the buttons are usable and takes the pill back
 * from the last result to the idle look. The password has no part in this, because a stored one
 * may do.
 */
function wireFields(form: SyncForm): void {
  const refreshRequiredFields = () => {
    for (const button of [form.test, form.upload, form.syncAll]) {
      button.disabled = !isComplete(form);
    }
    showIdle(form);
  };
  for (const field of [form.url, form.user]) {
    field.addEventListener("input", refreshRequiredFields);
  }
  // The values set by the opening code fired no event, so the first state has to be drawn by hand.
  // The same goes for the certificate warning below.
  refreshRequiredFields();
  const refreshCertWarning = () => {
    form.certWarning.hidden = !form.selfSigned.input.checked;
  };
  form.selfSigned.input.addEventListener("change", refreshCertWarning);
  refreshCertWarning();
}

/**
 * Closing first saves the address, the user and the certificate choice. If that fails, the first
 * attempt shows the reason and stays open, and a second failing attempt closes all the same, so a
 * config that can't be written doesn't lock the user in.
 */
function wireClosing(form: SyncForm): void {
  let closeAttemptFailed = false;
  const persistAndClose = async () => {
    try {
      await persistUrlAndUser(form);
    } catch (error) {
      console.error("Sync-Einstellungen konnten nicht gespeichert werden:", error);
      if (!closeAttemptFailed) {
        closeAttemptFailed = true;
        setStatus(form, `${readableIpcErrorMessage(error)} ${t("app.sy.closeAgain")}`, "error");
        return;
      }
    }
    // Reached after a successful save and after a repeated failure. `dialog` is declared below,
    // which works because this runs only on a later request to close.
    dialog.destroy();
  };
  const dialog = manageModalDialog({
    overlay: form.overlay,
    dialog: form.dialog,
    initialFocus: form.close,
    closeOnBackdrop: false,
    enterActivatesPrimary: false,
    // Both ways to close go through `persistAndClose`, so neither skips the save.
    onRequestClose: () => void persistAndClose(),
  });
  form.close.addEventListener("click", () => void persistAndClose());
}

function wireActions(
  form: SyncForm,
  own: OwnWork,
  maybePersistPassword: () => Promise<void>,
  refreshHistory: () => Promise<void>,
): Synchronise {
  const { syncApi } = vrelkaAPI;
  const credentials = () => currentCredentials(form);

  /** `request` answers what the status line says in the end. */
  const act = async (pending: string, request: () => Promise<[string, StatusKind]>) => {
    form.retryRow.hidden = true;
    setStatus(form, pending, "pending");
    own.isRunning = true;
    setBusy(form, true);
    try {
      // The settings are saved first, and if that throws, the request is not sent at all.
      await persistUrlAndUser(form);
      setStatus(form, ...(await request()));
    } catch (error) {
      // The error ends here as text, so `act` doesn't reject. The two lines below are thus reached
      // after a failure as well, and `synchronise` goes on to ask for the status.
      setStatus(form, readableIpcErrorMessage(error), "error");
    }
    own.isRunning = false;
    setBusy(form, false);
  };
  /** A transfer that breaks off is finished by the automatic sync, which needs what the server accepts. */
  const keepPassword = () => {
    // An empty field has nothing new to store, and without the switch nothing may be kept.
    if (!form.password.value || !form.remember.input.checked) return;
    // Runs beside the transfer without being awaited. A refusal is swallowed, since the transfer
    // reports its own failure, and the password is then not stored.
    syncApi
      .testConnection(credentials())
      .then(maybePersistPassword)
      .catch(() => {});
  };
  const onPress = (button: HTMLButtonElement, work: () => Promise<void>) =>
    button.addEventListener("click", () => {
      // Checked at the moment of the click, as `aria-disabled` alone doesn't stop a button from
      // firing.
      if (!isBusy(form)) void work();
    });

  onPress(form.test, () =>
    act(t("app.sy.connecting"), async () => {
      await syncApi.testConnection(credentials());
      // A refused connection throws on the line above, so only a password that has passed the test
      // gets here.
      await maybePersistPassword();
      return [t("app.sy.connected"), "ok"];
    }),
  );

  onPress(form.upload, async () => {
    const confirmed = await showConfirmDialog({
      title: t("app.sy.uploadTitleConfirm"),
      message: t("app.sy.uploadConfirmBody"),
      confirmLabel: t("app.sy.uploadConfirm"),
      danger: true,
    });
    // An automatic sync may have started while the question was open.
    if (!confirmed || isBusy(form)) return;
    await act(t("app.sy.uploading"), async () => {
      keepPassword();
      const { uploaded } = await inTurn(() => syncApi.uploadAll(credentials()));
      await maybePersistPassword();
      return [t("app.ui.syncUploaded", { count: uploaded }), "ok"];
    });
  });

  const synchronise = async (missingFiles?: MissingDecision) => {
    // Clears the conflicts of the run before, so that no outdated choice can be pressed while this
    // one works.
    showConflicts(form, []);
    await act(t("app.sy.syncing"), async () => {
      // Built before the transfer is requested, so later typing doesn't change it. Without a
      // decision the spread adds nothing, and the request has no `missingFiles` key.
      const request = { ...credentials(), ...(missingFiles && { missingFiles }) };
      keepPassword();
      const result = await inTurn(() => syncApi.syncAll(request));
      // The conflicts are there, whatever becomes of the password.
      showConflicts(form, result.conflicts);
      await maybePersistPassword();
      form.setup.open = false;
      await refreshAll();
      return summaryOf(result);
    });
    // `act` knows only how its own call ended, and the statuses sent meanwhile were ignored.
    // Asking again tells whether the failure needs a decision or another password. If this fails
    // too, the message of `act` stands.
    const status = await syncApi.getStatus().catch(() => null);
    if (status?.missingFiles) offerDecision(form, synchronise);
    else if (status?.needsPassword) askForPassword(form);
    await refreshHistory();
    revealChoices(form);
  };
  onPress(form.syncAll, async () => {
    // `||=` asks only while the flag is false. Cancelling stores false, so the next click asks
    // again, and confirming spares the question from then on.
    syncConfirmedThisSession ||= await showConfirmDialog({
      title: t("app.sy.syncTitleConfirm"),
      message: t("app.sy.syncConfirmBody"),
      confirmLabel: t("app.sy.syncConfirm"),
    });
    if (syncConfirmedThisSession && !isBusy(form)) await synchronise();
  });
  return synchronise;
}

/**
 * Called without an argument for an ordinary sync, and with the user's answer from the buttons of
 * `offerDecision`.
 */
type Synchronise = (missingFiles?: MissingDecision) => Promise<void>;

/** Most of the wiki is missing on the server. */
function offerDecision(form: SyncForm, synchronise: Synchronise): void {
  const trash = dialogButton("trash-missing", t("app.sy.trashMissing"));
  trash.addEventListener("click", () => void synchronise("trash"));
  const restore = dialogButton("restore-missing", t("app.sy.restoreMissing"));
  restore.addEventListener("click", () => void synchronise("restore"));
  // Keeps the text and changes only its kind, for example from `error` to `decision`. Callers
  // therefore have to write the message first.
  setStatus(form, form.status.textContent ?? "", "decision");
  // Replaces whatever was offered before, so a retry button and these choices never stand side by
  // side.
  form.retryRow.replaceChildren(trash, restore);
  form.retryRow.hidden = false;
}

/**
 * For 2 uploaded, 0 downloaded, 5 skipped, 0 deleted here and 1 deleted remotely, the sentence has
 * four parts: the first three always, a deletion only if there was one. The kind follows the
 * conflicts: one that can be decided asks for a decision, others alone make it an error, and none
 * makes it a success.
 */
function summaryOf(result: SyncResult): [string, StatusKind] {
  const { uploaded, downloaded, skipped, deletedLocal, deletedRemote, conflicts } = result;
  const parts = [
    t("app.sy.partUploaded", { count: uploaded }),
    t("app.sy.partDownloaded", { count: downloaded }),
    t("app.sy.partSkipped", { count: skipped }),
    ...(deletedLocal ? [t("app.sy.deletedLocal", { count: deletedLocal })] : []),
    ...(deletedRemote ? [t("app.sy.deletedRemote", { count: deletedRemote })] : []),
  ].join(", ");
  const count = countDecidable(conflicts);
  if (count > 0) return [t("app.sy.conflictsBelow", { parts, count }), "decision"];
  return conflicts.length > 0 ? [`${parts}.`, "error"] : [`✓ ${parts}.`, "ok"];
}

/**
 * Redraws the card from a status alone, so it also clears what an earlier one left: busy buttons,
 * the retry row and old conflicts. During a run it returns early and leaves the conflicts
 * untouched.
 */
function showStatus(form: SyncForm, status: SyncStatus, synchronise: Synchronise): void {
  const { state, lastError, lastSyncAt, progress, missingFiles, needsPassword } = status;
  setBusy(form, isRunning(status));
  form.retryRow.hidden = true;
  if (isRunning(status)) {
    setStatus(form, progress ? syncProgressText(progress) : t("app.sy.syncing"), "pending");
    return;
  }
  const conflicts = state === "conflicts" ? status.conflicts : [];
  showConflicts(form, conflicts);
  if (state === "error") {
    const error = lastError ?? "";
    // The message about missing files stands on its own. Other errors get the sentence that the
    // last sync failed around them.
    setStatus(form, missingFiles ? error : t("app.sy.lastFailed", { error }), "error");
    // The order matters: missing files come before a refused password, and retrying is offered
    // only where neither explains the error.
    if (missingFiles) offerDecision(form, synchronise);
    else if (needsPassword) askForPassword(form);
    else offerRetry(form);
    revealChoices(form);
  } else if (conflicts.length > 0) {
    const count = countDecidable(conflicts);
    // Where nothing can be decided, the line stays hidden and only the pill reports the error. The
    // list carries the reasons.
    if (count > 0) setStatus(form, t("app.sy.unresolved", { count }), "decision");
    else setStatus(form, "", "error");
    revealChoices(form);
  } else if (lastSyncAt) {
    setStatus(form, t("app.sy.lastOk", { when: formatRelativeTime(lastSyncAt) }), "ok");
  } else {
    setStatus(form, "", "ok");
    // Has to follow `setStatus`, which has just written the success text into the pill.
    showIdle(form);
  }
}

function offerRetry(form: SyncForm): void {
  const retry = dialogButton("retry", t("app.sy.retry"));
  retry.id = "syncRetryBtn";
  // Goes through the main button, so the busy check and the question about the first sync apply
  // here too. While required fields are empty that button is disabled, and the click does nothing.
  retry.addEventListener("click", () => form.syncAll.click());
  form.retryRow.replaceChildren(retry);
  form.retryRow.hidden = false;
}

/** An upload has no state of its own. */
function isRunning({ state, progress }: SyncStatus): boolean {
  return state === "syncing" || Boolean(progress);
}

/** To try again with the same one would change nothing. */
function askForPassword(form: SyncForm): void {
  // Fields inside closed details can't take the focus, so it is opened first.
  form.setup.open = true;
  form.password.focus();
}

/** Without a stored password they stand below the open form. */
function revealChoices(form: SyncForm): void {
  // Scrolls only if there is something to press and the open setup part stands above it. It aims
  // at the status line, because that explains the choices, or at the conflicts if the line is
  // hidden.
  const hasChoices = !form.conflicts.hidden || !form.retryRow.hidden;
  const first = form.status.hidden ? form.conflicts : form.status;
  if (hasChoices && form.setup.open) first.scrollIntoView({ block: "start" });
}

/**
 * Leaves the password out, which has its own way through `maybePersistPassword`. The page adopts
 * the config that comes back from saving. A rejection passes through to the caller, and both `act`
 * and `wireClosing` handle it.
 */
async function persistUrlAndUser(form: SyncForm): Promise<void> {
  const { url, username, allowSelfSigned } = currentCredentials(form);
  const settings = { url, username, allowSelfSigned };
  adoptConfig((await vrelkaAPI.syncApi.saveSettings(settings)).config);
}

/**
 * Address and user are trimmed, but the password is taken as typed, since blanks may belong to it.
 */
function currentCredentials(form: SyncForm): SyncCredentials {
  return {
    url: form.url.value.trim(),
    username: form.user.value.trim(),
    password: form.password.value,
    allowSelfSigned: form.selfSigned.input.checked,
  };
}

/**
 * The password isn't required, as a stored one can take its place. A user of only blanks counts as
 * missing.
 */
function isComplete(form: SyncForm): boolean {
  const { url, username } = currentCredentials(form);
  return url !== "" && username !== "";
}
