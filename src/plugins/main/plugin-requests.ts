// What the main window may ask of the plugin system. No other page has any of it.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { messageOf } from "../../basics/common/errors";
import { isRecord, withOwnValue } from "../../basics/common/objects";
import { makeFolder } from "../../basics/main/make-folder";
import { type AnswersOf, anyValue, askingWindow, fromMainWindow } from "../../bridge/main/registry";
import { leaveText, sendEvent } from "../../bridge/main/window-bridge";
import { tMain } from "../../i18n/main/i18n-main";
import { messageBoxThemed } from "../../shell/main/consent-window";
import { liveWindow } from "../../shell/main/shell";
import { readAppState, writeAppState } from "../../wiki/main/app-state";
import { getSearchDocuments } from "../../wiki/main/search-documents";
import { byItself } from "../../wiki/main/write-order";
import type { Opened } from "../common/channels";
import type { PluginAccessOverview, PluginAccessRules, PluginTaskSummary } from "../common/records";
import { changeRules, emptyRules, isNewRuleIdle, summarize } from "./calls/access-rules";
import { readAccessRules, writeAccessRules } from "./calls/access-store";
import { LONG_RESULT, writeInPieces } from "./calls/long-results";
import type { PluginTask } from "./calls/note-queries";
import { answerPluginCall } from "./calls/plugin-gate";
import { lengthOf } from "./calls/plugin-pace";
import { undoPlan } from "./changes/plan-undo";
import type { PluginSystem } from "./connect-plugins";
import { installPluginFlow } from "./installed/plugin-install";

/**
 * The task figures depend on this plugin being enabled; without it summarizeTasks answers that
 * none are available.
 */
const TASK_CALENDAR = "aufgaben-kalender";
const HANDBOOK = "PLUGIN-ENTWICKLUNG";

/**
 * Builds the table of channels and their answers. Most arguments are let in as anyValue, so the
 * handlers narrow them: identifiers through String, switches by comparing with true. A change to
 * undo that is no number becomes NaN, which equals no index; undoPlan then takes back nothing,
 * whereas undefined would stand for the whole plan.
 */
