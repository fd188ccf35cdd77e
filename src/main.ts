// The back end's composition root: start-up, registrations and quit, in order.
import { join } from "node:path";
import { validateBackupDestinationAccess } from "./backup/main/backup-folder";
import { restoreBackupToNewFolder } from "./backup/main/backup-restore";
import { type Backups, connectBackups } from "./backup/main/connect-backups";
import { exportRequests } from "./backup/main/export-requests";
import { followWork } from "./backup/main/running-exports";
import { messageOf } from "./basics/common/errors";
import { type AnswersOfAllFeatures, createRequestRegistry } from "./bridge/main/registry";
import { exchangeBytes } from "./bridge/main/window-bridge";
import type { DesktopAddresses } from "./desktop/desktop";
import { startDesktop } from "./desktop/start-desktop";
import { onMainLanguageChange, setMainLanguage, tMain } from "./i18n/main/i18n-main";
import { describeFailure } from "./i18n/main/system-errors";
import { connectInbox, type Inbox } from "./inbox/main/connect-inbox";
import { serveIncomingImages } from "./inbox/main/incoming-store";
import { connectPacks, type Packs } from "./looks/main/connect-packs";
import { noteRequests } from "./note/main/note-requests";
import { overviewRequests } from "./overview/main/overview-requests";
import { accessRules, followMovesElsewhere } from "./plugins/main/calls/access-store";
import { followHiddenTexts } from "./plugins/main/calls/hidden-texts";
import { connectPlugins, type Plugins } from "./plugins/main/connect-plugins";
import { rebuildIndexAhead } from "./search/main/search";
import { searchRequests } from "./search/main/search-requests";
import { settingsRequests } from "./settings/main/settings-requests";
import { authorizeDialogPath, isAuthorizedDialogPath } from "./shell/main/authorized-folders";
import { startBackgroundTimers } from "./shell/main/background-timers";
import { messageBoxThemed } from "./shell/main/consent-window";
import { languageRequests, shellRequests } from "./shell/main/core-requests";
import { shouldStartHidden } from "./shell/main/main-window";
import { buildMenu } from "./shell/main/menu";
import { adoptCurrentProjectConfig } from "./shell/main/open-project";
import { quitOnSignals } from "./shell/main/quit";
import { NEW_SHELL, revealApplication, type Shell } from "./shell/main/shell";
import { applySpellCheck } from "./shell/main/spell-check";
import {
  endWithoutDesktop,
  reportInstallation,
  reportMissingProfile,
  reportStartFailure,
} from "./shell/main/start-report";
import { openStartupProject, readAheadLastWiki } from "./shell/main/startup-project";
import { handleProjectReady } from "./shell/main/switch-wiki";
import { createTray, refreshTrayMenu } from "./shell/main/tray";
import {
  consumeInitialFolder,
  createWizardWindow,
  openWizardForNewWiki,
} from "./shell/main/wizard-window";
import type { Beginning } from "./start";
import { startAutoSync } from "./sync/main/auto-sync";
import { syncFollowers } from "./sync/main/follow-wiki";
import { createSyncPasswords, type SyncPasswords } from "./sync/main/password-store";
import { isSyncInProgress, runExclusiveSyncMutation } from "./sync/main/sync-lock";
import { syncRequests } from "./sync/main/sync-requests";
import { getSyncStatusSnapshot, resetSyncRuntimeStatus } from "./sync/main/sync-status";
import { requireStorableUrl } from "./sync/main/webdav-client";
import { surviveProcessFailures } from "./system/main/diagnostic-hooks";
import { renewLaunchers, type System, startSystem } from "./system/main/start-system";
import type { ProjectConfig } from "./wiki/common/records";
import { readAppState, setUserDataFolder, writeAppState } from "./wiki/main/app-state";
import { serveAttachments } from "./wiki/main/attachment-address";
import { setEntryRules } from "./wiki/main/entry-rules";
import { filesystemRequests } from "./wiki/main/filesystem-requests";
import { knownWikiRequests } from "./wiki/main/known-projects-requests";
import { requireOpenWiki } from "./wiki/main/project";
import { wizardRequests } from "./wizard/main/wizard-requests";

/**
 * Only the types are stated here. The names must have values at run time, or the first read in
 * startBackEnd throws a ReferenceError.
 */
