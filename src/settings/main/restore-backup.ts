// Restores a backup that the user chooses into a new folder. The open wiki is never touched.
import { dirname, resolve } from "node:path";
import { inPercent } from "../../backup/common/progress";
import { messageOf } from "../../basics/common/errors";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { Desktop, DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { explainError } from "../../i18n/main/system-errors";
import { isWithinFolder } from "../../shell/main/authorized-folders";
import type { OpenProject } from "../../wiki/common/records";
import type { RestoreResult } from "../common/channels";

/**
 * Asks for an archive and a target folder, has the archive unpacked there through the function the
 * caller passes in, and turns every outcome of that function into a `RestoreResult`. The first
 * attempt is strict; if it fails with a list of damaged files, the user decides whether a second
 * one may accept the damage. Progress goes to the window as events and notices are gathered across
 * both attempts. The result is returned to the asking page and also shown in a dialog if the
 * window has loaded another page meanwhile.
 */
export type RestoreNotice = "damagedArchive" | "newerFormat" | "noManifest" | "skippedLinks";

/** Resolves to the path of the new wiki folder inside `parentFolder`. */
export type RestoreBackupToNewFolder = (
  zipPath: string,
  parentFolder: string,
  options: {
    allowCorrupt?: boolean;
    onNotice: (code: RestoreNotice) => void;
    /** Hears which share is done, from 0 to 1. */
    onProgress: (share: number) => void;
  },
) => Promise<string>;

interface RestoreParts {
  desktop: Desktop;
  window: DesktopWindow;
  project: OpenProject & { path: string };
  restoreBackupToNewFolder: RestoreBackupToNewFolder;
}

const TRANSLATED_FAILURES = [
  "RESTORE_ENCRYPTED",
  "RESTORE_UNSAFE",
  "RESTORE_TOO_MANY",
  "RESTORE_BOMB",
  "RESTORE_NO_SPACE",
  "RESTORE_NAME_INVALID",
] as const;
/** The archive itself is to blame; what exactly it is helps only some. */
const ZIP_FAULTS = [
  "BACKUP_ZIP_INVALID",
  "BACKUP_ZIP_INTEGRITY",
  "BACKUP_ZIP_UNSUPPORTED",
] as const;
const SHOWN_FILES = 8;

interface RestoreError {
  code?: string;
  corruptFiles?: unknown;
}

export async function restoreBackup(parts: RestoreParts): Promise<RestoreResult> {
  // The page that asked may be gone by the end: another wiki was opened in the window.
  let isHeard = true;
  // Has to listen before the first dialog opens, because a load at any moment until the result is
  // there means that the page which asked can no longer show it.
  const stopListening = parts.window.on("loaded", () => {
    isHeard = false;
  });
  try {
    const result = await chooseAndRestore(parts);
    if (!isHeard) await tellInDialog(parts, result);
    return result;
  } finally {
    // Runs after a failure too; otherwise each restore would leave one more listener on the
    // window.
    stopListening();
  }
}

async function tellInDialog({ desktop, window }: RestoreParts, result: RestoreResult) {
  if ("canceled" in result) return;
  const message = result.ok
    ? tMain("dialog.restoreDone", { path: result.path })
    : tMain("dialog.restoreFailed");
  const detail = result.ok ? result.notices.join("\n") : result.message;
  await desktop.showMessage({
    parent: window,
    kind: result.ok ? "info" : "warning",
    title: "Vrelka-Wiki",
    message,
    detail,
    buttons: ["OK"],
  });
}

async function chooseAndRestore(parts: RestoreParts): Promise<RestoreResult> {
  const { desktop, window, project } = parts;
  const backupPath = project.config?.backupPath;
  const zip = await desktop.chooseFile({
    parent: window,
    title: tMain("dialog.restoreZipTitle"),
    filters: [{ name: "ZIP", extensions: ["zip"] }],
    ...(typeof backupPath === "string" && backupPath ? { defaultPath: backupPath } : {}),
  });
  if (!zip) return { ok: false, canceled: true };
  // The dialog starts beside the open wiki, not in it: for a wiki at `/home/notes/wiki` it opens
  // `/home/notes`.
  const folder = await desktop.chooseFolder({
    parent: window,
    title: tMain("dialog.restoreTargetTitle"),
    defaultPath: dirname(resolve(project.path)),
  });
  if (!folder) return { ok: false, canceled: true };
  // Both paths are made absolute first, so that the comparison does not depend on how either was
  // written.
  if (isWithinFolder(resolve(folder), resolve(project.path))) {
    return { ok: false, message: tMain("dialog.restoreInsideWiki") };
  }
  return restoreInto(parts, zip, folder);
}

async function restoreInto(
  { desktop, window, restoreBackupToNewFolder }: RestoreParts,
  zip: string,
  folder: string,
): Promise<RestoreResult> {
  // Shared by both attempts: a code reported in the strict one and again in the second is shown
  // once, and one reported only in the strict one is kept.
  const notices = new Set<RestoreNotice>();
  const restore = async (allowCorrupt: boolean): Promise<RestoreResult> => {
    const onNotice = (code: RestoreNotice) => void notices.add(code);
    // Made anew for each attempt, so the second does not carry on with the progress state of the
    // first.
    const onProgress = inPercent((percent) => {
      sendEvent(window, "backup:restoreProgress", percent);
    });
    const options = { allowCorrupt, onNotice, onProgress };
    const path = await restoreBackupToNewFolder(zip, folder, options);
    return { ok: true, path, notices: [...notices].map(noticeText) };
  };
  try {
    return await restore(false);
  } catch (error) {
    const files = damagedFiles(error);
    // Without a list of damaged files a second attempt is not offered, and the failure is reported
    // as it is.
    if (!files) return { ok: false, message: failureText(error) };
    const answer = await desktop.showMessage({ parent: window, ...damageQuestion(files) });
    // The answer is the index of the button: 0 accepts the damage. The question names button 1 as
    // default and as cancel, so dismissing it restores nothing.
    if (answer !== 0) return { ok: false, message: tMain("dialog.restoreCorruptCanceled") };
  }
  // There is no third attempt: whatever fails now, damaged files included, ends as a message.
  return restore(true).catch((error) => ({ ok: false, message: failureText(error) }));
}

/** Only an error that lists them, and be it none, leaves something to restore. */
function damagedFiles(error: unknown): string[] | undefined {
  const { corruptFiles } = error as RestoreError;
  return Array.isArray(corruptFiles) ? corruptFiles : undefined;
}

function damageQuestion(files: string[]) {
  const count = files.length;
  const message =
    count > 0 ? tMain("dialog.restoreCorruptMsg", { count }) : tMain("dialog.restoreDamagedMsg");
  const names = files.slice(0, SHOWN_FILES);
  // With 11 damaged files the dialog lists the first 8 and then `… +3`; with exactly 8 no such
  // line is added.
  if (count > SHOWN_FILES) names.push(`… +${count - SHOWN_FILES}`);
  return {
    kind: "warning" as const,
    title: "Vrelka-Wiki",
    message,
    detail: [...names, "", tMain("dialog.restoreCorruptDetail", listOfDamage())].join("\n"),
    buttons: [tMain("dialog.restoreCorruptYes"), tMain("dialog.restoreCorruptNo")],
    defaultId: 1,
    cancelId: 1,
  };
}

function noticeText(code: RestoreNotice): string {
  // The key is built from the code, so a new `RestoreNotice` needs a text under the matching name.
  return tMain(`dialog.restoreNotice_${code}`, listOfDamage());
}

/** Its name depends on the language, too. */
const listOfDamage = () => ({ file: tMain("names.damagedFiles") });

/**
 * Goes from the specific to the general: codes with a text of their own, then archive faults,
 * which get their text plus the original message as details, and finally the general explanation
 * of system errors.
 */
function failureText(error: unknown): string {
  const { code } = error as RestoreError;
  const failure = TRANSLATED_FAILURES.find((known) => known === code);
  if (failure) return tMain(`dialog.restoreErr_${failure}`);
  const fault = ZIP_FAULTS.find((known) => known === code);
  if (!fault) return explainError(error);
  const details = tMain("err.system.details", { text: messageOf(error) });
  return `${tMain(`dialog.restoreErr_${fault}`)}\n\n${details}`;
}
