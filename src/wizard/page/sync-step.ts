// Step 3: access to a WebDAV server, and the test whether it works.
import { t } from "../../i18n/page/i18n";
import type { SyncCredentials } from "../../sync/common/records";
import { button, byId, field, onClick, state, wizardApi } from "./page-state";
import { showKey, showText } from "./page-texts";

type StatusLook = "none" | "busy" | "good" | "bad";

export const ACCESS_FIELDS = ["syncUrl", "syncUser", "syncPass"];

/** What the running test was started with, until the user changes it. */
let underTest: SyncCredentials | null = null;

export function wireSyncStep(): void {
  for (const id of ACCESS_FIELDS) field(id).addEventListener("input", forgetOutdatedTest);
  field("wizardSyncSelfSigned").addEventListener("change", forgetOutdatedTest);
  onClick("btnConnect", testConnection);
}

export function currentSyncCombo(): SyncCredentials {
  return {
    url: field("syncUrl").value.trim(),
    username: field("syncUser").value.trim(),
    password: field("syncPass").value,
    allowSelfSigned: field("wizardSyncSelfSigned").checked,
  };
}

/**
 * The fields are read afresh and compared by content, so a result holds just as long as the same
 * four values stand there. Since address and user name are trimmed first, a space typed after the
 * address doesn't spoil it, while one in the password does.
 */
export function syncComboMatchesTested(): boolean {
  return state.syncTested !== null && sameCombo(currentSyncCombo(), state.syncTested);
}

export function showNotTested(): void {
  showKey(byId("syncTestStatus"), "wizard.js.notTested");
  byId("syncTestStatus").dataset.look = "none";
}

async function testConnection(): Promise<void> {
  const combo = currentSyncCombo();
  // The earlier result goes before the address is looked at, so an empty address or a failed
  // attempt leaves nothing that counts as tested.
  state.syncTested = null;
  if (!combo.url) {
    showStatus(t("wizard.js.enterAddress"), "bad");
    field("syncUrl").focus();
    return;
  }
  showStatus(t("wizard.js.connecting"), "busy");
  button("btnConnect").disabled = true;
  // This very object marks the running test. The check after the wait compares identity, not
  // content: if the user changes the address and changes it back, the values are equal again, but
  // the late answer is still dropped.
  underTest = combo;
  const answer = await wizardApi.syncApi.testConnection(combo).catch((error: Error) => error);
  // The answer is about other values than those that stand there now.
  if (underTest !== combo) return;
  endTest();
  if (answer instanceof Error) {
    showStatus(`✕ ${answer.message}`, "bad");
  } else {
    state.syncTested = combo;
    showStatus(t("wizard.js.connected"), "good");
  }
}

/** Changing the values back does not bring a forgotten test back. */
function forgetOutdatedTest(): void {
  // During a test `state.syncTested` is null, so the running combination is what counts. With
  // neither there, any input resets the status, which also clears a message about an empty address
  // or a failed attempt.
  const known = underTest ?? state.syncTested;
  if (known && sameCombo(currentSyncCombo(), known)) return;
  endTest();
  state.syncTested = null;
  showNotTested();
}

function endTest(): void {
  // Also runs when an input outdates a test that is still waiting, so the button is free for a new
  // attempt before the old answer arrives.
  underTest = null;
  button("btnConnect").disabled = false;
}

function sameCombo(one: SyncCredentials, other: SyncCredentials): boolean {
  return (
    one.url === other.url &&
    one.username === other.username &&
    one.password === other.password &&
    one.allowSelfSigned === other.allowSelfSigned
  );
}

function showStatus(text: string, look: StatusLook): void {
  showText(byId("syncTestStatus"), text);
  byId("syncTestStatus").dataset.look = look;
}
