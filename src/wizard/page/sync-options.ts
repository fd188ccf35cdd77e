// Step 3: what happens with the access data. Automatic syncs need a stored password, and that needs a
// keychain.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import { DEFAULT_SYNC_INTERVAL, SYNC_INTERVAL_OPTIONS } from "../../sync/common/sync-intervals";
import { byId, field, wizardApi } from "./page-state";

let encryptionAvailable = false;
/** Until the back end has answered, nobody is told that there is no keychain. */
let encryptionAnswered = false;

export function wireSyncOptions(): void {
  field("wizardSyncRemember").addEventListener("change", refreshAutoAvailability);
  field("wizardSyncAuto").addEventListener("change", refreshAutoAvailability);
  refreshAutoAvailability();
}

export async function askForKeychain(): Promise<void> {
  encryptionAvailable = await wizardApi.isEncryptionAvailable().catch(() => false);
  encryptionAnswered = true;
  if (!encryptionAvailable) {
    Object.assign(field("wizardSyncRemember"), { disabled: true, checked: false });
    byId("syncNoKeyringNote").classList.add("show");
  }
  translateSyncOptions();
}

export function chosenInterval(): number {
  return Number(byId<HTMLSelectElement>("wizardSyncInterval").value) || DEFAULT_SYNC_INTERVAL;
}

/** Labels and tooltips in the current language; what is chosen stays. */
export function translateSyncOptions(): void {
  const chosen = chosenInterval();
  const options = SYNC_INTERVAL_OPTIONS.map(({ minutes, label }) =>
    element("option", { value: minutes, selected: minutes === chosen }, t(label)),
  );
  byId("wizardSyncInterval").replaceChildren(...options);
  const hasNoKeychain = encryptionAnswered && !encryptionAvailable;
  byId("wizardRememberLabel").title = hasNoKeychain ? t("wizard.js.noKeyringTitle") : "";
  byId("wizardRememberLabel").classList.toggle("is-disabled", hasNoKeychain);
  refreshAutoAvailability();
}

function refreshAutoAvailability(): void {
  const available = encryptionAvailable && field("wizardSyncRemember").checked;
  const automatic = field("wizardSyncAuto");
  automatic.disabled = !available;
  if (!available) automatic.checked = false;
  byId("wizardAutoRow").classList.toggle("is-disabled", !available);
  byId("wizardAutoLabel").title = available ? "" : t("wizard.js.autoNeedsRemember");
  byId<HTMLSelectElement>("wizardSyncInterval").disabled = !automatic.checked;
}