declare const APPLICATION_VERSION: string;
declare const APPLICATION_DESIGN_CATALOGUE: string;
declare const APPLICATION_LANGUAGE_CATALOGUE: string;
declare const APPLICATION_EXTENSION: { id: string; version: string };

/**
 * Ends early in three cases: without the instance lock, without a host process, and when the
 * desktop doesn't start. Past these, the parts are connected first and the shell is put together
 * from them. Then the features answer requests, and last the wiki or the wizard opens.
 */
export async function startBackEnd(beginning: Beginning): Promise<void> {
  const { packaged, dev, commandLine, hostProcess, instanceLock } = beginning;
  const { application, scripts, pages, userData } = beginning.paths;
  // Stands before all branches, so that the folder is set even on the paths that return early.
  setUserDataFolder(userData);
  if (!instanceLock) {
    if (!hostProcess) return;
    // This desktop serves no addresses, since it is started just to report the missing profile.
    // The catch stands last in the chain, so it covers a failed start as well as a failed report.
    await startDesktop(hostProcess, { segments: {}, schemes: {} })
      .then((desktop) => reportMissingProfile(desktop, userData, beginning.profileError))
      .catch(reportStartFailure);
    return;
  }
  // Stays undefined until the shell is complete. The constant `shell` further down can't be read
  // before its own line has run: that would throw a ReferenceError. Code that may ask earlier
  // therefore gets `() => running` and has to cope with undefined.
  let running: Shell | undefined;
  const system = startSystem({
    version: APPLICATION_VERSION,
    packaged,
    applicationFolder: application,
    userData,
    getShell: () => running,
  });
  reportInstallation(application, pages);

  // The function is handed over now, but may be called only after `shell` has been assigned below.
  // The same holds for plugins, packs, registry and backups.
  const inbox = connectInbox(() => shell, {
    extension: APPLICATION_EXTENSION,
    resourcesPath: scripts,
    executable: join(application, "bin/vrelka-wiki"),
    userDataFolder: userData,
  });
  // Without a host process there is no window to open: the run prepares the browser and leaves its
  // result as the exit code, 0 for success and 1 otherwise.
  if (!hostProcess) {
    process.exitCode = inbox.browsers.prepareBraveFlatpak() ? 0 : 1;
    return;
  }

  // A wiki that cannot be read is told of when it is opened.
  readAheadLastWiki()
    .then(rebuildIndexAhead)
    .catch(() => {});
  // Set before the registry exists, so no request is answered without these rules.
  setEntryRules(accessRules);
  // Plugins and packs need each other. Packs takes `plugins.packs` at once, so plugins comes first
  // and reaches packs through a function, which must not be called before the next statement is
  // done.
  const plugins = connectPlugins(
    () => shell,
    () => packs.refreshLanguages(),
  );
  const packs = connectPacks(() => shell, plugins.packs, {
    designs: APPLICATION_DESIGN_CATALOGUE,
    languages: APPLICATION_LANGUAGE_CATALOGUE,
  });
  // Addresses may be asked for before the shell exists, hence `running` and not `shell`. After a
  // failed start, the result of the catch stands in the place of the desktop, and the check below
  // ends the start.
  const desktop = await startDesktop(
    hostProcess,
    addresses(() => running, plugins, packs),
  ).catch(reportStartFailure);
  if (!desktop) return;
  desktop.onLost(endWithoutDesktop);

  // The registry is made before the shell that holds it. It gets functions, so each request sees
  // the windows, the lock and the wiki as they are at that moment.
  const registry = createRequestRegistry({
    getMainWindow: () => shell.mainWindow,
    getWizardWindow: () => shell.wizardWindow,
    isAppLocked: () => shell.appLocked,
    requireOpenWiki: (mayBeAway) => requireOpenWiki(shell.currentProject, mayBeAway),
    describeFailure,
  });
  const backups = connectBackups(() => shell);
  // Needs the secrets of the desktop, so it can't move above the start of the desktop.
  const passwords = createSyncPasswords(desktop.secrets, userData);
  // Later entries win over earlier ones of the same name: the fields below replace those of
  // NEW_SHELL, and among the services those of the packs replace those spread before them.
  const shell: Shell = {
    ...NEW_SHELL,
    desktop,
    registry,
    instanceLock,
    services: {
      ...system.services,
      ...backups.services,
      ...inbox.services,
      ...plugins.services,
      ...packs.services,
      isSyncInProgress,
      runExclusiveSyncMutation,
      resetSyncRuntimeStatus: () => resetSyncRuntimeStatus(() => running?.mainWindow),
      wikiFollowers: [...syncFollowers(passwords, () => running?.mainWindow), plugins.followWiki],
    },
    paths: { userData, icons: join(application, "assets/icons"), scripts },
    version: APPLICATION_VERSION,
    packaged,
    dev,
    commandLine,
  };
  // From here on, the functions that were given `running` find the shell.
  running = shell;
  followSecondStarts(shell, beginning);
  quitOnSignals(shell);
  renewLaunchers();
  // Comes before the menu and the features: the menu is built with the language set here, and a
  // failed registration is reported in it.
  followLanguage(shell);
  buildMenu(shell);
  // Asked once and kept, so that the two conditions below agree and the tray is created exactly
  // once.
  const startsHidden = shouldStartHidden(shell);
  if (startsHidden) await createTray(shell);
  // The requests are registered before any window is opened by the lines below, so a page finds
  // its answers when it asks.
  startFeatures(shell, system, backups, inbox, plugins, packs, passwords);
  startBackgroundTimers(shell);
  // Not awaited yet: the tray of a visible start is created while the opening is still under way.
  const opening = openStartupProject(shell, () => createWizardWindow(shell));
  // A window that is seen comes first, but the question for a missing wiki may stand for long.
  if (!startsHidden) void createTray(shell);
  // If the opening fails, startBackEnd rejects here and the line below is not reached.
  await opening;
  surviveProcessFailures();
}

