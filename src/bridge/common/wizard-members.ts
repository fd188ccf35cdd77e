// The members of the set-up window's bridge object: what the wizard uses and nothing more.
import type { BridgeObject } from "./member";
import { request, subscription } from "./member";

/**
 * Keys are the names a page calls, the numbers say how many arguments travel. Groups may be one
 * level deep, as `channelsOf` looks no further. A type annotation as `MemberTable` would lose the
 * exact channels that `BridgeObject` needs.
 */
export const WIZARD_MEMBERS = {
  i18n: {
    getLanguage: request("i18n:getLanguage", 0),
    setLanguage: request("i18n:setLanguage", 1),
    getPacks: request("i18n:getPacks", 0),
  },
  syncApi: {
    testConnection: request("sync:testConnection", 1),
  },
  selectProjectFolder: request("wizard:selectProjectFolder", 0),
  getWizardInitialFolder: request("wizard:getInitialFolder", 0),
  selectBackupFolder: request("wizard:selectBackupFolder", 0),
  getDefaultBackupPath: request("wizard:getDefaultBackupPath", 0),
  isEncryptionAvailable: request("wizard:isEncryptionAvailable", 0),
  openExistingProject: request("wizard:openExisting", 1),
  finishWizard: request("wizard:finish", 1),
  wizardMinimize: request("wizard:minimize", 0),
  wizardClose: request("wizard:close", 0),
  wizardResizeToContent: request("wizard:resizeToContent", 1),
  getUpdateStatus: request("app:getUpdateStatus", 0),
  onUpdateStatusChanged: subscription("update:statusChanged"),
};

/**
 * Requests become functions that return promises; `onUpdateStatusChanged` takes a listener for the
 * payload and returns the function that ends the subscription.
 */
export type WizardApi = BridgeObject<typeof WIZARD_MEMBERS>;
