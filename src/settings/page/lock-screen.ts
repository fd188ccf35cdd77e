// The lock screen. While it is up, the page is out of use; only the back end can accept the password.

import { vrelkaAPI } from "../../bridge/page/api";
import { saveNow } from "../../editor/page/open-text";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { focusContent, focusedElement, isComposing } from "../../frame/page/focus";
import { focusAgain } from "../../frame/page/focus-keeper";
import { isPageLocked, setPageLocked } from "../../frame/page/page-lock";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { AppLockVerifyResult } from "../../shell/common/channels";
import { lockPauseMs } from "../../shell/common/lock-pause";
import { isAppLockEnabled } from "../../wiki/common/settings";

let lockFocusReturnTarget: HTMLElement | null = null;
/** Wrong passwords since the last unlocking, as the back end counts them too. */
let failures = 0;

/** Completes after the correct password, and at once without an enabled lock or while locked. */
export async function waitForUnlock({ force = false } = {}): Promise<void> {
  if (isPageLocked() || !(force || isAppLockEnabled(state.project.config))) return;
  lockFocusReturnTarget = focusedElement();
  setPageLocked(true);
  // The edit menu could still copy what is selected.
  getSelection()?.removeAllRanges();
  void saveNow();

  if (!(await isLockConfirmed())) {
    await handleLockAcknowledgementFailure({ force });
    return;
  }
  showLockScreen();
  await correctPassword();
  screenPart("lockScreen").hidden = true;
  setPageLocked(false);
  giveFocusBack();
}

/** A lock screen would claim a protection that does not exist, unless it never opens again. */
async function handleLockAcknowledgementFailure({ force }: { force: boolean }): Promise<void> {
  if (force) {
    setPageLocked(false);
    await showMessageDialog({ title: t("app.lock.failedTitle"), message: t("app.lock.failed") });
    return;
  }
  // At the start nothing of the wiki has been shown yet, and nothing ever will be.
  showLockScreen();
  passwordField().disabled = true;
  unlockButton().disabled = true;
  showError(t("app.lock.secureFailed"));
  await new Promise(() => {});
}

async function isLockConfirmed(): Promise<boolean> {
  try {
    return (await vrelkaAPI.lockAppNow()).locked === true;
  } catch (error) {
    console.error("[Vrelka Wiki] Sperrmeldung an den Hauptprozess fehlgeschlagen:", error);
    return false;
  }
}

function showLockScreen(): void {
  passwordField().value = "";
  showError("");
  screenPart("lockScreen").hidden = false;
  requestAnimationFrame(() => passwordField().focus());
}

function correctPassword(): Promise<void> {
  const screen = screenPart("lockScreen");
  const field = passwordField();
  const button = unlockButton();
  const listening = new AbortController();
  const { signal } = listening;
  // Whoever clicks the window to use it again can type at once.
  screen.addEventListener(
    "mousedown",
    (event) => {
      if (event.target === field || event.target === button) return;
      event.preventDefault();
      field.focus();
    },
    { signal },
  );
  field.addEventListener(
    "keydown",
    (event) => {
      if (event.key === "Enter" && !event.repeat && !isComposing(event)) button.click();
    },
    { signal },
  );
  return new Promise((accept) => {
    const enter = async () => {
      // Does nothing while disabled, so that only one password is on its way at a time.
      button.disabled = true;
      const accepted = await checkPassword();
      button.disabled = false;
      if (!accepted) return;
      listening.abort();
      accept();
    };
    button.addEventListener("click", enter, { signal });
  });
}

async function checkPassword(): Promise<boolean> {
  const field = passwordField();
  field.focus();
  let answer: AppLockVerifyResult;
  try {
    answer = await vrelkaAPI.verifyAppLock(field.value);
  } catch (error) {
    console.error("[Vrelka Wiki] Passwort konnte nicht geprüft werden:", error);
    showError(readableIpcErrorMessage(error));
    return false;
  }
  field.value = "";
  if (answer.ok) {
    failures = 0;
    return true;
  }
  if (!answer.rateLimited) failures += 1;
  showError(answer.rateLimited ? t("lockscreen.pause") : t("lockscreen.wrongPassword"));
  await countDown(lockPauseMs(failures));
  return false;
}

/** Shows on the button when the next password will be accepted. */
async function countDown(pauseMs: number): Promise<void> {
  const end = Date.now() + pauseMs;
  const button = unlockButton();
  for (let left = pauseMs; left > 0; left = end - Date.now()) {
    button.textContent = t("lockscreen.unlockIn", { seconds: Math.ceil(left / 1000) });
    await new Promise((resolve) => setTimeout(resolve, left % 1000 || 1000));
  }
  button.textContent = t("lockscreen.unlock");
}

function showError(text: string): void {
  screenPart("lockScreenError").textContent = text;
}

function giveFocusBack(): void {
  const target = lockFocusReturnTarget;
  lockFocusReturnTarget = null;
  requestAnimationFrame(() => {
    if (!focusAgain(target)) focusContent();
  });
}

const screenPart = (id: string) => document.getElementById(id) as HTMLElement;
const passwordField = () => screenPart("lockScreenPassword") as HTMLInputElement;
const unlockButton = () => screenPart("lockScreenUnlock") as HTMLButtonElement;
