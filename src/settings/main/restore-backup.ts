// Restores a backup that the user chooses into a new folder. The open wiki is never touched.
import { dirname, resolve } from "node:path";
import type { Desktop, DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { isWithinFolder } from "../../shell/main/authorized-folders";
import { messageOf } from "../../shell/main/shell";
import type { OpenProject } from "../../wiki/common/records";
import type { RestoreResult } from "../common/channels";

export type RestoreNotice = "damagedArchive" | "newerFormat" | "noManifest" | "skippedLinks";

/** Resolves to the path of the new wiki folder inside `parentFolder`. */
export type RestoreBackupToNewFolder = (
  zipPath: string,
  parentFolder: string,
  options: { allowCorrupt?: boolean; onNotice: (code: RestoreNotice) => void },
) => Promise<string>;

interface RestoreParts {
  desktop: Desktop;
  window: DesktopWindow;
  project: OpenProject & { path: string };
  restoreBackupToNewFolder: RestoreBackupToNewFolder;
}

const TRANSLATED_FAILURES = [
  "RESTORE_UNSAFE",
  "RESTORE_TOO_MANY",
  "RESTORE_BOMB",
  "RESTORE_NO_SPACE",
  "RESTORE_NAME_INVALID",
] as const;
const SHOWN_FILES = 8;

interface RestoreError {
  code?: string;
  corruptFiles?: unknown;
}

export async function restoreBackup(parts: RestoreParts): Promise<RestoreResult> {
  const { desktop, window, project } = parts;
  const backupPath = project.config?.backupPath;
  const zip = await desktop.chooseFile({
    parent: window,
    title: tMain("dialog.restoreZipTitle"),
    filters: [{ name: "ZIP", extensions: ["zip"] }],
    ...(typeof backupPath === "string" && backupPath ? { defaultPath: backupPath } : {}),
  });
  if (!zip) return { ok: false, canceled: true };
  const folder = await desktop.chooseFolder({
    parent: window,
    title: tMain("dialog.restoreTargetTitle"),
    defaultPath: dirname(resolve(project.path)),
  });
  if (!folder) return { ok: false, canceled: true };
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
  const notices = new Set<RestoreNotice>();
  const restore = async (allowCorrupt: boolean): Promise<RestoreResult> => {
    const onNotice = (code: RestoreNotice) => void notices.add(code);
    const path = await restoreBackupToNewFolder(zip, folder, { allowCorrupt, onNotice });
    return { ok: true, path, notices: [...notices].map(noticeText) };
  };
  try {
    return await restore(false);
  } catch (error) {
    const files = damagedFiles(error);
    if (!files) return { ok: false, message: failureText(error) };
    const answer = await desktop.showMessage({ parent: window, ...damageQuestion(files) });
    if (answer !== 0) return { ok: false, message: tMain("dialog.restoreCorruptCanceled") };
  }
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
  if (count > SHOWN_FILES) names.push(`… +${count - SHOWN_FILES}`);
  return {
    kind: "warning" as const,
    title: "Vrelka-Wiki",
    message,
    detail: [...names, "", tMain("dialog.restoreCorruptDetail")].join("\n"),
    buttons: [tMain("dialog.restoreCorruptYes"), tMain("dialog.restoreCorruptNo")],
    defaultId: 1,
    cancelId: 1,
  };
}

function noticeText(code: RestoreNotice): string {
  return tMain(`dialog.restoreNotice_${code}`);
}

function failureText(error: unknown): string {
  const code = TRANSLATED_FAILURES.find((known) => known === (error as RestoreError).code);
  return code ? tMain(`dialog.restoreErr_${code}`) : messageOf(error);
}
