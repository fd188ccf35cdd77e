// The state of the application's updates with the one action that fits it, and how updates behave.
import { vrelkaAPI } from "../../bridge/page/api";
import { type MessageKey, t } from "../../i18n/page/i18n";
import type { UpdateSettings, UpdateStatus } from "../../system/common/update-status";
import {
  hasReleaseNotes,
  loadLiveReleaseNotes,
  releaseNotesHtml,
  shouldTryLiveReleaseNotes,
} from "./live-release-notes";
import {
  block,
  button1,
  button2,
  feedbackLine,
  group,
  pane,
  row,
  type StateRow,
  stateRow,
  stateWord,
  textAction,
  toggle,
} from "./settings-controls";
import type { RenderSection, SectionContext } from "./settings-section";
import { formatDateTime } from "./settings-texts";
import { find, onClick, onToggle, setFeedback, whileBusy } from "./settings-wiring";

/**
 * `setting` is the key in the answer of getUpdateSettings, `storedAs` the one that
 * setUpdateSetting takes. behaviourGroup draws from this list and renderUpdatesSection wires from
 * it, so a further switch needs only an entry. `as const` keeps the keys literal for the type
 * checks.
 */
const SWITCHES = [
  {
    id: "stUpdateCheckOnStart",
    setting: "checkOnStart",
    storedAs: "updateCheckOnStart",
    label: "settingsWin.updates.checkOnStart",
    note: "settingsWin.updates.checkOnStartNote",
  },
  {
    id: "stUpdateAutoDownload",
    setting: "autoDownload",
    storedAs: "updateAutoDownload",
    label: "settingsWin.updates.autoDownload",
    note: "settingsWin.updates.autoDownloadNote",
  },
  {
    id: "stUpdateConfirmDownload",
    setting: "confirmBeforeDownload",
    storedAs: "updateConfirmBeforeDownload",
    label: "settingsWin.updates.confirmDownload",
    note: "settingsWin.updates.confirmDownloadNote",
  },
] as const;

export const renderUpdatesSection: RenderSection = async (
  el,
  _config,
  _updateSetting,
  context,
  { isCurrent },
) => {
  // A status that came with a redraw is used as it is; only without one is it asked for.
  const [status, settings] = await Promise.all([
    context.updateStatus ?? vrelkaAPI.getUpdateStatus(),
    vrelkaAPI.getUpdateSettings(),
  ]);
  if (!isCurrent()) return;
  const { currentVersion, releaseUrl, updaterAvailable, errorDetails } = status;
  const releases = releaseUrl
    ? block(textAction("stOpenReleases", t("settingsWin.updates.openReleases")))
    : "";
  // Without an updater there are no state row, switches or feedback line, and the wiring below
  // skips them. `filter` drops a missing detail together with its dot: "v2.9.3 · Nur die Datei."
  // or just "v2.9.3".
  const left = updaterAvailable
    ? stateRow({ id: "stUpdateState", subMono: true, ...updateStateFor(status) }) +
      behaviourGroup(settings, releases) +
      feedbackLine("stUpdateFeedback")
    : group(
        t("settingsWin.updates.groupBehaviour"),
        row(
          t("settingsWin.updates.noUpdater"),
          [versionOf(status), errorDetails].filter(Boolean).join(" · "),
          "",
        ) + releases,
      );
  // Without notes, their card says where they are published.
  const hasNotes = releaseUrl !== null || hasReleaseNotes(currentVersion);
  el.innerHTML = hasNotes ? pane(left, notesGroup(currentVersion)) : pane(left);

  // Wiring has to follow the assignment of innerHTML, which replaces the elements and their
  // listeners with them.
  wireActions(el, context);
  onClick(el, "stOpenReleases", () => releaseUrl && window.open(releaseUrl, "_blank"));
  for (const { id, storedAs } of SWITCHES) {
    // onToggle has already turned the switch; answering false turns it back. A rejected call
    // counts like a refused one, and the message of an earlier attempt is cleared first.
    onToggle(el, id, async (on) => {
      setFeedback(el, "stUpdateFeedback");
      const answer = await vrelkaAPI.setUpdateSetting(storedAs, on).catch(() => null);
      if (answer?.saved) return true;
      setFeedback(el, "stUpdateFeedback", t("settingsWin.updates.notSaved"), true);
      return false;
    });
  }

  // Whoever has switched off the check at start gets no request for notes either.
  const mayAsk = updaterAvailable && settings.checkOnStart;
  if (!mayAsk || !shouldTryLiveReleaseNotes(currentVersion)) return;
  // Not awaited, so the section stands at once with the notes at hand, and the loaded ones are put
  // in later.
  void loadLiveReleaseNotes(currentVersion).then(async (loaded) => {
    if (!loaded || !isCurrent()) return;
    const shown = find(el, "stReleaseNotes");
    // The first drawing had no card for notes. Drawing again lets hasReleaseNotes decide anew, and
    // passing the same status spares another query.
    if (!shown) return context.redraw({ updateStatus: status });
    shown.innerHTML = releaseNotesHtml(currentVersion);
    context.refreshSearchFilter();
  });
};

