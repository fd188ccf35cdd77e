// The requests of the set-up window.
import {
  type AnswersOf,
  anyValue,
  askingWindow,
  fromAnyWindow,
  fromWizard,
} from "../../bridge/main/registry";
import type { Desktop, DesktopWindow, MessageOptions } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { liveWindow, revealExistingWindow } from "../../shell/main/shell";
import { WIZARD_SIZE } from "../../shell/main/wizard-window";
import type { ProjectConfig } from "../../wiki/common/records";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { normalizeKnownProjects } from "../../wiki/main/known-projects";
import {
  defaultBackupPath,
  requireProjectConfig,
  updateProjectConfig,
} from "../../wiki/main/project";
import { createWiki, requireFolderPath, type WizardServices } from "./create-wiki";
import { reviewForeignTargets } from "./foreign-targets";
import { inspectProjectFolder } from "./inspect-folder";

/**
 * Answers the set-up window's requests, from choosing a folder to opening or creating a wiki.
 * Paths that the user picks are authorised on their way to the page, and openExisting later takes
 * only a path that is authorised or already known. Opening and creating share one queue, check at
 * their turn that the asking window still exists, and both end in `open`, which stores the project
 * path and then hands the wiki on.
 */
export interface WizardRequestOptions extends WizardServices {
  desktop: Pick<Desktop, "chooseFolder">;
  /** Asks above a window; answers the index of the chosen button. */
  showBox: (parent: DesktopWindow | undefined, question: MessageOptions) => Promise<number>;
  getWizardWindow: () => DesktopWindow | undefined;
  getMainWindow: () => DesktopWindow | undefined;
  /** Opens a wiki in the main window and then closes the set-up window. */
  onProjectReady: (projectPath: string, config: ProjectConfig) => void;
  /** The folder that the set-up window was opened for, once. */
  consumeInitialFolder: () => string | null;
  authorizeDialogPath: (path: string) => void;
}

const HEIGHT = { least: 600, most: 1000 };

