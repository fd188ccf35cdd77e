// Sets, changes and removes the password of the application lock.

import { isRecord } from "../../basics/common/objects";
import { tMain } from "../../i18n/main/i18n-main";
import {
  countFailure,
  createAppLock,
  type FailureCounter,
  matchesStoredAppLockPassword,
  PASSWORD_LIMIT,
  resetFailures,
} from "../../shell/main/app-lock";
import type { ProjectConfig } from "../../wiki/common/records";
import { isAppLockEnabled } from "../../wiki/common/settings";
import { updateProjectConfig } from "../../wiki/main/project";
import type { AppLockRefusal } from "../common/channels";

/**
 * Checks a page's password request against the lock in the configuration and writes the new lock
 * state within one configuration update. Refusals the page can react to come back as a `reason`,
 * while malformed or overlong requests and other failures are thrown. The check runs inside the
 * update's callback, on the draft itself, so a refusal leaves it as an `AppLockAuthError` and
 * becomes a `reason` again outside. The caller owns the failure counter and has to pass the same
 * one each time, or wrong tries would not add up.
 */
type PasswordChange = { removed: boolean; config: ProjectConfig } | { reason: AppLockRefusal };

/** Raised while the configuration is being changed, so that nothing of it is written. */
class AppLockAuthError extends Error {
  constructor(readonly reason: AppLockRefusal) {
    super(`APP_LOCK_AUTH_FAILED:${reason}`);
  }
}

export function changeAppLockPassword(
  projectPath: string,
  request: unknown,
  counter: FailureCounter,
): PasswordChange {
  if (!isRecord(request)) {
    throw invalid(tMain("err.setting.passwordRequest"));
  }
  // Stands before any comparison, so that during the block even the right password gets no other
  // answer.
  if (Date.now() < counter.blockedUntil) return { reason: "RATE_LIMITED" };
  const current = textOf(request.currentPassword);
  const next = textOf(request.newPassword);
  if (current.length > PASSWORD_LIMIT || next.length > PASSWORD_LIMIT) {
    throw invalid(tMain("err.setting.passwordTooLong"));
  }
  // Blanks around a password are part of it, but blanks alone are none.
  const removed = next.trim() === "";
  try {
    const config = updateProjectConfig(projectPath, (draft) => {
      const wasEnabled = isAppLockEnabled(draft);
      if (wasEnabled) requireCurrentPassword(draft.appLock, current, counter);
      // Reached only if the current password matched or no lock was on; a wrong one has already
      // thrown and stays counted.
      resetFailures(counter);
      if (removed && !wasEnabled) throw new AppLockAuthError("NEW_PASSWORD_REQUIRED");
      draft.appLock = removed ? { enabled: false } : createAppLock(next);
    });
    return { removed, config };
  } catch (error) {
    if (error instanceof AppLockAuthError) return { reason: error.reason };
    throw error;
  }
}

function requireCurrentPassword(appLock: unknown, entered: string, counter: FailureCounter): void {
  // An empty entry is refused without counting as a failed try.
  if (entered === "") throw new AppLockAuthError("CURRENT_PASSWORD_REQUIRED");
  if (matchesStoredAppLockPassword(appLock, entered)) return;
  countFailure(counter);
  throw new AppLockAuthError("CURRENT_PASSWORD_WRONG");
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function invalid(message: string): Error {
  return Object.assign(new Error(message), { code: "APP_LOCK_REQUEST_INVALID" });
}
