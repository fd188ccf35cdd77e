// What the shell's modules share for the life of the process, and what they call in the features.
import type { RequestRegistry } from "../../bridge/main/registry";
import type { Desktop, DesktopWindow, MenuItem, Tray } from "../../desktop/desktop";
import type { InstanceLock } from "../../desktop/single-instance";
import type { OpenProject } from "../../wiki/common/records";

export interface Shell {
  readonly desktop: Desktop;
  readonly registry: RequestRegistry;
  readonly instanceLock: InstanceLock;
  readonly services: ShellServices;
  readonly paths: ShellPaths;
  readonly version: string;
  readonly packaged: boolean;
  /** A developer run: developer tools, and a profile folder of its own. */
  readonly dev: boolean;
  readonly commandLine: readonly string[];
  mainWindow: DesktopWindow | undefined;
  wizardWindow: DesktopWindow | undefined;
  tray: Tray | undefined;
  menu: MenuItem[];
  /** The authoritative lock; changed only by `setMainProcessLockState`. */
  appLocked: boolean;
  /** A real quit is under way: the main window then closes instead of asking. */
  isQuitting: boolean;
  quitInProgress: boolean;
  /** Replaced as a whole on every change, so that path and configuration always match. */
  currentProject: Readonly<OpenProject>;
  /** The open wiki is on its way to another folder; no other one may be opened meanwhile. */
  isMovingWiki: boolean;
  pendingWizardInitialFolder: string | null;
  /** A second start wants to see the window, also one that is to begin hidden. */
  isAskedFor: boolean;
}

/** What a start begins with. */
export const NEW_SHELL = {
  mainWindow: undefined,
  wizardWindow: undefined,
  tray: undefined,
  menu: [],
  appLocked: false,
  isQuitting: false,
  quitInProgress: false,
  currentProject: { path: null, config: null },
  isMovingWiki: false,
  pendingWizardInitialFolder: null,
  isAskedFor: false,
} satisfies Partial<Shell>;

export interface ShellPaths {
  userData: string;
  icons: string;
  /** Folder of the built scripts that run in pages before their own. */
  scripts: string;
}

export interface DiagnosticPayload {
  source: string;
  kind: string;
  title: string;
  message: string;
  stack: string | null;
  details: Record<string, unknown>;
}

/** The composition root fills it, and what it forgets does not compile. */
export interface ShellServices {
  recordDiagnostic(payload: DiagnosticPayload): void;
  attachWindowDiagnostics(window: DesktopWindow, kind: "main" | "wizard"): void;
  /** Sends the current update status to one window. */
  sendUpdateStatus(window: DesktopWindow): void;
  startMinimized(): boolean;
  /** For a page that hangs. Answers false when it wears no design of a pack. */
  leaveDesign(): boolean;
  /** Looks for an update without telling of a failure; does nothing where there is no updater. */
  checkForUpdateSilently(): Promise<unknown>;
  /** The user stays: an installation that asked for the quit is off. */
  quitCanceled(): void;
  /** Called when nothing of this application runs any more but the process itself. */
  startSuccessor(): void;
  runBackup(options: { force: boolean }): Promise<unknown>;
  isBackupInProgress(): boolean;
  finishBackupBeforeQuit(): Promise<unknown>;
  isExportInProgress(): boolean;
  finishExportsBeforeQuit(): Promise<unknown>;
  exportProjectZip(): Promise<{ saved: boolean; filePath?: string }>;
  isSyncInProgress(): boolean;
  /** Raises the busy message while a sync or another such change runs. */
  runExclusiveSyncMutation<T>(operation: () => T | Promise<T>): Promise<T>;
  resetSyncRuntimeStatus(): void;
  /** Each takes along what a feature keeps by the path of the open wiki, which has got another folder. */
  wikiFollowers: readonly ((oldPath: string, newPath: string) => void)[];
  cancelPendingPluginWork(): void;
  closeClipReceiver(): void;
}

export function liveWindow(window: DesktopWindow | undefined): DesktopWindow | undefined {
  return window && !window.destroyed ? window : undefined;
}

/** Brings a window back from wherever it is. Answers false when there is none. */
export function revealExistingWindow(window: DesktopWindow | undefined): boolean {
  const existing = liveWindow(window);
  if (!existing) return false;
  if (existing.state.minimized) existing.restore();
  if (!existing.state.visible) existing.show();
  existing.focus();
  return true;
}

/** For a second start: the main window, or whichever window is open instead. */
export function revealApplication(shell: Shell, activationToken: string): void {
  shell.desktop.keepActivationToken(activationToken);
  shell.isAskedFor = true;
  if (!revealExistingWindow(shell.mainWindow)) revealExistingWindow(shell.desktop.windows()[0]);
}