function followSecondStarts(shell: Shell, beginning: Beginning): void {
  // The handler is set before the early start is looked at, with no await between, so a second
  // start can't fall between the two.
  beginning.onSecondStart = (activationToken) => revealApplication(shell, activationToken);
  // Whoever asks for a start that is to stay hidden wants to see it all the same.
  const { earlySecondStart } = beginning;
  // Compared with undefined, because an empty token still stands for a start that was asked for.
  if (earlySecondStart !== undefined) revealApplication(shell, earlySecondStart);
}

/** Each feature starts on its own: one that fails never keeps the window from opening. */
function startFeatures(
  shell: Shell,
  system: System,
  backups: Backups,
  inbox: Inbox,
  plugins: Plugins,
  packs: Packs,
  passwords: SyncPasswords,
): void {
  // These read the shell at every call. A project copied into a constant here would go stale with
  // the next switch of the wiki.
  const getCurrentProject = () => shell.currentProject;
  const getMainWindow = () => shell.mainWindow;
  const onProjectConfigLoaded = (path: string, config: ProjectConfig) =>
    adoptCurrentProjectConfig(shell, path, config);
  const onProjectReady = (path: string, config: ProjectConfig) =>
    handleProjectReady(shell, path, config);
  const isAuthorized = (folder: unknown) => isAuthorizedDialogPath(shell, folder);
  // The requests for sync and the automatic sync share this one object, so both work with the same
  // passwords and followers.
  const syncOptions = {
    getCurrentProject,
    getMainWindow,
    onProjectConfigLoaded,
    passwords,
    followMoves: followMovesElsewhere,
    followTexts: followHiddenTexts,
  };

  // Each entry is a function, so that its answers are built inside safeRegister. What throws while
  // they are built costs this one feature and not the others.
  const requests: AnswersOfAllFeatures = {
    shell: () => shellRequests(shell),
    i18n: () => languageRequests,

    wiki: () => ({
      ...filesystemRequests({
        requireOpenWiki: () => requireOpenWiki(shell.currentProject),
        onProjectConfigLoaded,
        runExclusiveSyncMutation,
        openFolder: (path) => shell.desktop.openPath(path),
      }),
      ...knownWikiRequests({
        getCurrentProject,
        readAppState,
        writeAppState,
        onProjectReady,
        onCreateWikiInFolder: (folder) => openWizardForNewWiki(shell, folder),
        isAuthorizedDialogPath: isAuthorized,
      }),
    }),
    backup: () => ({
      ...backups.requests,
      ...exportRequests({
        desktop: shell.desktop,
        getCurrentProject,
        getMainWindow,
        isWikiChanging: isSyncInProgress,
        fontsFolder: join(shell.paths.scripts, "pages/css/fonts"),
      }),
    }),
    inbox: () => inbox.requests,
    plugins: () => plugins.requests(onProjectConfigLoaded),
    looks: packs.requests,
    search: () => searchRequests,
    note: () => noteRequests,
    overview: () => overviewRequests,
    settings: () =>
      settingsRequests({
        desktop: shell.desktop,
        onProjectConfigLoaded,
        authorizeDialogPath,
        isAuthorizedDialogPath: isAuthorized,
        validateBackupDestinationAccess,
        // The signal comes from followWork and is spread last, so it replaces one that the options
        // may carry.
        restoreBackupToNewFolder: (zip, folder, options) =>
          followWork((signal) => restoreBackupToNewFolder(zip, folder, { ...options, signal })),
      }),
    sync: () => syncRequests(syncOptions),
    system: () =>
      system.requests(shell, {
        getSyncStatusSnapshot,
        getCurrentBackupStatus: backups.getCurrentBackupStatus,
        getClipReceiverStatus: inbox.getClipReceiverStatus,
      }),
    wizard: () =>
      wizardRequests({
        ...passwords,
        desktop: shell.desktop,
        // The wizard gets the bare response of the message box, not the whole result.
        showBox: async (parent, question) =>
          (await messageBoxThemed(shell, parent, question)).response,
        getWizardWindow: () => shell.wizardWindow,
        getMainWindow,
        onProjectReady,
        consumeInitialFolder: () => consumeInitialFolder(shell),
        authorizeDialogPath,
        isAuthorizedDialogPath: isAuthorized,
        validateBackupDestinationAccess,
        requireStorableUrl,
      }),
  };
  // Registers in the order written above. The label is made from the key, so a failure of `wiki`
  // is reported as "wikiRequests".
  for (const [feature, answers] of Object.entries(requests)) {
    safeRegister(shell, `${feature}Requests`, () => shell.registry.add(answers()));
  }
  safeRegister(shell, "startAutoSync", () => startAutoSync(syncOptions));
  safeRegister(shell, "startWebClipReceiver", inbox.startReceiver);
  // A development run would take the browsers away from the installed application.
  if (shell.packaged) safeRegister(shell, "renewNativeHost", inbox.browsers.renewNativeHost);
}

