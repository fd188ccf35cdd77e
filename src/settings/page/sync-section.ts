// Shows how the wiki is synchronised. Everything is changed and started in the WebDAV dialog.
import { vrelkaAPI } from "../../bridge/page/api";
import { features } from "../../frame/page/features";
import { t } from "../../i18n/page/i18n";
import {
  button1,
  button2,
  group,
  pane,
  readonlyValue,
  row,
  stateRow,
  stateWord,
} from "./settings-controls";
import type { RenderSection } from "./settings-section";
import { formatDateTime } from "./settings-texts";
import { onClick } from "./settings-wiring";

/**
 * Shown when the settings cannot be read or name no interval, and also for 0, since `||` decides.
 */
const INTERVAL_MINUTES = 15;
/**
 * With DIALOG_LOOKS this sets how long openSyncDialog waits for the start button: 40 looks, 50 ms
 * apart, are about two seconds.
 */
const DIALOG_LOOK_MS = 50;
const DIALOG_LOOKS = 40;

/**
 * `url` and `username` are trimmed, and empty means not set. `lastSuccess` is finished text for
 * display; null makes overviewGroup say that there was none.
 */
interface Overview {
  url: string;
  username: string;
  isSetUp: boolean;
  isAutomatic: boolean;
  intervalMinutes: number;
  lastSuccess: string | null;
}

export const renderSyncSection: RenderSection = async (
  el,
  _config,
  _updateSetting,
  context,
  { isCurrent },
) => {
  const overview = await readOverview();
  // The answers take time, and by now `el` may belong to another drawing, which this one must not
  // overwrite.
  if (!isCurrent()) return;
  el.innerHTML = pane(stateOf(overview) + overviewGroup(overview), scheduleGroup(overview));
  // openSyncDialog runs up to its first wait before the listener is added, so the dialog has been
  // asked to open by then. `once` keeps it to one redraw per opening.
  const open = (options?: { startSync: boolean }) => {
    void openSyncDialog(options);
    // The focus comes back when the dialog closes, and with it what was changed there.
    el.addEventListener("focusin", () => void context.redraw(), { once: true });
  };
  onClick(el, "stSyncOpen", () => open());
  onClick(el, "stSyncSetup", () => open());
  onClick(el, "stSyncNow", () => open({ startSync: true }));
};

/** What cannot be read counts as not set. Nothing here asks the keychain, which may not answer. */
async function readOverview(): Promise<Overview> {
  const { syncApi } = vrelkaAPI;
  // Each call catches its own failure, so an unreadable history still leaves the server and the
  // schedule to show.
  const [automatic, history] = await Promise.all([
    syncApi.getAutoSyncSettings().catch(() => null),
    syncApi.getHistory().catch(() => null),
  ]);
  // Both values are untyped here. A missing one becomes "", and so does one of blanks only, which
  // then counts as not set up.
  const settings = automatic?.config.sync as { url?: unknown; username?: unknown } | undefined;
  const url = String(settings?.url ?? "").trim();
  const username = String(settings?.username ?? "").trim();
  // `find` takes the first successful entry, so this is the latest one as long as the history
  // lists the newest first.
  return {
    url,
    username,
    isSetUp: url !== "" && username !== "",
    isAutomatic: automatic?.enabled === true,
    intervalMinutes: automatic?.intervalMinutes || INTERVAL_MINUTES,
    lastSuccess: formatDateTime(history?.find(({ success }) => success)?.timestamp, "medium"),
  };
}

/**
 * The setup button is there only while something is missing; onClick skips it otherwise.
 */
function stateOf({ url, isSetUp }: Overview): string {
  return stateRow({
    id: "stSyncState",
    needsAction: !isSetUp,
    title: isSetUp ? url : t("settingsWin.sync.notConfigured"),
    sub: t(isSetUp ? "settingsWin.sync.configured" : "settingsWin.sync.enterDetails"),
    action: isSetUp ? "" : button1("stSyncSetup", t("settingsWin.sync.setup")),
  });
}

/**
 * Each value stands for itself: with an address but no user name, the address is shown beside a
 * dash, while stateOf still reports that nothing is configured.
 */
function overviewGroup({ url, username, lastSuccess }: Overview): string {
  const last = lastSuccess ?? t("settingsWin.sync.never");
  return group(
    t("settingsWin.sync.groupOverview"),
    row(
      t("settingsWin.sync.serverLabel"),
      t("settingsWin.sync.serverNote"),
      readonlyValue({ id: "stSyncUrl", text: url || "–" }),
    ) +
      row(
        t("settingsWin.sync.userLabel"),
        "",
        readonlyValue({ id: "stSyncUser", text: username || "–" }),
      ) +
      row(
        t("settingsWin.sync.lastLabel"),
        t("settingsWin.sync.lastNote"),
        readonlyValue({ id: "stSyncLast", text: last, className: "" }),
      ),
  );
}

/**
 * The interval is named only while the automatic is on. Starting by hand stays disabled until
 * address and user name are both there.
 */
function scheduleGroup({ isSetUp, isAutomatic, intervalMinutes }: Overview): string {
  const automaticNote = isAutomatic
    ? t("settingsWin.sync.autoOnNote", { minutes: intervalMinutes })
    : t("settingsWin.sync.autoOffNote");
  return group(
    t("settingsWin.sync.groupSchedule"),
    row(
      t("settingsWin.sync.webdavLabel"),
      t("settingsWin.sync.webdavNote"),
      button2("stSyncOpen", t("settingsWin.sync.openSettings")),
    ) +
      row(
        t("settingsWin.sync.autoLabel"),
        automaticNote,
        stateWord(t(isAutomatic ? "settingsWin.sync.active" : "settingsWin.sync.inactive")),
      ) +
      row(
        t("settingsWin.sync.manualLabel"),
        t("settingsWin.sync.manualNote"),
        button1("stSyncNow", t("settingsWin.sync.now"), { disabled: !isSetUp }),
      ),
  );
}

/** The dialog builds itself while it is already open. */
async function openSyncDialog({ startSync = false } = {}): Promise<void> {
  features.sync.openSyncSettingsModal();
  if (!startSync) return;
  // The wait comes before each look. Once the button is found the search ends, even if it is
  // disabled: then nothing is started. If it never appears, the dialog simply stays open.
  for (let look = 0; look < DIALOG_LOOKS; look += 1) {
    await new Promise((resolve) => setTimeout(resolve, DIALOG_LOOK_MS));
    const start = document.querySelector<HTMLButtonElement>('[data-action="syncall"]');
    if (!start) continue;
    if (!start.disabled) start.click();
    return;
  }
}
