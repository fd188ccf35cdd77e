// Step 2: the password that may protect the new wiki.
import { type MessageKey, t } from "../../i18n/page/i18n";
import { button, byId, field, onClick } from "./page-state";
import { clearLine, showLine } from "./page-texts";

/**
 * Reads, checks and shows the password and its repetition, in this order, which appLockAnswers
 * relies on. The checkbox rules the rest: switching it off hides, disables and empties both
 * fields. findAppLockFault turns the answers into a message key, and showAppLockError turns that
 * key into a line of text and a focused field.
 */
const PASSWORD_FIELDS = ["fAppLockPassword", "fAppLockConfirm"];

export function wireAppLockFields(): void {
  field("fAppLockEnabled").addEventListener("change", refreshAppLockFields);
  onClick("appLockShow", () => setAppLockVisible(!arePasswordsShown()));
  for (const id of PASSWORD_FIELDS) field(id).addEventListener("input", clearAppLockError);
  refreshAppLockFields();
}

/** The passwords as typed; blanks are part of them. */
export function appLockAnswers() {
  const appLockEnabled = field("fAppLockEnabled").checked;
  // With the lock off both answers are empty strings, whatever the fields hold.
  const [appLockPassword = "", appLockPasswordConfirm = ""] = PASSWORD_FIELDS.map((id) =>
    appLockEnabled ? field(id).value : "",
  );
  return { appLockEnabled, appLockPassword, appLockPasswordConfirm };
}

/** What keeps the password from being used. */
export function findAppLockFault(): MessageKey | undefined {
  const { appLockEnabled, appLockPassword, appLockPasswordConfirm } = appLockAnswers();
  if (!appLockEnabled) return undefined;
  // Tested before the comparison, because two empty fields are equal and would otherwise pass.
  if (appLockPassword === "") return "wizard.js.needPassword";
  return appLockPassword === appLockPasswordConfirm ? undefined : "wizard.js.passwordMismatch";
}

export function showAppLockError(key: MessageKey): void {
  showLine(byId("appLockError"), { key });
  // Every key except needPassword leads to the confirmation field, so a new kind of fault needs
  // its own case here.
  const wrong = key === "wizard.js.needPassword" ? "fAppLockPassword" : "fAppLockConfirm";
  field(wrong).focus();
}

/** The button says what a press does, in the current language. */
export function labelAppLockShow(): void {
  const shown = arePasswordsShown();
  const show = button("appLockShow");
  show.textContent = t(shown ? "wizard.js.hide" : "wizard.ui.s2.show");
  show.setAttribute("aria-label", t(shown ? "wizard.js.hidePasswords" : "wizard.ui.s2.showAria"));
  show.setAttribute("aria-pressed", String(shown));
}

function refreshAppLockFields(): void {
  const { checked } = field("fAppLockEnabled");
  for (const row of ["appLockRowPw", "appLockRowConfirm"]) {
    byId(row).classList.toggle("is-hidden", !checked);
  }
  for (const id of PASSWORD_FIELDS) {
    field(id).disabled = !checked;
    // Emptied as well as disabled, so that switching the lock on again starts without the old
    // password.
    if (!checked) field(id).value = "";
  }
  button("appLockShow").disabled = !checked;
  // The rest runs only on switching off: it masks the passwords again and drops an error about
  // fields that are now hidden.
  if (checked) return;
  setAppLockVisible(false);
  clearAppLockError();
}

function setAppLockVisible(visible: boolean): void {
  for (const id of PASSWORD_FIELDS) field(id).type = visible ? "text" : "password";
  labelAppLockShow();
}

function arePasswordsShown(): boolean {
  // The first field speaks for both, since setAppLockVisible changes their types together. No
  // separate flag is kept.
  return field("fAppLockPassword").type === "text";
}

function clearAppLockError(): void {
  clearLine(byId("appLockError"));
}
