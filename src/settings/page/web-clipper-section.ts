// The web clipper: whether clips can arrive, what they contain, and the browsers that send them.
import { vrelkaAPI } from "../../bridge/page/api";
import { type MessageKey, t } from "../../i18n/page/i18n";
import {
  type CaptureMode,
  normalizedCaptureMode,
  WEB_CLIPPER_CAPTURE_MODES,
} from "../../inbox/common/capture-modes";
import type { WebClipperStatus } from "../../inbox/common/records";
import { readSetting } from "../../wiki/common/settings";
import { browsersBlock } from "./browsers-block";
import { onSelectChange } from "./select-list";
import { group, pane, row, select, stateWord, toggle } from "./settings-controls";
import type { RenderSection } from "./settings-section";
import { formatDateTime } from "./settings-texts";
import { find, onToggle } from "./settings-wiring";

/**
 * The Record type makes the compiler demand a label as soon as a capture mode is added.
 */
const MODE_LABELS: Record<CaptureMode, MessageKey> = {
  selection: "settingsWin.capture.selection",
  url: "settingsWin.capture.url",
  page: "settingsWin.capture.page",
  images: "settingsWin.capture.images",
};

/**
 * Fetches the status, writes the whole section as markup and then attaches the handlers, which
 * need the elements to exist.
 */
export const renderWebClipperSection: RenderSection = async (
  el,
  config,
  updateSetting,
  context,
  { isCurrent },
) => {
  // A status that the context already carries spares the request and is drawn without waiting for
  // the back end.
  const status = context.webClipperStatus ?? (await vrelkaAPI.webClipper.getStatus());
  // The user may have moved on during the wait. Writing into the element now would overwrite what
  // is shown there since.
  if (!isCurrent()) return;
  const browsers = browsersBlock(el, context.refreshSearchFilter);
  el.innerHTML = pane(
    connectionGroup(status) + inboxGroup(readSetting(config, "incoming").showInSidebar),
    modeGroup(normalizedCaptureMode(readSetting(config, "webClipper").defaultCaptureMode)) +
      group(t("settingsWin.clipper.groupExtension"), `<div id="stDetectedBrowsers"></div>`),
  );
  // The pane is assembled from strings, but the browsers block is a live node. The empty div holds
  // its place in the markup until the node itself can be put there.
  find(el, "stDetectedBrowsers")?.replaceWith(browsers);
  onToggle(el, "stIncomingShowInSidebar", (showInSidebar) =>
    updateSetting({ incoming: { showInSidebar } }, { rethrow: true }),
  );
  // The mode is normalized here as well as on reading, so a value that is not a known mode is
  // neither shown nor stored as it stands.
  onSelectChange(el, "stWebClipperDefaultMode", (mode) =>
    updateSetting({ webClipper: { defaultCaptureMode: normalizedCaptureMode(mode) } }),
  );
};

function connectionGroup(status: WebClipperStatus): string {
  const { receiverReady, browserConnected, lastBrowserConnectionAt, lastClipAt, lastError } =
    status;
  // A current connection takes precedence over the time of the last one. Without either, as with
  // browserConnected false and no formatted time, the text for "none this session" appears.
  const connection = browserConnected
    ? t("settingsWin.clipper.connectedNow")
    : (formatDateTime(lastBrowserConnectionAt) ?? t("settingsWin.clipper.noneThisSession"));
  // The last error takes the place of the explanatory note. The "||" also lets an empty error text
  // fall back to the note.
  return group(
    t("settingsWin.clipper.groupConnection"),
    row(
      t("settingsWin.clipper.receiverLabel"),
      lastError || t("settingsWin.clipper.receiverNote"),
      stateWord(
        t(receiverReady ? "settingsWin.clipper.ready" : "settingsWin.clipper.unavailable"),
        { isOn: receiverReady },
      ),
    ) +
      row(t("settingsWin.clipper.browserLabel"), "", stateWord(connection)) +
      row(
        t("settingsWin.clipper.lastClip"),
        "",
        stateWord(formatDateTime(lastClipAt) ?? t("settingsWin.clipper.noClipThisSession")),
      ),
  );
}

/**
 * The same label names the row and the switch in it.
 */
function inboxGroup(isShown: boolean): string {
  const label = t("settingsWin.clipper.sidebarLabel");
  return group(
    t("settingsWin.clipper.groupIncoming"),
    row(
      label,
      t("settingsWin.clipper.sidebarNote"),
      toggle({ id: "stIncomingShowInSidebar", on: isShown, label }),
    ),
  );
}

/**
 * The choices keep the order of WEB_CLIPPER_CAPTURE_MODES; the label table only supplies their
 * texts.
 */
function modeGroup(value: CaptureMode): string {
  const options = WEB_CLIPPER_CAPTURE_MODES.map((mode) => ({
    value: mode,
    label: t(MODE_LABELS[mode]),
  }));
  return group(
    t("settingsWin.clipper.groupMode"),
    row(
      t("settingsWin.clipper.modeLabel"),
      t("settingsWin.clipper.modeNote"),
      select({ id: "stWebClipperDefaultMode", value, options }),
    ),
  );
}