export function pluginRequests(
  system: PluginSystem,
  onPluginsChanged: () => Promise<void>,
): AnswersOf<"plugins"> {
  const { shell, manager, approvals, resources, activity } = system;
  /** What the settings page holds of the rules about hidden notes. */
  let shownRules: PluginAccessRules | undefined;
  // Has the parameters of sendEvent without the window, which is looked up at each call, so an
  // event goes to the main window of that moment.
  const send: typeof sendEvent extends (window: never, ...rest: infer Rest) => void
    ? (...rest: Rest) => void
    : never = (...rest) => sendEvent(shell.mainWindow, ...rest);

  // Leaves open questions to the user alone; endWork is the one that cancels these too.
  function endRequests(id: string): void {
    system.network.cancelAll(id);
    system.pace.forget(id);
  }

  /** Nothing of a plugin that is not active goes on. */
  function endWork(id: string): void {
    endRequests(id);
    approvals.cancelOf(id);
  }

  function showAccess(): PluginAccessOverview {
    const access = describeAccess(system);
    // Remembered as the state the page now shows, since setAccess needs it to make sense of what
    // the page sends back.
    shownRules = access.rules;
    return access;
  }

  /** The window takes up what has become of its notes. */
  async function onceSettled(planId: unknown, answer: () => boolean): Promise<{ ok: boolean }> {
    // Asked for before the answer is given, because the answer may let the plan run to its end,
    // and there would then be nothing left to wait for.
    const settled = system.planEngine.whenSettled(String(planId));
    const ok = answer();
    if (ok) await settled;
    return { ok };
  }

  async function changed(id: string): Promise<void> {
    send("plugins:changed", { id });
    await onPluginsChanged();
  }

  return {
    "dashboard:taskSummary": fromMainWindow([], () => summarizeTasks(system)),
    "plugins:list": fromMainWindow([], manager.list),
    "plugins:commands": fromMainWindow([], manager.listCommands),
    "plugins:panels": fromMainWindow([], manager.listPanels),

    "plugins:setEnabled": fromMainWindow([anyValue, anyValue], async (id, enabled) => {
      const result = await manager.setEnabled(id, enabled);
      // A plugin that was to be switched on but did not reach "enabled" is treated like one
      // switched off, so no request or question of it remains.
      if (!enabled || !result.ok || result.status !== "enabled") endWork(String(id));
      await changed(String(id));
      return result;
    }),
    "plugins:install": fromMainWindow([], () =>
      installPluginFlow({
        pluginsDir: system.pluginsDir,
        pickSource: () => pickArchive(system),
        confirmOverwrite: (plugin) => confirmUpdate(system, plugin),
        async beforeReplace(id) {
          // endWork follows the wait: called before it, it would miss whatever the plugin began
          // while revoke was still running.
          await manager.revoke(id);
          endWork(id);
        },
        onInstalled: ({ id }) => changed(id),
      }),
    ),
    "plugins:uninstall": fromMainWindow([anyValue], async (id) => {
      // Happens whatever uninstall answers, so even a plugin that stays installed loses its
      // running requests and open questions.
      endWork(String(id));
      const result = manager.uninstall(id);
      // Stored data goes only after success, and under the identifier that the manager returns,
      // not the raw value from the page.
      if (result.ok) {
        forgetStorage(result.id);
        await changed(result.id);
      }
      return result;
    }),

    "plugins:getSettings": fromMainWindow([anyValue], manager.getSettingsWithHost),
    "plugins:setSetting": fromMainWindow([anyValue, anyValue, anyValue], async (id, key, value) => {
      const result = await manager.setSetting(String(id), key, value);
      if (result.ok) send("plugins:settingsChanged", { id: String(id) });
      return result;
    }),
    "plugins:resetSettings": fromMainWindow([anyValue], async (id) => {
      const result = await manager.resetSettings(String(id));
      if (result.ok) send("plugins:settingsChanged", { id: String(id) });
      return result;
    }),

    "plugins:invoke": fromMainWindow(
      [askingWindow, anyValue, anyValue, anyValue],
      async (window, id, method, params) => {
        // Parameters may come as bytes, which are decoded as UTF-8; anything else goes on to the
        // gate unchanged.
        const text = params instanceof Uint8Array ? new TextDecoder().decode(params) : params;
        const answer = await answerPluginCall(system.gate, id, method, text);
        // The page has no use for it but to hand it on.
        const isLong = answer.ok && lengthOf(answer.result) > LONG_RESULT;
        // A result above LONG_RESULT is left with the window in pieces, and the answer carries
        // only what leaveText returns, under waiting. One of exactly that length is still sent
        // directly, as are refusals.
        return isLong
          ? { ok: true, waiting: leaveText(window, writeInPieces(answer.result)) }
          : answer;
      },
    ),

    "plugins:ended": fromMainWindow([anyValue], (id) => endRequests(String(id))),

    "plugins:confirmCreateResult": fromMainWindow([anyValue, anyValue], (id, decision) => ({
      ok: approvals.answerCreate(id, decision),
    })),
    "plugins:confirmPlanResult": fromMainWindow([anyValue, anyValue], (id, decision) =>
      onceSettled(id, () => approvals.answerPlan(id, decision)),
    ),
    "plugins:moreChanges": fromMainWindow([anyValue, anyValue, anyValue], (id, index, start) =>
      system.planEngine.moreChanges(id, index, Number(start)),
    ),
    "plugins:openDirtyReply": fromMainWindow([anyValue, anyValue], async (id, dirty) => {
      // Wrapped in a function so that onceSettled can ask for whenSettled before the reply takes
      // effect. Only a plain false lets a quick edit go on without a dialog; for any other reply,
      // waiting for the end would hold this call until the user has decided.
      const answer = () => approvals.answerOpenDirty(id, dirty);
      // The user is asked about the plan now.
      return dirty === false ? onceSettled(id, answer) : { ok: answer() };
    }),

    "plugins:setWriteAccess": fromMainWindow([anyValue], (wanted) => {
      // Anything but true switches writing off, even 1 or "true".
      const enabled = wanted === true;
      // Stored first: whoever waits then learns the true reason.
      writeAppState({ pluginWriteAccess: enabled });
      if (!enabled) approvals.cancelEverythingPending();
      return { ok: true, enabled };
    }),
    "plugins:emergencyStop": fromMainWindow([], () => {
      // The same order as in setWriteAccess: a proposal that goes on with nothing approved asks
      // for the write switch first, and only then counts a denial.
      writeAppState({ pluginWriteAccess: false });
      approvals.cancelEverythingPending();
      send("plugins:emergencyStopped", {});
      return { ok: true };
    }),

    "plugins:getActivity": fromMainWindow([], () => ({
      enabled: system.isWriteEnabled(),
      log: activity.list(),
    })),
    "plugins:undo": fromMainWindow([anyValue, anyValue], (planId, change) =>
      byItself(() =>
        undoPlan(system.undoServices, planId, typeof change === "number" ? change : Number.NaN),
      ),
    ),
    "plugins:undoPlan": fromMainWindow([anyValue], (planId) =>
      byItself(() => undoPlan(system.undoServices, planId)),
    ),

    "plugins:resources": fromMainWindow([], resources.report),
    "plugins:setLimits": fromMainWindow([anyValue], (memoryMB) => {
      // An empty answer means that the value was not accepted; otherwise the page gets the limits
      // that now hold.
      const limits = resources.setMemoryLimit(memoryMB);
      return limits ? { ok: true, limits } : { ok: false, error: "invalid-value" };
    }),

    "plugins:getAccess": fromMainWindow([], showAccess),
    "plugins:setAccess": fromMainWindow([anyValue], (rules) => {
      const { path } = shell.currentProject;
      if (!path) return { ok: false, error: "no-project" };
      const before = readAccessRules(path);
      // Three states go in: what is stored, what the page last showed and what it wants. The
      // middle one makes it possible to tell the page's own changes from rules stored in the
      // meantime; if nothing was shown yet, the stored rules take its place.
      const next = changeRules(before, shownRules ?? before, rules);
      if (!next) return { ok: false, error: "too-many" };
      writeAccessRules(path, next);
      // Compares with the rules read before the write. showAccess then reads the stored ones again
      // and makes them the shown state for the next change.
      const isIdle = isNewRuleIdle(getSearchDocuments(path), next, before);
      return { ok: true, ...showAccess(), isIdle };
    }),

    "plugins:openFolder": fromMainWindow([], () =>
      open(async () => {
        // The folder may not exist yet, and openPath needs something to open.
        makeFolder(system.pluginsDir);
        await shell.desktop.openPath(system.pluginsDir);
      }),
    ),
    "plugins:openDocs": fromMainWindow([], () => {
      // The order of the endings is the preference: the md file is opened only where there is no
      // html file.
      const file = ["html", "md"]
        .map((ending) => join(shell.paths.scripts, "docs", `${HANDBOOK}.${ending}`))
        .find(existsSync);
      if (!file) return { ok: false, error: tMain("err.plugin.docsMissing") };
      return open(() => shell.desktop.openExternal(pathToFileURL(file).href));
    }),
  };
}

