// The browsers of this machine, each with what brings the web clipper into it.
import { vrelkaAPI } from "../../bridge/page/api";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { getLanguage, t } from "../../i18n/page/i18n";
import type { BrowserDetectionResult, DetectedBrowser } from "../../inbox/common/records";
import { type BrowserRoad, roadFor } from "./browser-roads";
import { block, button2, feedbackLine, row, stateWord, textAction } from "./settings-controls";
import { labelSettingsRows } from "./settings-labels";
import { find, onClick, setFeedback, whileBusy } from "./settings-wiring";

/** Address of the add-on in the store, if there is one. */
declare const APPLICATION_FIREFOX_ADDON: string;

/**
 * Draws the rows of the detected browsers and wires their buttons to the roads that prepare them.
 * browsersBlock hands out a block with a waiting note at once, and fill replaces the note when
 * detection answers: first the markup, then the labels, then the listeners. The block and the
 * detection are remembered by body, so a redraw in the same language gets the same element back. A
 * click on a row's main button runs prepare, which asks for the permission if one is needed and
 * then says in the row how it went.
 */
interface Shown {
  language: string;
  detection: Promise<BrowserDetectionResult>;
  block: HTMLElement;
}

/** By the window's body: what runs or was said in a row outlives a new drawing of the section. */
const shown = new WeakMap<HTMLElement, Shown>();

/** The browsers are looked for once for each time the window is opened. */
export function browsersBlock(body: HTMLElement, onFilled: () => void): HTMLElement {
  const language = getLanguage();
  const former = shown.get(body);
  // The same element comes back with its listeners and messages, so it isn't filled or wired a
  // second time.
  if (former?.language === language) return former.block;
  // A change of language needs new markup but no new search: the former promise is used again, and
  // if it has already settled, the new block fills without another request.
  const detection = former?.detection ?? vrelkaAPI.webClipper.detectBrowsers();
  const block = element("div", { id: "stDetectedBrowsers" });
  block.innerHTML = note(t("settingsWin.browsers.detecting"));
  shown.set(body, { language, detection, block });
  // fill catches its own failures, so onFilled also runs when detection failed and just a note is
  // shown.
  void fill(block, detection).then(onFilled);
  return block;
}

async function fill(el: HTMLElement, detection: Promise<BrowserDetectionResult>): Promise<void> {
  try {
    const result = await detection;
    // The rows must be in the element before they are wired, because wire looks up buttons and
    // links by id inside it.
    el.innerHTML = markupOf(result);
    labelSettingsRows(el);
    for (const browser of result.browsers) wire(el, browser);
  } catch (error) {
    console.error("Browser-Erkennung fehlgeschlagen:", error);
    el.innerHTML = note(t("settingsWin.browsers.detectFailed"));
  }
}

const note = (text: string): string => block(feedbackLine("stBrowsersNote", text));

/**
 * Goes from the strongest reason to the weakest. An unsupported system hides everything else. With
 * browsers found, a failed Flatpak check is just a note below their rows; with none found, the
 * same failure becomes the whole message, so an empty list isn't taken for a sure result.
 */
function markupOf({ supported, flatpakStatus, browsers }: BrowserDetectionResult): string {
  if (!supported) return note(t("settingsWin.browsers.linuxOnly"));
  const isFlatpakUnknown = flatpakStatus === "failed";
  if (browsers.length > 0) {
    const missing = isFlatpakUnknown ? note(t("settingsWin.browsers.flatpakCheckFailed")) : "";
    return browsers.map(browserRow).join("") + missing;
  }
  if (isFlatpakUnknown) return note(t("settingsWin.browsers.noneFlatpakFailed"));
  const isMissing = flatpakStatus === "unavailable";
  return note(
    t(isMissing ? "settingsWin.browsers.noneFlatpakMissing" : "settingsWin.browsers.none"),
  );
}

function browserRow(browser: DetectedBrowser): string {
  const { name, installType, blocked } = browser;
  const isFlatpak = installType === "flatpak";
  const type = t(
    isFlatpak ? "settingsWin.browsers.typeFlatpak" : "settingsWin.browsers.typeSystem",
  );
  // The store comes before the blocked test and the road, so such a row shows the install button
  // even if the browser is also marked as blocked.
  if (hasStorePage(browser)) {
    const install = button2("stOpenFirefoxAmo", t("settingsWin.browsers.install"));
    return row(name, t("settingsWin.browsers.firefoxNote", { type }), install);
  }
  if (blocked) {
    const reason = t("settingsWin.browsers.blockedNote", { browser: name });
    const byHand = stateWord(t("settingsWin.browsers.blockedShort"));
    return row(name, `${type} · ${reason}`, byHand);
  }
  const road = roadFor(browser);
  if (!road) return row(name, `${type} · ${t("settingsWin.browsers.setupUnavailable")}`, "");
  const effect = isFlatpak
    ? t("settingsWin.browsers.braveFlatpakNote", { type })
    : t("settingsWin.browsers.restartNote", { type, browser: name });
  // Only an explicit false adds the note; a browser without the field counts as having nothing to
  // report.
  const isUntried = browser.verified === false;
  const { ids, permission } = road;
  return row(
    name,
    isUntried ? `${effect} ${t("settingsWin.browsers.unverifiedNote")}` : effect,
    button2(ids.prepare, t("settingsWin.browsers.prepare")),
    {
      below:
        feedbackLine(ids.feedback) +
        (permission ? textAction(ids.revoke, t("settingsWin.browsers.revokePermission")) : ""),
    },
  );
}

