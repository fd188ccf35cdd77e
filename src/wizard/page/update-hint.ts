// Tells at the foot of step 2 whether there is a newer version of the application.
import { t } from "../../i18n/page/i18n";
import type { UpdateStatus } from "../../system/common/update-status";
import { byId } from "./page-state";

export interface UpdateSource {
  fetchUpdateStatus(): Promise<UpdateStatus>;
  onUpdateStatusChanged(listener: (status: UpdateStatus) => void): () => void;
}

let wizardUpdateStatus: UpdateStatus | null = null;

export async function followUpdates(source: UpdateSource): Promise<void> {
  const hint = byId("wizardUpdateHintText");
  hint.addEventListener("click", openWizardUpdateRelease);
  hint.addEventListener("keydown", (event) => {
    if (event.key !== "Enter" && event.key !== " ") return;
    // Otherwise the space key would also scroll the page.
    event.preventDefault();
    openWizardUpdateRelease();
  });
  // Listening begins before the first request, so a change that is reported while the answer is
  // pending is drawn too.
  source.onUpdateStatusChanged(renderFooterVersion);
  renderFooterVersion(await source.fetchUpdateStatus());
}

/**
 * Without an argument it draws the last known status again, which a change of language relies on.
 * The status has to be stored first, because `releaseAddress` reads the variable and not the
 * parameter.
 */
export function renderFooterVersion(status = wizardUpdateStatus): void {
  wizardUpdateStatus = status;
  const hint = byId("wizardUpdateHintText");
  const isUpdate = Boolean(releaseAddress());
  hint.classList.toggle("is-update", isUpdate);
  if (isUpdate) {
    hint.setAttribute("role", "link");
    hint.tabIndex = 0;
  } else {
    // Without an address the hint is plain text again and out of the tab order. Its listeners
    // stay, but then find no address and do nothing.
    hint.removeAttribute("role");
    hint.removeAttribute("tabindex");
  }
  // An available update without a release address is labelled like the current version, since
  // there would be nothing to open.
  byId("wizardUpdateLabel").textContent = isUpdate
    ? t("wizard.js.updateAvailable")
    : t(status?.phase === "checking" ? "wizard.js.checking" : "wizard.ui.foot.currentVersion");
}

/** The page opens no windows: the back end hands the address to the user's browser. */
function openWizardUpdateRelease(): void {
  const address = releaseAddress();
  if (address) window.open(address, "_blank");
}

function releaseAddress(): string | null {
  return wizardUpdateStatus?.phase === "updateAvailable" ? wizardUpdateStatus.releaseUrl : null;
}