export function wizardRequests(options: WizardRequestOptions): AnswersOf<"wizard"> {
  const { desktop, getWizardWindow, getMainWindow, authorizeDialogPath } = options;
  // Shared by openExisting and finish. With a queue for each, an opening and a creation could
  // overlap.
  const oneAtATime = createQueue();

  async function chooseFolder(title: string): Promise<string | null> {
    const parent = liveWindow(getWizardWindow());
    revealExistingWindow(parent);
    const folder = await desktop.chooseFolder({ title, ...(parent && { parent }) });
    if (!folder) return null;
    // Authorised before the page learns the path, because openExisting refuses a path that is
    // neither known nor authorised.
    authorizeDialogPath(folder);
    return folder;
  }

  function open(projectPath: string, config: ProjectConfig): { ok: true } {
    // Stored first: if this throws, onProjectReady is not called and the set-up window gets the
    // error as its answer.
    writeAppState({ lastProjectPath: projectPath });
    options.onProjectReady(projectPath, config);
    return { ok: true };
  }

  /** In the new wiki's own window, as soon as its page stands. */
  function tellOfLostPassword(): void {
    const window = getMainWindow();
    // The listener removes itself on its first call, so that a later load of the same window does
    // not show the warning again.
    const stop = window?.on("loaded", () => {
      stop?.();
      void options.showBox(window, {
        kind: "warning",
        title: tMain("err.wizard.noAutoSyncTitle"),
        message: tMain("err.wizard.noAutoSyncTitle"),
        detail: tMain("err.wizard.noAutoSync"),
        buttons: ["OK"],
      });
    });
  }

  return {
    "wizard:isEncryptionAvailable": fromWizard([], () => options.canStoreSecurely()),
    "wizard:selectProjectFolder": fromWizard([], async () => {
      const folder = await chooseFolder(tMain("dialog.selectNewWikiTitle"));
      // A cancelled dialog gives null, which goes to the page without an inspection.
      return folder === null ? null : inspectProjectFolder(folder);
    }),
    "wizard:getInitialFolder": fromWizard([], () => {
      const folder = options.consumeInitialFolder();
      if (!folder) return null;
      // This folder comes from no dialog here, so it needs the same authorisation before
      // openExisting will take it.
      authorizeDialogPath(folder);
      return inspectProjectFolder(folder);
    }),
    "wizard:minimize": fromWizard([askingWindow], (window) => void window.minimize()),
    "wizard:close": fromWizard([askingWindow], (window) => void window.close()),
    "wizard:resizeToContent": fromWizard([askingWindow, anyValue], (window, height) => {
      // The page decides only the height, and its value is unchecked until fittingHeight has
      // bounded it.
      return void window.setContentSize(WIZARD_SIZE.width, fittingHeight(height));
    }),
    "wizard:selectBackupFolder": fromWizard([], () =>
      chooseFolder(tMain("dialog.selectBackupTitle")),
    ),
    "wizard:getDefaultBackupPath": fromWizard([], defaultBackupPath),
    // The main window too may open a wiki.
    "wizard:openExisting": fromAnyWindow([askingWindow, anyValue], (window, given) =>
      oneAtATime(async () => {
        // Checked inside the task and not before queueing, since the window may close while an
        // earlier request still waits.
        requireStillOpen(window);
        const projectPath = requireFolderPath(given);
        // The comparison is exact, so a known wiki reached by another spelling of its path counts
        // as unknown.
        const isKnown = normalizeKnownProjects(readAppState().knownProjects).some(
          ({ path }) => path === projectPath,
        );
        if (!isKnown && !options.isAuthorizedDialogPath(projectPath)) {
          throw new Error(tMain("err.setting.invalid"));
        }
        // The question stands above the set-up window if that is open, otherwise above the main
        // window, which may also send this request. With neither, the parent is undefined.
        const parent = liveWindow(getWizardWindow()) ?? liveWindow(getMainWindow());
        // The wiki opens with the config that the review returns, not with the one read before it.
        const config = await reviewForeignTargets({
          config: requireProjectConfig(projectPath),
          isKnown,
          showBox: (question) => options.showBox(parent, question),
          updateConfig: (mutate) => updateProjectConfig(projectPath, mutate),
        });
        return open(projectPath, config);
      }),
    ),
    "wizard:finish": fromWizard([askingWindow, anyValue], (window, payload) =>
      oneAtATime(async () => {
        requireStillOpen(window);
        // Passed on as a function, so that the check can be repeated while the wiki is being made.
        const requireWindow = () => requireStillOpen(window);
        const wiki = await createWiki(payload, options, requireWindow);
        const answer = open(wiki.projectPath, wiki.config);
        // Comes after `open`, because the main window is looked up here and onProjectReady is what
        // puts the wiki into it.
        if (wiki.isPasswordLost) tellOfLostPassword();
        return answer;
      }),
    ),
  };
}

/** A request that waited its turn does nothing for a window that the user has closed meanwhile. */
function requireStillOpen(window: DesktopWindow): void {
  if (window.destroyed) throw new TypeError("IPC-Aufruf stammt nicht aus dem Einrichtungsfenster.");
}

/** As high as the page asks, within limits. */
export function fittingHeight(asked: unknown): number {
  // What is not a number becomes NaN and then 0, which the limits raise to 600. So 712.4 gives
  // 712, "abc" gives 600 and 1500 gives 1000.
  const height = Math.round(Number(asked)) || 0;
  return Math.min(HEIGHT.most, Math.max(HEIGHT.least, height));
}

/** Two requests that open a wiki never mix, even while one of them waits for the user. */
function createQueue() {
  let last: Promise<unknown> = Promise.resolve();
  return <T>(task: () => Promise<T>): Promise<T> => {
    // The task starts only when the one before it has settled, whether that succeeded or failed.
    const next = last.then(task);
    // The tail swallows the error, or one failed task would reject all that follow. The caller
    // still gets the error through `next`.
    last = next.catch(() => {});
    return next;
  };
}