/**
 * Catches what `register` throws while it runs, writes it to the console and records it as a
 * diagnostic. The caller then goes on with the next registration.
 */
function safeRegister(shell: Shell, label: string, register: () => void): void {
  try {
    register();
  } catch (error) {
    console.error(`[Vrelka Wiki] Registrierung fehlgeschlagen: ${label}`, error);
    shell.services.recordDiagnostic({
      source: "main",
      kind: "startup-registration-failed",
      title: tMain("diagnostics.startFailed"),
      message: messageOf(error),
      stack: error instanceof Error ? (error.stack ?? null) : null,
      details: { component: label },
    });
  }
}

/** Menu, tray and spell checker speak the language of the application. */
function followLanguage(shell: Shell): void {
  // Set before the listener below is added, so this first choice redraws nothing; startBackEnd
  // builds the menu right after. A language that isn't stored is passed on as an empty string.
  setMainLanguage(String(readAppState().language ?? ""));
  // The menu and the tray hold finished texts, so they are built anew with each change. The tray
  // may not exist yet, which is why its tooltip is set with `?.`.
  onMainLanguageChange(() => {
    buildMenu(shell);
    refreshTrayMenu(shell);
    shell.tray?.setTooltip(tMain("tray.tooltip"));
    applySpellCheck(shell);
  });
}

function addresses(
  getShell: () => Shell | undefined,
  { schemes }: Plugins,
  { segments }: Packs,
): DesktopAddresses {
  // Until the shell exists, the two folders are asked for with an undefined path. Segments of the
  // packs come last and win over a fixed one of the same name.
  return {
    segments: {
      "~bytes": exchangeBytes,
      attachments: serveAttachments(() => getShell()?.currentProject.path),
      "incoming-images": serveIncomingImages(() => getShell()?.currentProject.path),
      ...segments,
    },
    schemes,
  };
}
