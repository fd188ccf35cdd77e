// Sets, changes and removes the password of the application lock. The back end checks the current one.

import { escapeHtml } from "../../basics/common/escape-html";
import { vrelkaAPI } from "../../bridge/page/api";
import { isComposing } from "../../frame/page/focus";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { isAppLockEnabled } from "../../wiki/common/settings";
import type { AppLockRefusal } from "../common/channels";
import {
  block,
  button2,
  feedbackLine,
  group,
  inlineGroup,
  pane,
  row,
  textInput,
  toggleWithWord,
} from "./settings-controls";
import { ICONS } from "./settings-icons";
import type { RenderSection } from "./settings-section";
import { find, onClick, setFeedback } from "./settings-wiring";

/**
 * Draws the application lock and a list of privacy points, and handles setting, changing and
 * removing the password. Whether the lock is on is read once for each drawing, and decides which
 * fields exist and what the switch does. Both ways of changing it meet in `change`, which sends
 * the current and the new password together. After a success the returned configuration is adopted
 * and the section drawn again; a refusal leaves the page and the typed text as they are.
 */
const PRIVACY_POINT_KEYS: readonly MessageKey[] = [
  "settingsWin.security.privacy1",
  "settingsWin.security.privacy2",
  "settingsWin.security.privacy3",
  "settingsWin.security.privacy4",
  "settingsWin.security.privacy5",
  "settingsWin.security.privacy6",
];

/**
 * Typed as a full record: a new refusal reason without a message here doesn't compile.
 */
const REFUSALS: Record<AppLockRefusal, MessageKey> = {
  RATE_LIMITED: "lockscreen.pause",
  CURRENT_PASSWORD_REQUIRED: "settingsWin.security.needCurrent",
  CURRENT_PASSWORD_WRONG: "settingsWin.security.currentWrong",
  NEW_PASSWORD_REQUIRED: "settingsWin.security.needPw",
};

export const renderSecuritySection: RenderSection = (el, config, _updateSetting, context) => {
  const isEnabled = isAppLockEnabled(config);
  el.innerHTML = pane(accessGroup(isEnabled), privacyGroup());
  // Null while the lock is off, because `accessGroup` then leaves this field out. That is why its
  // uses below allow for a missing field.
  const currentField = find<HTMLInputElement>(el, "stCurrentAppLockPw");
  const newField = find<HTMLInputElement>(el, "stNewAppLockPw");

  // Finds the line by its id on each call, so it also works after a redraw has replaced the
  // markup.
  const showMessage = (key?: MessageKey, isError = true) =>
    setFeedback(el, "stAppLockFeedback", key && t(key), isError);

  /** No new password removes the lock. */
  async function change(newPassword: string, failed: MessageKey): Promise<void> {
    // Blanks are a password like any other.
    const currentPassword = currentField?.value ?? "";
    // Spares a call that would be refused and puts the cursor where the input is missing. With the
    // lock off there is no current password, and the empty string goes out as it is.
    if (isEnabled && currentPassword === "") {
      showMessage("settingsWin.security.needCurrent");
      currentField?.focus();
      return;
    }
    try {
      const result = await vrelkaAPI.settings.setAppLockPassword({ currentPassword, newPassword });
      // A refusal is an ordinary result with a reason. Exceptions are for calls that failed
      // altogether and get the message the caller chose for its action.
      if (!result.ok) {
        showMessage(REFUSALS[result.reason]);
        return;
      }
      // Must come before the redraw, which reads the configuration again and would otherwise show
      // the old state of the lock.
      context.adoptConfig(result.config);
      await context.redraw();
      // Comes after the redraw, which would wipe out a message written earlier. Removing the lock
      // gets no message, as the switch then stands at off.
      if (newPassword) showMessage("settingsWin.security.saved", false);
    } catch (error) {
      console.error("[Vrelka Wiki] App-Passwortschutz wurde nicht geändert:", error);
      showMessage(failed);
    }
  }

  onClick(el, "stAppLockToggle", () => {
    showMessage();
    // The empty new password is what asks for removal, and the current one is still required.
    if (isEnabled) return change("", "settingsWin.security.removeFailed");
    // Turning the switch on stores nothing yet. It frees the field and the button that were drawn
    // disabled, and the lock begins once a password has been set.
    newField?.closest(".vks-row")?.classList.remove("is-disabled");
    for (const id of ["stNewAppLockPw", "stSetAppLockPw"]) {
      find(el, id)?.removeAttribute("disabled");
    }
    newField?.focus();
    showMessage("settingsWin.security.enterAndSet", false);
  });
  onClick(el, "stSetAppLockPw", () => {
    showMessage();
    const password = newField?.value ?? "";
    // Trimming serves the test alone: three blanks are turned down, while " a b " is sent with its
    // outer blanks. This also keeps an empty field from reaching `change`, where it would mean
    // removal.
    if (password.trim() !== "") return change(password, "settingsWin.security.saveFailed");
    showMessage(`settingsWin.security.${isEnabled ? "needNew" : "needPw"}`);
    newField?.focus();
  });
  for (const field of [currentField, newField]) {
    field?.addEventListener("keydown", (event) => {
      // Enter goes through the button and so through the same checks. Holding the key down doesn't
      // send repeatedly, and an Enter that confirms a composed character doesn't send at all. A
      // disabled button ignores `click()`.
      if (event.key === "Enter" && !event.repeat && !isComposing(event)) {
        find(el, "stSetAppLockPw")?.click();
      }
    });
  }
};

function accessGroup(isEnabled: boolean): string {
  const lockLabel = t("settingsWin.security.lockLabel");
  const lock = toggleWithWord({
    id: "stAppLockToggle",
    on: isEnabled,
    label: lockLabel,
    word: t(isEnabled ? "settingsWin.security.on" : "settingsWin.security.off"),
  });
  const current = passwordField("stCurrentAppLockPw", "currentPw", "current-password");
  // Disabled as long as the lock is off; the handler of the switch enables it without a redraw.
  const next = passwordField(
    "stNewAppLockPw",
    isEnabled ? "newPw" : "pw",
    "new-password",
    !isEnabled,
  );
  const set = button2("stSetAppLockPw", t("settingsWin.security.set"), { disabled: !isEnabled });
  return group(
    t("settingsWin.security.groupAccess"),
    row(lockLabel, t("settingsWin.security.lockNote"), lock) +
      row(
        t("settingsWin.security.pw"),
        "",
        (isEnabled ? current : "") + inlineGroup(next + set) + feedbackLine("stAppLockFeedback"),
        { disabled: !isEnabled },
      ),
  );
}

function passwordField(
  id: string,
  label: "pw" | "currentPw" | "newPw",
  autocomplete: string,
  disabled = false,
): string {
  const placeholder = t(`settingsWin.security.${label}`);
  // The autocomplete value tells password managers which field takes the stored password and which
  // a new one. The label is escaped here because it becomes part of an attribute string.
  const attrs = `autocomplete="${autocomplete}" aria-label="${escapeHtml(placeholder)}"${disabled ? " disabled" : ""}`;
  return textInput({ id, placeholder, type: "password", attrs });
}

function privacyGroup(): string {
  const points = PRIVACY_POINT_KEYS.map(
    (key) => `<li>${ICONS.check}<span>${escapeHtml(t(key))}</span></li>`,
  );
  return group(
    t("settingsWin.security.groupPrivacy"),
    block(`<ul class="vks-points">${points.join("")}</ul>`),
  );
}
