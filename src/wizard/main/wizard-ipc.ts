// The requests of the set-up window. Only its own page may ask; the main window too may open a wiki.
import { homedir } from "node:os";
import type { RequestChannel, Result } from "../../bridge/common/contract";
import type { RequestEvent, RequestRegistry } from "../../bridge/main/registry";
import type { Desktop, DesktopWindow, MessageOptions, Rectangle } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { liveWindow, revealExistingWindow } from "../../shell/main/shell";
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

export interface WizardIpcOptions extends WizardServices {
  registry: RequestRegistry;
  desktop: Pick<Desktop, "chooseFolder" | "screens">;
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

/**
 * The limits for the height of the window's content; a small display can still push it below
 * `least`.
 */
const HEIGHT = { least: 600, most: 1000 };

export function registerWizardIpc(options: WizardIpcOptions): void {
  const { registry, desktop, getWizardWindow, getMainWindow, authorizeDialogPath } = options;
  // The guards get the getters and not the windows, because a window can be closed or replaced
  // after this registration.
  const isWizard = createSenderGuard(getWizardWindow);
  const isMainWindow = createSenderGuard(getMainWindow);
  // Shared by both requests that open a wiki; a queue for each would let them overlap.
  const oneAtATime = createQueue();

  // Registers a channel whose answer starts only after the sender was checked. The check is handed
  // on, so an answer that waits can repeat it. The main window is refused unless `allowMain` is
  // set.
  function handle<C extends RequestChannel>(
    channel: C,
    answer: (requireSender: () => void, argument: unknown) => Result<C> | Promise<Result<C>>,
    { allowMain = false } = {},
  ): void {
    registry.handle(channel, (event, argument) => {
      const requireSender = () => {
        if (isWizard(event) || (allowMain && isMainWindow(event))) return;
        throw new Error("IPC-Aufruf stammt nicht aus dem Einrichtungsfenster.");
      };
      requireSender();
      return answer(requireSender, argument);
    });
  }

  // Used for the wiki and for the backup folder. A cancelled dialog answers null and authorises
  // nothing.
  async function chooseFolder(title: string): Promise<string | null> {
    const parent = liveWindow(getWizardWindow());
    revealExistingWindow(parent);
    // Without a start the dialog lists recent files, and offers no new folder.
    const folder = await desktop.chooseFolder({
      title,
      defaultPath: homedir(),
      ...(parent && { parent }),
    });
    if (!folder) return null;
    authorizeDialogPath(folder);
    return folder;
  }

  // The common end of both ways to a wiki. The state is written first, so if that fails, no wiki
  // is opened.
  function open(projectPath: string, config: ProjectConfig): { ok: true } {
    writeAppState({ lastProjectPath: projectPath });
    options.onProjectReady(projectPath, config);
    return { ok: true };
  }

  handle("wizard:isEncryptionAvailable", () => options.canStoreSecurely());
  handle("wizard:selectProjectFolder", async () => {
    const folder = await chooseFolder(tMain("dialog.selectNewWikiTitle"));
    return folder === null ? null : inspectProjectFolder(folder);
  });
  handle("wizard:getInitialFolder", () => {
    // The folder is handed out once, so a second request gets null. It did not come from the
    // dialog here and therefore has to be authorised separately.
    const folder = options.consumeInitialFolder();
    if (!folder) return null;
    authorizeDialogPath(folder);
    return inspectProjectFolder(folder);
  });
  // `void` turns the result into the undefined that the channel promises, and without a window
  // nothing happens.
  handle("wizard:minimize", () => void getWizardWindow()?.minimize());
  handle("wizard:close", () => void getWizardWindow()?.close());
  handle("wizard:resizeToContent", (_requireSender, height) => {
    const window = getWizardWindow();
    if (!window) return undefined;
    const { bounds } = window;
    // The width is passed back unchanged; only the height follows the page.
    return void window.setContentSize(
      bounds.width,
      fittingHeight(height, bounds, desktop.screens()),
    );
  });
  handle("wizard:selectBackupFolder", () => chooseFolder(tMain("dialog.selectBackupTitle")));
  handle("wizard:getDefaultBackupPath", () => defaultBackupPath());
  handle(
    "wizard:openExisting",
    (requireSender, argument) =>
      oneAtATime(async () => {
        // The sender was checked on arrival, but the request may have waited in the queue since,
        // and its window may be closed by now.
        requireSender();
        const projectPath = requireFolderPath(argument);
        // A known wiki needs no authorisation and, further down, no question about its backup
        // folder and server. The stored path has to equal the resolved one exactly.
        const isKnown = normalizeKnownProjects(readAppState().knownProjects).some(
          ({ path }) => path === projectPath,
        );
        if (!isKnown && !options.isAuthorizedDialogPath(projectPath)) {
          throw new Error(tMain("err.setting.invalid"));
        }
        // The main window may ask too, and then there may be no set-up window to show the question
        // above.
        const parent = liveWindow(getWizardWindow()) ?? liveWindow(getMainWindow());
        // A folder without a configuration raises an error before any question is shown. The file
        // is changed only if the user declines the foreign targets.
        const config = await reviewForeignTargets({
          config: requireProjectConfig(projectPath),
          isKnown,
          showBox: (question) => options.showBox(parent, question),
          updateConfig: (mutate) => updateProjectConfig(projectPath, mutate),
        });
        return open(projectPath, config);
      }),
    { allowMain: true },
  );
  handle("wizard:finish", (requireSender, payload) =>
    oneAtATime(async () => {
      requireSender();
      // The sender check doubles as `requireWindow`, so closing the window while the password is
      // being stored stops the creation.
      const { projectPath, config } = await createWiki(payload, options, requireSender);
      return open(projectPath, config);
    }),
  );
}

/**
 * Requests from embedded frames are refused, even in the right window. The window is looked up at
 * each call, so one that has been closed no longer matches.
 */
export function createSenderGuard(getWindow: () => DesktopWindow | undefined) {
  return ({ window, mainFrame }: RequestEvent): boolean =>
    mainFrame && window === liveWindow(getWindow());
}

/** As high as the page asks, but never higher than the display that the window is on. */
export function fittingHeight(asked: unknown, bounds: Rectangle, screens: Rectangle[]): number {
  // The middle decides which display counts when the window spans two. With displays starting at 0
  // and 1920, a window at 1500 that is 1000 wide has its middle at 2000 and belongs to the second.
  // The far edges are exclusive, so neighbours don't both match.
  const middle = { x: bounds.x + bounds.width / 2, y: bounds.y + bounds.height / 2 };
  const screen = screens.find(
    ({ x, y, width, height }) =>
      middle.x >= x && middle.x < x + width && middle.y >= y && middle.y < y + height,
  );
  // What isn't a number becomes 0 and is then raised to the least height.
  const height = Math.round(Number(asked)) || 0;
  const wanted = Math.min(HEIGHT.most, Math.max(HEIGHT.least, height));
  // The display has the last word, even below the least height: 600 on a display 500 high gives
  // 500. If no display holds the middle, the first one counts; without displays the wish stands.
  return Math.min(wanted, (screen ?? screens[0])?.height ?? wanted);
}

/** Two requests that open a wiki never mix, even while one of them waits for the user. */
function createQueue() {
  // The end of the chain so far. It never rejects, because only caught promises are put here.
  let last: Promise<unknown> = Promise.resolve();
  return <T>(task: () => Promise<T>): Promise<T> => {
    const next = last.then(task);
    // Without the `catch`, one failed task would keep all later ones from running. The caller
    // still gets the failure through `next`.
    last = next.catch(() => {});
    return next;
  };
}
