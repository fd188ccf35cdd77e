// The switches of the sync dialog that hang together: whether the password is stored, and the automatic
// sync, which can't do without.
import { vrelkaAPI } from "../../bridge/page/api";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { adoptConfig } from "../../frame/page/live-config";
import { t } from "../../i18n/page/i18n";
import type { SyncSettingsView } from "../common/records";
import type { SyncForm } from "./sync-form";

/** Answers what stores or forgets it after an action. Until `view` is there, nothing can be chosen. */
export function wirePassword(
  form: SyncForm,
  view: Promise<SyncSettingsView | null>,
  isAutomatic: boolean,
): () => Promise<void> {
  const { syncApi } = vrelkaAPI;
  const { auto, remember, interval, password } = form;
  // Both stay false until `view` answers, so the automatic sync counts as unavailable until then.
  let isStored = false;
  let encryptionAvailable = false;

  // What was last saved successfully. `persistChoice` goes back to it when saving fails, so it may
  // only change after the call has succeeded.
  let saved = { enabled: isAutomatic, intervalMinutes: Number(interval.value) };
  /** Answers whether it worked. */
  const persistAutoSyncSettings = async (): Promise<boolean> => {
    const chosen = { enabled: auto.input.checked, intervalMinutes: Number(interval.value) };
    try {
      adoptConfig((await syncApi.saveAutoSyncSettings(chosen)).config);
      saved = chosen;
      return true;
    } catch (error) {
      console.warn(
        "[Vrelka Wiki] Auto-Abgleich-Einstellung konnte nicht gespeichert werden:",
        readableIpcErrorMessage(error),
      );
      return false;
    }
  };
  const persistChoice = async () => {
    if (await persistAutoSyncSettings()) return;
    // While saving was under way the switch may have become unavailable; then it stays off, even
    // if the saved state was on.
    auto.input.checked = saved.enabled && !auto.input.disabled;
    interval.value = String(saved.intervalMinutes);
  };
  const refreshAutoAvailability = (persist: boolean) => {
    // A stored password is enough without encryption, but only as long as it is to be remembered.
    // Unticking `remember` therefore switches the automatic sync off too.
    const isAvailable = (encryptionAvailable || isStored) && remember.input.checked;
    // Read before the switch is cleared below, or a change from on to off would go unnoticed and
    // not be saved.
    const wasOn = auto.input.checked;
    setAvailable(auto, isAvailable, t("app.sy.autoNeedsPw"));
    interval.disabled = !isAvailable;
    if (isAvailable) return;
    auto.input.checked = false;
    // Only a change by the user is saved. The first call, once `view` has answered, passes false,
    // so that opening the dialog writes nothing.
    if (persist && wasOn) void persistAutoSyncSettings();
  };
  auto.input.checked = isAutomatic;
  // If `view` answers null, they stay disabled.
  for (const control of [auto.input, remember.input, interval]) control.disabled = true;
  void view.then((settings) => {
    if (!settings) return;
    isStored = settings.hasSavedPassword;
    encryptionAvailable = settings.encryptionAvailable;
    // The automatic sync is on and can't go on without one.
    remember.input.checked = isStored || (isAutomatic && encryptionAvailable);
    if (isStored) password.placeholder = "•".repeat(8);
    // One that is stored can always be forgotten.
    const isUsable = encryptionAvailable || isStored;
    setAvailable(remember, isUsable, t("app.sy.noKeyring"), !encryptionAvailable);
    refreshAutoAvailability(false);
  });
  remember.input.addEventListener("change", () => refreshAutoAvailability(true));
  for (const control of [auto.input, interval]) {
    control.addEventListener("change", () => void persistChoice());
  }

  // A ticked box with an empty password field leaves the stored password as it is; only unticking
  // it clears one. `isStored` changes after the call has succeeded, so a failure, which reaches
  // the caller, leaves it true to what is stored.
  return async () => {
    if (!remember.input.checked) {
      if (isStored) await syncApi.clearPassword();
      isStored = false;
    } else if (encryptionAvailable && password.value) {
      await syncApi.savePassword(password.value);
      isStored = true;
    }
  };
}

/**
 * With `alwaysExplained` a control can be usable and still look disabled and carry its
 * explanation: a password is stored, but encryption is not available, so it can be forgotten but
 * not replaced.
 */
function setAvailable(
  { input, row }: SyncForm["auto"],
  isAvailable: boolean,
  explanation: string,
  alwaysExplained = false,
): void {
  input.disabled = !isAvailable;
  row.title = isAvailable && !alwaysExplained ? "" : explanation;
  row.classList.toggle("is-disabled", !isAvailable || alwaysExplained);
}
