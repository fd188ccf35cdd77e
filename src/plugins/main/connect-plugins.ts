// Joins the modules of the plugin system to each other, to the wiki and to the main window.
import { existsSync, readFileSync } from "node:fs";
import { basename, extname, join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import type { AnswersOf } from "../../bridge/main/registry";
import { sendEvent } from "../../bridge/main/window-bridge";
import type { AddressHandler } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { messageBoxThemed, showConsentWindow } from "../../shell/main/consent-window";
import { liveWindow, type Shell, type ShellServices } from "../../shell/main/shell";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { createNote, readNote, writeNote } from "../../wiki/main/notes";
import { type ProjectConfigListener, requireWikiFolder } from "../../wiki/main/project";
import { getSearchDocuments } from "../../wiki/main/search-documents";
import { readAccessRules, withCurrentRules } from "./calls/access-store";
import { createPluginGate, type PluginGate } from "./calls/plugin-gate";
import {
  ALLOWED_SAVE_EXTENSIONS,
  createPluginMethods,
  type FileToSave,
  type MethodServices,
} from "./calls/plugin-methods";
import { createPluginNetwork, type PluginNetwork } from "./calls/plugin-network";
import { createPluginPace, type PluginPace } from "./calls/plugin-pace";
import { createPluginProtocolHandler, PLUGIN_SCHEME, textResponse } from "./calls/plugin-scheme";
import { PluginGateError, type PluginMethodTable } from "./calls/plugin-services";
import { createPluginStorage } from "./calls/plugin-storage";
import { createReaderThread } from "./calls/reader-thread";
import { type ResourceMonitor, startResourceMonitor } from "./calls/resource-monitor";
import { type ActivityStore, createActivityStore } from "./changes/activity-store";
import {
  type Approvals,
  consentDetail,
  consentWarning,
  createApprovals,
} from "./changes/approvals";
import { createPluginNoteCreator } from "./changes/note-creator";
import { createPlanEngine, type PlanEngine } from "./changes/plan-engine";
import type { UndoServices } from "./changes/plan-undo";
import { createStructureOps } from "./changes/structure-ops";
import { seedDefaultPlugins, upgradeDefaultPlugins } from "./installed/default-plugins";
import { packAccess } from "./installed/pack-access";
import {
  createPluginManager,
  type EnableConsentRequest,
  type PluginManager,
} from "./installed/plugin-manager";
import { pluginRequests } from "./plugin-requests";

/** What the request handlers work with. */
export interface PluginSystem {
  readonly shell: Shell;
  readonly pluginsDir: string;
  readonly manager: PluginManager;
  readonly methods: PluginMethodTable;
  readonly gate: PluginGate;
  readonly approvals: Approvals;
  readonly resources: ResourceMonitor;
  readonly network: PluginNetwork;
  readonly pace: PluginPace;
  readonly activity: ActivityStore;
  /**
   * Narrowed on purpose of the type: request handlers can ask for more changes or wait for the
   * engine, but can't propose a plan through this field.
   */
  readonly planEngine: Pick<PlanEngine, "moreChanges" | "whenSettled">;
  readonly undoServices: UndoServices;
  /**
   * A function and not a value, because the setting is read from the app state at each call and
   * can change while the system runs.
   */
  isWriteEnabled(): boolean;
}

/**
 * `requests` has to be called before the rest has any effect. Until then `packs` throws, the
 * scheme answers 404, and cancelling work or following a wiki does nothing.
 */
export interface Plugins {
  services: Pick<ShellServices, "cancelPendingPluginWork">;
  followWiki: ShellServices["wikiFollowers"][number];
  schemes: Record<string, AddressHandler>;
  /** Raises an error before the requests have been made. */
  packs(): ReturnType<typeof packAccess>;
  requests(onProjectConfigLoaded: ProjectConfigListener): AnswersOf<"plugins">;
}

/**
 * Takes a getter for the shell because the shell is first needed when `requests` runs, while the
 * returned object, with its scheme handler, can be handed out earlier.
 */
export function connectPlugins(
  getShell: () => Shell,
  /** Runs after every change of plugins, and is waited for. */
  onPluginsChanged: () => Promise<void>,
): Plugins {
  // Shared by the closures below and set by `requests` alone. They read it at each call, so they
  // notice the system as soon as it is there.
  let system: PluginSystem | undefined;
  return {
    services: { cancelPendingPluginWork: () => system?.approvals.cancelForProjectSwitch() },
    followWiki: (oldPath, newPath) => system?.activity.followWiki(oldPath, newPath),
    // The scheme stands from the start; before the plugins are there it has nothing to give.
    schemes: {
      [PLUGIN_SCHEME]: async ({ method, host, path }) => {
        const { status, headers, body, file } = system
          ? await serve(system, { method, host, path })
          : textResponse(404, "Nicht gefunden");
        // The content type travels in a field of its own, so it is taken out of the headers;
        // without one it is an empty string.
        const { "content-type": contentType = "", ...others } = headers;
        // An answer carries either a file or a body: when there is a file, the body is left out.
        return { status, contentType, headers: others, ...(file ? { file } : { body }) };
      },
    },
    packs() {
      if (!system) throw new Error("The plugin system has not started.");
      return packAccess(system);
    },
    requests(onProjectConfigLoaded) {
      // Each call builds a new system that takes the place of the last one, with its own reader,
      // network and monitor, so this belongs to the start and not to a repeated step.
      system = createPluginSystem(getShell(), onProjectConfigLoaded);
      return pluginRequests(system, onPluginsChanged);
    },
  };
}

/**
 * Builds the parts in the order in which they need each other. State that can change, such as the
 * window, the project and the settings, is passed as functions that look it up when called; a
 * value copied here would stay as it was at the start.
 */
function createPluginSystem(
  shell: Shell,
  onProjectConfigLoaded: ProjectConfigListener,
): PluginSystem {
  const pluginsDir = join(shell.paths.userData, "plugins");
  seedDefaultPlugins({ pluginsDir, readState: readAppState, writeState: writeAppState });
  upgradeDefaultPlugins({ pluginsDir });
  const getMainWindow = () => shell.mainWindow;
  const approvals = createApprovals(getMainWindow);
  const manager = createPluginManager({
    getPluginsDir: () => pluginsDir,
    readState: () => readAppState().plugins,
    writeState: (plugins) => writeAppState({ plugins }),
    readSettings: () => readAppState().pluginSettings,
    writeSettings: (pluginSettings) => writeAppState({ pluginSettings }),
    confirmEnable: (request) => confirmEnable(shell, request),
    appVersion: shell.version,
  });
  // A setting that was never stored counts as off, since only a stored `true` allows writing.
  const isWriteEnabled = () => readAppState().pluginWriteAccess === true;
  // For work that can't go on without a wiki: it throws when none is open, and the folder is
  // checked again at each call. The activity store gets the bare path instead, so it has to cope
  // with there being none.
  const getProjectPath = () => {
    const { path } = shell.currentProject;
    if (!path) throw new PluginGateError("NO_PROJECT", tMain("err.plugin.noWiki"));
    requireWikiFolder(path);
    return path;
  };
  // Has to stand before the network, which takes `pace.rest` while it is being created.
  const pace = createPluginPace();
  const network = createPluginNetwork({
    appVersion: shell.version,
    emit(event) {
      sendEvent(getMainWindow(), "plugins:stream", event);
      // What the network sends to the window counts towards the pace of the plugin that the event
      // belongs to.
      pace.countMessage(event.pluginId, event);
    },
    rest: pace.rest,
  });
  const reader = createReaderThread(join(shell.paths.scripts, "note-reader.js"));
  // Path and rules are taken in one go, so the rules belong to the wiki that is read. Without an
  // open wiki the path is empty; nothing is thrown here.
  const readableWiki = () => {
    const path = shell.currentProject.path ?? "";
    return { path, rules: readAccessRules(path) };
  };
  const activity = createActivityStore({
    read: () => readAppState().pluginActivity,
    write: (pluginActivity) => writeAppState({ pluginActivity }),
    getProjectPath: () => shell.currentProject.path,
  });
  const structure = createStructureOps({ getProjectPath, onProjectConfigLoaded });
  // The plan engine and the undo share this access. A write names the version it expects, and the
  // project path is looked up anew for each note.
  const noteAccess = {
    readNote: (relPath: string) => readNote(getProjectPath(), relPath),
    writeNote: (relPath: string, body: string, expectedVersion: string) =>
      writeNote(getProjectPath(), relPath, body, null, expectedVersion),
  };
  const noteCreator = createPluginNoteCreator({
    requestConfirmation: approvals.requestCreateConfirmation,
    createNote,
    getProject: () => shell.currentProject,
    isWriteEnabled,
    onCreated(report) {
      const { title, relPath } = report;
      // Logged before the window hears of the new note, so the activity already holds the entry
      // when the event goes out.
      activity.log(report, { action: "note.create", title, relPath });
      sendEvent(getMainWindow(), "plugins:notesChanged", report);
    },
    onFailed: (report) => sendEvent(getMainWindow(), "plugins:createFailed", report),
  });
  const planEngine = createPlanEngine({
    ...noteAccess,
    isQuickEdit: manager.isQuickEditEnabled,
    hasOpenDirty: approvals.queryOpenDirty,
    isWriteEnabled,
    getProjectPath,
    getSearchDocuments,
    getRules: readAccessRules,
    structure,
    // The wiki is looked up inside the callback, so each run of it works with the path and rules
    // of that moment. `answerAside` below does the same.
    workOut: (actions) => withCurrentRules(() => reader.workOut(readableWiki(), actions)),
    // Asked anew each time; a plugin that has been removed has no status and so counts as
    // inactive.
    isActive: (pluginId) => manager.getPlugin(pluginId)?.status === "enabled",
    requestApproval: approvals.requestPlanApproval,
    activity,
    onApplied: (info) => sendEvent(getMainWindow(), "plugins:planApplied", info),
  });
  const services: MethodServices = {
    getCurrentProject: () => shell.currentProject,
    getAppVersion: () => shell.version,
    answerAside: (method, params) =>
      withCurrentRules(() => reader.answer(readableWiki(), method, params)),
    getPluginSettings: manager.getSettingValues,
    openNote: (relPath, pluginId) =>
      sendEvent(getMainWindow(), "plugins:openNote", { pluginId, relPath }),
    saveFile: (file) => saveFile(shell, file),
    storage: createPluginStorage({
      read: () => readAppState().pluginStorage,
      write: (pluginStorage) => writeAppState({ pluginStorage }),
    }),
    network,
    noteCreator,
    planEngine,
  };
  const methods = createPluginMethods(services);
  return {
    shell,
    pluginsDir,
    manager,
    methods,
    gate: createPluginGate({ getPlugin: manager.getPlugin, methods, pace }),
    approvals,
    resources: startResourceMonitor(shell),
    network,
    pace,
    activity,
    planEngine,
    undoServices: { ...noteAccess, activity, structure },
    isWriteEnabled,
  };
}

/**
 * Answers one request for a plugin's file. The scripts, styles and fonts of the application are
 * read from disk only when the handler asks for them.
 */
async function serve(
  { shell, pluginsDir, manager, pace }: PluginSystem,
  request: { method: string; host: string; path: string },
) {
  const read = (file: string) => readFileSync(join(shell.paths.scripts, file));
  const answer = createPluginProtocolHandler({
    getPluginsDir: () => pluginsDir,
    getPlugin: manager.getPlugin,
    readSdk: () => read("plugin-sdk.js"),
    readTheme: () => read("plugin-theme.css"),
    readFont: (name) => read(`pages/assets/fonts/${name}`),
  });
  // Files don't wait for what the plugin's pages have asked, nor the other way round.
  const line = `${request.host}/`;
  // Waits for a turn in this host's line. The turn is given back in `finally`, as a request that
  // failed would otherwise keep its place.
  const leave = await pace.enter(line);
  try {
    const response = pace.measure(line, () => answer(request));
    pace.countBytes(line, response.body.length);
    return response;
  } finally {
    leave();
  }
}

/**
 * Asks in the application's own window first and falls back to a system dialog only if that window
 * raises an error. A refusal is a normal answer and doesn't lead to a second question.
 */
async function confirmEnable(shell: Shell, request: EnableConsentRequest): Promise<boolean> {
  const { name, permissions, networkHosts } = request;
  const texts = {
    title: tMain("err.consent.title"),
    message: tMain("err.consent.message", { name }),
  };
  const enable = tMain("err.consent.enable");
  const cancel = tMain("err.cancel");
  // The `await` in the return below matters: without it a rejected promise would leave this
  // function past the `catch`, and the system dialog would never be shown.
  try {
    // Long names of servers can't push the warning out of sight there.
    return await showConsentWindow(shell, shell.mainWindow, {
      ...texts,
      detail: consentDetail(permissions, networkHosts, ""),
      warning: consentWarning(permissions, networkHosts).trim(),
      grave: tMain("err.consent.high").trim(),
      enable,
      cancel,
    });
  } catch (error) {
    console.warn("Einwilligungsfenster nicht verfügbar, System-Dialog:", messageOf(error));
    const parent = liveWindow(shell.mainWindow);
    // Button 0 enables and button 1 cancels. Cancel is both the default and the answer to a closed
    // dialog, so a plugin is enabled only by choosing that button.
    const answer = await shell.desktop.showMessage({
      ...texts,
      detail: consentDetail(permissions, networkHosts),
      ...(parent && { parent }),
      kind: "question",
      buttons: [enable, cancel],
      defaultId: 1,
      cancelId: 1,
    });
    return answer === 0;
  }
}

/** The user picks the place; the plugin only learns the name. */
async function saveFile(shell: Shell, file: FileToSave) {
  const { pluginName, suggestedName, extension, content } = file;
  // Extensions come with their dot, while the dialog's filters want them without: ".txt" becomes
  // "txt". The wanted one is listed first and taken out of the others, so it doesn't appear twice.
  const wanted = extension.slice(1);
  const others = ALLOWED_SAVE_EXTENSIONS.map((ending) => ending.slice(1));
  const parent = liveWindow(shell.mainWindow);
  const chosen = await shell.desktop.chooseSaveFile({
    ...(parent && { parent }),
    title: tMain("err.plugin.saveTitle", { name: pluginName }),
    defaultPath: suggestedName,
    filters: [wanted, ...others.filter((other) => other !== wanted)].map((ending) => ({
      name: tMain("err.plugin.fileFilter", { ext: ending.toUpperCase() }),
      extensions: [ending],
    })),
  });
  if (!chosen) return { saved: false };
  // Compared in lower case, so an ending typed in capitals passes too. Any allowed ending is kept,
  // even if it isn't the suggested one; otherwise the extension is appended, and with ".txt" the
  // name "list.abc" becomes "list.abc.txt".
  const isAllowed = ALLOWED_SAVE_EXTENSIONS.includes(extname(chosen).toLowerCase());
  const path = isAllowed ? chosen : chosen + extension;
  // The dialog has asked about the name that was chosen, not about this one.
  if (path !== chosen && existsSync(path) && !(await confirmReplacement(shell, basename(path)))) {
    return { saved: false };
  }
  // A failed write raises its error to the caller and is not reported as `saved: false`, which
  // stands for a user who backed out.
  atomicWriteFileSync(path, content);
  return { saved: true, fileName: basename(path) };
}

/**
 * The buttons stand the other way round than in `confirmEnable`: 0 cancels and 1 replaces. Closing
 * the box gives 0, so the existing file stays.
 */
async function confirmReplacement(shell: Shell, name: string): Promise<boolean> {
  const { response } = await messageBoxThemed(shell, shell.mainWindow, {
    kind: "question",
    title: tMain("err.plugin.replaceTitle"),
    message: tMain("err.plugin.replaceMessage", { name }),
    buttons: [tMain("err.cancel"), tMain("err.plugin.replace")],
    defaultId: 0,
    cancelId: 0,
  });
  return response === 1;
}
