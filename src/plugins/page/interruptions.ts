// What pages of plugins can put between the user and the work: another note, a dialog of the system. It is
// for those who are busy with the plugin, in a panel that has the focus or by a command that still runs.
import { watchWriting } from "../../frame/page/attention";
import { isPageLocked } from "../../frame/page/page-lock";
import { t } from "../../i18n/page/i18n";
import type { PluginInvokeResult } from "../common/records";
import type { RunningPage } from "./running-page";

const PAUSE_AFTER_CANCEL_MS = 10_000;

type Call = () => Promise<PluginInvokeResult>;

export function createInterruptions(hasFocus: (page: RunningPage) => Promise<boolean>) {
  /** Until it is closed, no other opens. */
  let lastDialog: Promise<unknown> = Promise.resolve();
  /** By plugin: whether somebody has written since its last admitted request for a note. */
  const notesAsked = new Map<string, () => boolean>();

  async function show(page: RunningPage, what: "note" | "dialog", call: Call) {
    if (page.panelId !== null) {
      const isWanted = (await hasFocus(page)) && !isPageLocked();
      return isWanted ? call() : refusal("NOT_IN_USE", "notInUse");
    }
    const run = [...page.runs.values()].find(({ shown }) => !shown.has(what));
    if (!run || isPageLocked()) return refusal("NOT_IN_USE", "notInUse");
    run.shown.add(what);
    const answer = await call();
    // The user has seen nothing of it.
    if (!answer.ok) run.shown.delete(what);
    return answer;
  }

  async function showDialog(page: RunningPage, call: Call) {
    if (Date.now() < page.noDialogBefore) return refusal("DENIED_RECENTLY", "deniedRecently");
    const answer = await show(page, "dialog", call);
    const { saved } = Object(answer.ok && answer.result) as { saved?: unknown };
    // A command is called by the user, each time anew.
    if (saved === false && page.panelId !== null) {
      page.noDialogBefore = Date.now() + PAUSE_AFTER_CANCEL_MS;
    }
    return answer;
  }

  return {
    /** Carries out a request of the page, unless it would interrupt somebody. */
    async admit(page: RunningPage, method: string, call: Call): Promise<PluginInvokeResult> {
      if (method === "notes.open") {
        return show(page, "note", () => {
          notesAsked.set(page.id, watchWriting());
          return call();
        });
      }
      if (method !== "files.save") return call();
      const answer = lastDialog.then(() => showDialog(page, call));
      lastDialog = answer.catch(() => {});
      return answer;
    },

    /** The plugin may have had to wait, and somebody writes in another note by now. */
    mayOpenNote: (pluginId: string): boolean =>
      notesAsked.get(pluginId)?.() === false && !isPageLocked(),
  };
}

function refusal(code: string, reason: "notInUse" | "deniedRecently"): PluginInvokeResult {
  return { ok: false, error: { code, message: t(`app.plugUi.host.${reason}`) } };
}
