// What start at log-in needs of the platform, in one record, so that its decisions can be made
// anywhere.
import { unlinkSync } from "node:fs";
import { homedir } from "node:os";
import { type AppState, readAppState, writeAppState } from "../../wiki/main/app-state";

export interface AutostartDeps {
  platform: NodeJS.Platform;
  env: NodeJS.ProcessEnv;
  /** Runs the application's script: at log-in the search path may hold no such program. */
  execPath: string;
  isPackaged: boolean;
  getHome(): string;
  getAppPath(): string;
  readAppState(): AppState;
  writeAppState(partial: AppState): unknown;
  unlink(path: string): void;
  /** The log-in items of systems that have them. */
  setLoginItem(settings: Record<string, unknown>): void;
  getLoginItem(): { openAtLogin?: unknown } | null;
}

/** Until the start tells, the application counts as run from the current folder. */
let installation = { applicationFolder: process.cwd(), packaged: false };

export let deps: AutostartDeps = defaultDeps();

export function setAutostartInstallation(given: typeof installation): void {
  installation = given;
  __resetDeps();
}

export function defaultDeps(): AutostartDeps {
  const { applicationFolder, packaged } = installation;
  return {
    platform: process.platform,
    env: process.env,
    execPath: process.execPath,
    isPackaged: packaged,
    getHome: homedir,
    getAppPath: () => applicationFolder,
    readAppState,
    writeAppState,
    unlink: unlinkSync,
    setLoginItem() {
      throw new Error("Login-Item-API nicht verfügbar.");
    },
    getLoginItem: () => null,
  };
}

export function __setDeps(partial: Partial<AutostartDeps>): AutostartDeps {
  deps = { ...deps, ...partial };
  return deps;
}

export function __resetDeps(): AutostartDeps {
  deps = defaultDeps();
  return deps;
}

export const __getDeps = (): AutostartDeps => deps;