/** A failed check never looks like the newest version. */
function updateStateFor(status: UpdateStatus): Omit<StateRow, "id"> {
  const { phase, availableVersion, errorType, errorMessage } = status;
  const when = formatDateTime(status.lastCheckAt);
  // Nothing is put between the two parts, so the translated text has to bring its own separator.
  const sub =
    versionOf(status) +
    (when ? t("settingsWin.updates.checkedAt", { when }) : t("settingsWin.updates.notChecked"));
  // Shared by "downloaded" and by an error that leaves an installation ready.
  const install = button1("stInstallUpdate", t("settingsWin.updates.restartInstall"));
  const calm = (key: MessageKey, action = "") => ({
    needsAction: false,
    title: t(key),
    sub,
    action,
  });
  // The ids of the buttons chosen here must match those that wireActions wires.
  switch (phase) {
    case "checking":
      return calm("settingsWin.updates.searching");
    case "downloading":
      return calm("settingsWin.updates.downloading");
    case "installing":
      return calm("settingsWin.updates.installing");
    case "updateAvailable":
      return {
        needsAction: true,
        title: t("settingsWin.updates.available", { version: availableVersion ?? "?" }),
        sub,
        action: button1("stDownloadUpdate", t("settingsWin.updates.downloadNow")),
      };
    case "downloaded":
      return { needsAction: true, title: t("settingsWin.updates.ready"), sub, action: install };
    case "error": {
      const retry = t("settingsWin.updates.retry");
      // A failed download is repeated as a download; after any other error the check starts over.
      // Both give way to `install` when installReady is set, so a finished download is not fetched
      // twice.
      const again =
        errorType === "download" ? button1("stRetryDownload", retry) : button2("stCheckNow", retry);
      return {
        needsAction: true,
        title: errorMessage || t("settingsWin.updates.statusUnknown"),
        sub,
        action: status.installReady ? install : again,
      };
    }
    // Each phase without a case of its own lands here, "upToDate" among them, and reads as
    // current. A new phase that means something else needs a case.
    default:
      return calm(
        "settingsWin.updates.current",
        button2("stCheckNow", t("settingsWin.updates.checkNow")),
      );
  }
}

const versionOf = ({ currentVersion }: UpdateStatus) =>
  currentVersion ? `v${currentVersion}` : t("settingsWin.updates.versionUnknown");

/**
 * The confirmation before a restart is a plain word and not a switch: it cannot be turned off.
 */
function behaviourGroup(settings: UpdateSettings, releases: string): string {
  const switches = SWITCHES.map(({ id, setting, label, note }) =>
    row(t(label), t(note), toggle({ id, on: settings[setting], label: t(label) })),
  );
  return group(
    t("settingsWin.updates.groupBehaviour"),
    switches.join("") +
      row(
        t("settingsWin.updates.confirmRestart"),
        t("settingsWin.updates.confirmRestartNote"),
        stateWord(t("settingsWin.updates.alwaysOn")),
      ) +
      releases,
  );
}

/**
 * renderUpdatesSection finds the notes by this id when it exchanges them, so both places must
 * agree.
 */
function notesGroup(version: string | null): string {
  return group(
    t("settingsWin.updates.notesTitle", { version: version ?? "?" }),
    block(`<div class="vks-notes" id="stReleaseNotes">${releaseNotesHtml(version)}</div>`),
  );
}

/** The buttons of the state row. Each status brings the one that fits it. */
function wireActions(el: HTMLElement, context: SectionContext): void {
  const showStatus = async () =>
    context.redraw({ updateStatus: await vrelkaAPI.getUpdateStatus() });

  /** `act` answers why it was refused. */
  const wire = (
    id: string,
    busy: MessageKey,
    failed: MessageKey,
    act: () => Promise<string | undefined>,
  ) =>
    onClick(el, id, async (button) => {
      setFeedback(el, "stUpdateFeedback");
      // A rejected `act` turns into the general text `failed`, so whileBusy hands back either a
      // reason or undefined.
      const refusal = await whileBusy(button, t(busy), () => act().catch(() => t(failed)));
      // For undefined the default "" applies, which empties the line and leaves out the error
      // look. The line is looked up anew, as `act` may have redrawn the section.
      setFeedback(el, "stUpdateFeedback", refusal, true);
    });

  wire(
    "stCheckNow",
    "settingsWin.updates.searchingShort",
    "settingsWin.updates.checkFailed",
    async () => {
      // The check answers with a status, so it can be drawn without asking again.
      await context.redraw({ updateStatus: await vrelkaAPI.checkForUpdate() });
      return undefined;
    },
  );
  // The first attempt and the retry differ only in the button that updateStateFor offers.
  for (const id of ["stDownloadUpdate", "stRetryDownload"]) {
    wire(
      id,
      "settingsWin.updates.downloadingShort",
      "settingsWin.updates.downloadStartFailed",
      async () => {
        // It answers when all is loaded; until then the status tells how far it is.
        const download = vrelkaAPI.downloadUpdate();
        // Drawn while the download is running, which is why its promise is kept and not awaited
        // above.
        await showStatus();
        // If the download was refused, the drawing from before is out of date, so the status is
        // fetched once more.
        if (!(await download).started) await showStatus();
        return undefined;
      },
    );
  }
  wire(
    "stInstallUpdate",
    "settingsWin.updates.installingShort",
    "settingsWin.updates.installStartFailed",
    async () => {
      const { started, error } = await vrelkaAPI.installUpdateAndRestart();
      // An empty `error` also falls back to the general text; otherwise a refusal would show
      // nothing. There is no redraw, so the same button can be pressed again.
      return started ? undefined : error || t("settingsWin.updates.installStartFailed");
    },
  );
}