/**
 * Asked by both browserRow and wire, so the store button and its listener depend on the same
 * condition. An empty address means there is no store page, and the row then takes the ordinary
 * way.
 */
function hasStorePage({ id, installType }: DetectedBrowser): boolean {
  return id === "firefox" && installType === "system" && APPLICATION_FIREFOX_ADDON !== "";
}

function wire(el: HTMLElement, browser: DetectedBrowser): void {
  if (hasStorePage(browser)) {
    onClick(el, "stOpenFirefoxAmo", () => window.open(APPLICATION_FIREFOX_ADDON, "_blank"));
  }
  // Mirrors browserRow, which draws no prepare button for a blocked browser or one without a road.
  const road = browser.blocked ? null : roadFor(browser);
  if (!road) return;
  const { ids, permission } = road;
  const say = (message: string, isError = false) => setFeedback(el, ids.feedback, message, isError);
  const link = find(el, ids.revoke);
  const showRevoke = async () => {
    // A failed status request becomes null and leaves the link as it was, which at the start means
    // hidden. The row says nothing about it, since the user hasn't asked for anything yet.
    const status = await permission?.status().catch(() => null);
    if (link && status) link.hidden = !(status.supported && status.installed && status.granted);
  };
  // Hidden until the status is known, so nobody is offered to revoke a permission that was not
  // granted.
  if (link) link.hidden = true;
  void showRevoke();
  onClick(el, ids.prepare, async (button) => {
    say("");
    // prepare turns its failures into a label too, so the button gets a new text whether it
    // worked, failed or was cancelled.
    button.textContent = await whileBusy(button, t("settingsWin.browsers.preparing"), () =>
      prepare(road, say, showRevoke),
    );
  });
  onClick(el, ids.revoke, async (button) => {
    await whileBusy(button, null, async () => {
      try {
        await permission?.revoke();
        say("");
      } catch (error) {
        console.error("[Vrelka Wiki] Berechtigung wurde nicht entfernt:", error);
        say(textOf(error) || t("settingsWin.browsers.revokeFailed"), true);
      }
    });
    // Asks for the status again instead of assuming success: after a failed revoke the link stays
    // while the permission is still reported as granted.
    await showRevoke();
  });
}

/** Answers the button's next label. What the user has agreed to runs to its end, seen or not. */
async function prepare(
  road: BrowserRoad,
  say: (message: string, isError?: boolean) => void,
  onGranted: () => Promise<void>,
): Promise<string> {
  try {
    const { permission } = road;
    // Not caught here on its own, unlike in showRevoke: if the status can't be read, the whole
    // attempt ends in the catch below and nothing is prepared.
    const status = await permission?.status();
    // The question comes up only for an installed browser without the permission. One that already
    // has it goes straight on to road.prepare, as does a road without a permission.
    if (permission && status?.installed && !status.granted) {
      const agrees = await showConfirmDialog({
        ...permission.question,
        confirmLabel: t("settingsWin.browsers.grant"),
        cancelLabel: t("settingsWin.cancel"),
      });
      if (!agrees) {
        say(t("settingsWin.browsers.cancelled"));
        return t("settingsWin.browsers.tryAgain");
      }
      // Must be done before road.prepare starts. The revoke link is then refreshed without
      // waiting, so it can appear even if the preparation fails afterwards and the permission
      // stays granted.
      await permission.grant();
      void onGranted();
    }
    const { prepared, nativeHostRefreshed, nativeHostError } = await road.prepare();
    if (!prepared) throw new Error(t("settingsWin.browsers.prepareFailed"));
    // Preparation can succeed in part: prepared is true, yet this step failed. That counts as an
    // error for the user, with the reported reason added to the text.
    if (!nativeHostRefreshed) {
      throw new Error(`${t("settingsWin.browsers.prepareIncomplete")} ${nativeHostError}`);
    }
    say(`${road.done} ${t("incomingView.howToClip")}`);
    return t("settingsWin.browsers.prepareAgain");
  } catch (error) {
    console.error("[Vrelka Wiki] Browser wurde nicht vorbereitet:", error);
    // An error's own message goes first, including those thrown above; road.failed steps in when
    // the message is empty or something other than an Error was thrown.
    say(textOf(error) || road.failed, true);
    return t("settingsWin.browsers.tryAgain");
  }
}

const textOf = (error: unknown): string => (error instanceof Error ? error.message : "");
