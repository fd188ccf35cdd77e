// What the set-up window knows, and the elements of its document.
import type { WizardApi } from "../../bridge/common/wizard-members";
import { vrelkaAPI } from "../../bridge/page/api";
import type { SyncCredentials } from "../../sync/common/records";
import type { WizardFolderInspection } from "../common/channels";

export const TOTAL_STEPS = 3;

export interface WizardPageState {
  step: number;
  /** The chosen folder, as long as it can be used. */
  projectPath: string | null;
  alreadyConfigured: boolean;
  folderNonEmpty: boolean;
  folderConfirmed: boolean;
  /** The default one once it is known, or the user's. */
  backupPath: string | null;
  /** Every accent is a free colour. */
  accentKey: "custom";
  customAccentColor: string;
  /** The last access data that passed the connection test. */
  syncTested: SyncCredentials | null;
  lastChecks?: WizardFolderInspection;
}

export const state: WizardPageState = {
  step: 1,
  projectPath: null,
  alreadyConfigured: false,
  folderNonEmpty: false,
  folderConfirmed: false,
  backupPath: null,
  accentKey: "custom",
  customAccentColor: "#C8834A",
  syncTested: null,
};

/** This window's bridge has only these members. */
export const wizardApi: WizardApi = vrelkaAPI;

export function byId<Kind extends HTMLElement = HTMLElement>(id: string): Kind {
  return document.getElementById(id) as Kind;
}

export const button = (id: string) => byId<HTMLButtonElement>(id);
export const field = (id: string) => byId<HTMLInputElement>(id);

export function onClick(id: string, action: () => unknown): void {
  byId(id).addEventListener("click", () => void action());
}
