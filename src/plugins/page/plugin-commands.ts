// Runs the commands of plugins and opens their panels, and tells the user how that went.
import { insertAtCursor } from "../../editor/page/open-text";
import { handsRest } from "../../frame/page/attention";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { features } from "../../frame/page/features";
import { runCommand } from "../../frame/page/menus/commands";
import { showsOpenNote } from "../../frame/page/view-mode";
import { t } from "../../i18n/page/i18n";
import type { PluginCommand, PluginPanel } from "../common/records";
import type { PluginHost } from "./plugin-host";
import { showPluginNotice } from "./plugin-notice";
import type { PluginHostErrorCode } from "./running-page";

const TASKS = "aufgaben-kalender";
export const BUILDING_BLOCKS = "editor-bausteine";

/**
 * Maps each error code to the last part of its translation key. `satisfies` makes a newly added
 * code a type error until it has an entry here.
 */
const FAILURES = {
  PLUGIN_SUSPENDED: "suspended",
  READY_TIMEOUT: "readyTimeout",
  COMMAND_TIMEOUT: "commandTimeout",
  STOPPED: "stopped",
  BAD_COMMAND: "badCommand",
  BAD_PAGE: "badPage",
  BAD_ID: "badId",
} as const satisfies Record<PluginHostErrorCode, string>;

/**
 * Some commands are carried out by the application itself; the rest go to the plugin's page.
 * Anything with a message, which includes every failure, ends in a dialog, and a silent success in
 * a short notice.
 */
export async function runPluginCommand(host: PluginHost, command: PluginCommand): Promise<void> {
  const { pluginId, id } = command;
  if (pluginId === TASKS && (id === "open" || id === "new-task")) {
    // Awaited, so that the panel's opening is through before the message for it is sent.
    await runCommand(`panel:${TASKS}:tasks`);
    if (id === "new-task") host.send(TASKS, "open-composer", {});
    return;
  }
  // Without an open note in view, or with an id that runBlockCommand doesn't know, the command
  // goes on to the plugin like any other.
  if (pluginId === BUILDING_BLOCKS && showsOpenNote() && runBlockCommand(id)) return;
  // Remembered before the command runs. A different element afterwards means that the command has
  // brought up a notice of its own, and a second one would be too much.
  const wayBack = shownWayBack();
  const { title, message } = await outcomeOf(host, command);
  if (message) {
    await handsRest();
    await showMessageDialog({ title, message });
  } else if (shownWayBack() === wayBack) {
    // Otherwise a notice tells already what the command has changed.
    showPluginNotice(t("app.plugUi.pu.cmdDone"), title);
  }
}

const shownWayBack = () => document.querySelector("[data-undo-toast]");

/** The application knows these blocks itself; the plugin only offers them. */
function runBlockCommand(id: string): boolean {
  if (id === "insert-kanban") {
    insertAtCursor(t("editor.blocksSnippet.kanban"));
    return true;
  }
  if (id !== "insert-diagram" && id !== "insert-blocks") return false;
  // The first of the two buttons that exists serves as the anchor.
  const anchor = ["btnCallout", "btnEditorBausteine"]
    .map((buttonId) => document.getElementById(buttonId))
    .find((button) => button !== null);
  // With neither button the picker stays closed, yet the command counts as handled and the plugin
  // isn't asked.
  if (anchor) features.note.showBausteinePicker(anchor);
  return true;
}

/** A plain success has no message. */
async function outcomeOf(host: PluginHost, { pluginId, id, pluginName, title }: PluginCommand) {
  try {
    // Two kinds of failure are told apart: the page reports `ok: false`, perhaps with its own
    // message, or the host throws because no report came. Both are turned into a result, so the
    // caller needs no catch.
    const { ok, message } = await host.runCommand(pluginId, id);
    if (ok) return { title, message };
    return {
      title: t("app.plugUi.pu.cmdFailedTitle"),
      message: named(pluginName, message || t("app.plugUi.pu.cmdFailedShort")),
    };
  } catch (error) {
    return {
      title: t("app.plugUi.pu.cmdFailedTitle"),
      message: named(pluginName, describeFailure(error, "index.html")),
    };
  }
}

export async function openPluginPanel(host: PluginHost, panel: PluginPanel): Promise<void> {
  // Comes before opening, so that the panel starts with the current theme.
  host.renewTheme();
  try {
    await host.openPanel(panel);
  } catch (error) {
    await showMessageDialog({
      title: t("app.plugUi.pu.panelFailedTitle"),
      message: named(panel.pluginName, describeFailure(error, panel.page)),
    });
  }
}

const named = (name: string, message: string) =>
  `${t("app.plugUi.pu.heading", { name })}: ${message}`;

/**
 * READY_TIMEOUT, for instance, becomes "app.plugUi.pu.readyTimeout". An error without a code, or
 * with one that isn't listed, falls back to "cmdRunFailed".
 */
function describeFailure(error: unknown, page: string): string {
  const { code } = error as { code?: PluginHostErrorCode };
  return t(`app.plugUi.pu.${(code && FAILURES[code]) ?? "cmdRunFailed"}`, { page });
}
