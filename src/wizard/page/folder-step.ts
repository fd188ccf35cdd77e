// Step 1: the folder of the wiki, with what was found in it.
import { countLabel, t } from "../../i18n/page/i18n";
import type { WizardFolderInspection } from "../common/channels";
import { button, byId, onClick, state, wizardApi } from "./page-state";
import { clearLine, showLine, showText } from "./page-texts";
import { renderPath } from "./path-line";
import { updateNextEnabled } from "./steps";

/**
 * Turns the inspection of a folder into page state, a banner and a list of checks. The dialog and
 * the folder given at the start meet in applyFolderSelection, which first clears what the previous
 * folder left behind. renderFolder reads only the stored result, so it can run again when the
 * language changes.
 */
const UNITS = ["B", "KB", "MB", "GB", "TB", "PB"];

export function wireFolderStep(): void {
  onClick("btnSelectFolder", chooseFolder);
  onClick("btnOpenExisting", openExisting);
}

/** The folder that the window was opened for, if there is one. */
export async function takeInitialFolder(): Promise<void> {
  try {
    const result = await wizardApi.getWizardInitialFolder();
    if (result) applyFolderSelection(result);
  } catch (error) {
    // A failure here is only logged: the page simply starts without a folder.
    console.error("Vorbelegter Ordner konnte nicht übernommen werden:", error);
  }
}

export function applyFolderSelection(result: WizardFolderInspection): void {
  const { path, writable, alreadyConfigured, projectConfigError, empty } = result;
  const error = byId("folderErrorBanner");
  clearLine(error);
  byId("folderExistingBanner").classList.remove("show");
  byId("folderNonEmptyWarn").classList.remove("show");
  // A confirmation counts for one folder only, so each new choice takes it back and goNext asks
  // again.
  Object.assign(state, { folderConfirmed: false, folderNonEmpty: false, alreadyConfigured });
  // Null keeps both going on and opening from working. The label still names the refused folder,
  // because renderFolder takes the path from lastChecks.
  state.projectPath = writable && !projectConfigError ? path : null;
  state.lastChecks = result;
  renderFolder();

  // Only the first matching case shows: a folder that is not writable says just that, even if it
  // already holds a wiki. An unknown `empty` (null) gives no warning.
  if (!writable) {
    showLine(error, { key: "wizard.js.folderNotWritable" });
  } else if (projectConfigError) {
    showLine(error, { text: projectConfigError });
  } else if (alreadyConfigured) {
    byId("folderExistingBanner").classList.add("show");
  } else if (empty === false) {
    state.folderNonEmpty = true;
    byId("folderNonEmptyWarn").classList.add("show");
  }
  updateNextEnabled();
}

/** The path and the checks, in the current language. */
export function renderFolder(): void {
  const { lastChecks } = state;
  renderPath(byId("projectPathLabel"), lastChecks?.path ?? null, t("wizard.ui.s1.noFolder"));
  if (!lastChecks) return;
  const { writable, empty, entryCount, freeBytes } = lastChecks;
  const unknown = t("wizard.js.unknown");
  setCheck("writable", writable, t(writable ? "wizard.js.writable" : "wizard.js.notWritable"));
  const entries = () =>
    countLabel(entryCount ?? 0, t("wizard.js.entryOne"), t("wizard.js.entryMany"));
  // Three answers are possible: null is unknown, true is empty, and false shows the number of
  // entries.
  setCheck("empty", empty, empty === null ? unknown : empty ? t("wizard.js.empty") : entries());
  if (freeBytes === null) setCheck("free", null, unknown);
  else setCheck("free", true, t("wizard.js.free", { size: formatBytes(freeBytes) }));
}

/** With a point in every language, and decimals only where they tell something. */
export function formatBytes(bytes: number): string {
  if (!Number.isFinite(bytes)) return t("wizard.js.unknown");
  let value = bytes;
  let unit = 0;
  // Stops at the last unit, however large the value. 1610612736 bytes become 1.5 after three
  // divisions, shown as "1.5 GB"; 20480 bytes become "20 KB", as decimals start at MB and end at
  // 10.
  while (value >= 1024 && unit < UNITS.length - 1) {
    value /= 1024;
    unit += 1;
  }
  return `${value.toFixed(unit >= 2 && value < 10 ? 1 : 0)} ${UNITS[unit]}`;
}

function setCheck(name: string, passed: boolean | null, text: string): void {
  const row = document.querySelector<HTMLElement>(`.wz-check[data-check="${name}"]`);
  const value = row?.querySelector<HTMLElement>(".wz-check-value");
  if (!row || !value) return;
  // Null sets neither class, so an unknown result looks neither passed nor failed.
  row.classList.toggle("ok", passed === true);
  row.classList.toggle("fail", passed === false);
  showText(value, text);
}

async function chooseFolder(): Promise<void> {
  const result = await wizardApi.selectProjectFolder();
  if (!result) return;
  applyFolderSelection(result);
  // The next press of Enter goes on instead of asking for a folder again.
  if (state.projectPath) button(state.alreadyConfigured ? "btnOpenExisting" : "btnNext").focus();
}

async function openExisting(): Promise<void> {
  if (!state.projectPath) return;
  const error = byId("folderErrorBanner");
  clearLine(error);
  // Locked while the request runs, so that a second press cannot queue the same opening again.
  button("btnOpenExisting").disabled = true;
  try {
    await wizardApi.openExistingProject(state.projectPath);
  } catch (failure) {
    const text = (failure as Error).message;
    // An error without a message falls back to a general text, or the line would show empty.
    showLine(error, text ? { text } : { key: "wizard.js.folderOpenFailed" });
  }
  button("btnOpenExisting").disabled = false;
}