/** The user alone names the file; a page can pass no path. */
function pickArchive({ shell }: PluginSystem): Promise<string | undefined> {
  // Without a live window the spread adds nothing, and the dialog is opened without a parent.
  const parent = liveWindow(shell.mainWindow);
  return shell.desktop.chooseFile({
    ...(parent && { parent }),
    title: tMain("err.plugin.installTitle"),
    confirmLabel: tMain("err.plugin.installButton"),
    filters: [{ name: tMain("err.plugin.archiveFilter"), extensions: ["zip"] }],
  });
}

async function confirmUpdate(
  { shell }: PluginSystem,
  { name, version }: { name: string; version: string },
): Promise<boolean> {
  const { response } = await messageBoxThemed(shell, shell.mainWindow, {
    kind: "question",
    title: tMain("err.plugin.updateTitle"),
    message: tMain("err.plugin.updateMessage", { name, version }),
    detail: tMain("err.plugin.updateDetail"),
    buttons: [tMain("err.cancel"), tMain("err.plugin.update")],
    defaultId: 0,
    cancelId: 0,
  });
  // The number is the button's place: 0 is cancel, 1 is update. As defaultId and cancelId are both
  // 0, neither Enter nor closing the dialog replaces a plugin.
  return response === 1;
}

/** Only numbers leave the back end; the start page shows no task. */
async function summarizeTasks({ manager, methods }: PluginSystem): Promise<PluginTaskSummary> {
  if (manager.getPlugin(TASK_CALENDAR)?.status !== "enabled") return { available: false };
  try {
    const context = { pluginId: "", pluginName: "", permissions: [], networkHosts: [] };
    // If the method is missing, answer is undefined and reading its tasks raises an error, which
    // the catch below turns into "not available".
    const answer = (await methods["notes.getTasks"]?.handler(context, undefined)) as {
      tasks: PluginTask[];
      truncated?: true;
    };
    const now = new Date();
    // Gives the local day, which toISOString would not do near midnight. The parts 2030, 3 and 7
    // become "2030-03-07"; the padding is what makes comparing as text agree with the calendar.
    const today = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
      .map((part) => String(part).padStart(2, "0"))
      .join("-");
    const open = answer.tasks.filter(({ completed }) => !completed);
    // A task due today is not overdue, and one without a due date never is. Overdue tasks are also
    // part of the open count.
    const overdue = open.filter(({ due }) => due && due < today).length;
    return {
      available: true,
      open: open.length,
      overdue,
      truncated: answer.truncated === true,
    };
  } catch {
    return { available: false };
  }
}

function describeAccess({ shell }: PluginSystem): PluginAccessOverview {
  const { path } = shell.currentProject;
  // With no wiki open the page still gets a complete overview, made from empty rules and no
  // documents.
  const rules = path ? readAccessRules(path) : emptyRules();
  const documents = path ? getSearchDocuments(path) : [];
  return { hasProject: Boolean(path), rules, ...summarize(documents, rules) };
}

/** A plugin that comes later under the same identifier must not find the old one's data. */
function forgetStorage(pluginId: string): void {
  const { pluginStorage } = readAppState();
  // hasOwn keeps an identifier such as "constructor" from matching something inherited, and
  // nothing is written when there is no entry to remove.
  if (!isRecord(pluginStorage) || !Object.hasOwn(pluginStorage, pluginId)) return;
  writeAppState({ pluginStorage: withOwnValue(pluginStorage, pluginId, undefined) });
}

async function open(work: () => Promise<unknown>): Promise<Opened> {
  try {
    await work();
    return { ok: true };
  } catch (error) {
    // Failures become an answer with their text, so the page can show them and the call itself
    // does not reject.
    return { ok: false, error: messageOf(error) };
  }
}
