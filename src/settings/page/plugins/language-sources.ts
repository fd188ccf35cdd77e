// Where further languages come from: the catalogue, and a template for whoever translates.
import { vrelkaAPI } from "../../../bridge/page/api";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { LanguageOffer } from "../../../looks/common/packs";
import {
  block,
  button2,
  controlLine,
  feedbackLine,
  inlineGroup,
  row,
  stateWord,
} from "../settings-controls";
import { find, onClick, setFeedback, whileBusy } from "../settings-wiring";
import { attempt, type PluginsPage, say } from "./plugins-page";

/** A build setting; without an address there is nothing to download. */
declare const APPLICATION_LANGUAGE_CATALOGUE: string;

/**
 * Offers languages from the catalogue for download and exports a template for translators. The
 * list of offers isn't part of the first drawing: a click fetches it into an empty area, and its
 * buttons are wired right after. Listing and exporting report to a feedback line each, while a
 * download reports to the message line of the surrounding card. Requests run through attempt and
 * whileBusy, and an answer that is missing is treated as a failure.
 */
const CATALOGUE = "stLanguageOffersFeedback";
const TEMPLATE = "stLanguageTemplateFeedback";

/**
 * Several codes share one text where the user needs no finer distinction. Codes that aren't listed
 * fall back to a general text in errorText.
 */
const ERRORS: Readonly<Record<string, MessageKey>> = {
  network: "settingsWin.plugins.onlineErrNetwork",
  http: "settingsWin.plugins.onlineErrHttp",
  "bad-archive": "settingsWin.plugins.onlineErrInvalid",
  "bad-manifest": "settingsWin.plugins.onlineErrInvalid",
  "not-language-only": "settingsWin.plugins.onlineErrInvalid",
  "wrong-language": "settingsWin.plugins.onlineErrInvalid",
  mismatch: "settingsWin.plugins.onlineErrBroken",
  "too-large": "settingsWin.plugins.onlineErrBroken",
  "bad-index": "settingsWin.plugins.onlineErrIndex",
  conflict: "settingsWin.plugins.onlineErrConflict",
  downgrade: "settingsWin.plugins.onlineErrConflict",
};

/**
 * Trimmed so that a language without a flag doesn't begin with a space.
 */
export const languageName = ({ flag, label }: { flag: string; label: string }): string =>
  `${flag} ${label}`.trim();

/** `message` is a line of the same card. */
export function languageSources(message: string): string {
  // Drawn only if the build has a catalogue address; the template button is there regardless.
  const browse = button2("stLanguageOffersShow", t("settingsWin.plugins.onlineButton"));
  const template = button2("stLanguageTemplate", t("settingsWin.plugins.templateButton"));
  return `${block(
    inlineGroup((APPLICATION_LANGUAGE_CATALOGUE ? browse : "") + template) +
      feedbackLine(CATALOGUE) +
      feedbackLine(TEMPLATE) +
      message,
  )}<div id="stLanguageOffers"></div>`;
}

export function wireLanguageSources(page: PluginsPage): void {
  const { el, isCurrent } = page;
  onClick(el, "stLanguageOffersShow", async (button) => {
    setFeedback(el, CATALOGUE, t("settingsWin.plugins.onlineLoading"));
    const answer = await whileBusy(button, null, () => attempt(vrelkaAPI.i18n.listAvailable()));
    const area = find(el, "stLanguageOffers");
    // The page may have been replaced while the request ran, and an outdated answer must not be
    // drawn into it.
    if (!isCurrent() || !area) return;
    // A failed request gives no offers, so a list from an earlier click is cleared as well.
    const offers = answer?.ok ? answer.languages : [];
    area.innerHTML = offers.map(offerRow).join("");
    // Setting innerHTML has put new buttons in place, and listeners on earlier ones are gone with
    // them. This has to come after it.
    for (const offer of offers) {
      onClick(el, downloadId(offer), (download) => downloadLanguage(page, offer, download));
    }
    // The loading text is still there and has to be replaced in either case; with offers to show,
    // it is simply emptied.
    if (!answer?.ok) setFeedback(el, CATALOGUE, errorText(answer?.error), true);
    else setFeedback(el, CATALOGUE, offers.length > 0 ? "" : t("settingsWin.plugins.onlineNone"));
  });
  onClick(el, "stLanguageTemplate", async (button) => {
    const made = await whileBusy(button, null, () => attempt(vrelkaAPI.i18n.exportTemplate()));
    if (made?.ok) {
      const { dir, appCount: app, mainCount: main, pluginCount: plugins } = made;
      const text = t("settingsWin.plugins.templateDone", { dir, app, main, plugins });
      setFeedback(el, TEMPLATE, text);
    } else if (made?.error === "canceled") {
      // Canceling is no failure, so the line is only cleared.
      setFeedback(el, TEMPLATE);
    } else {
      // An existing template gets its own text; everything else, a missing answer included, counts
      // as failed.
      const isThere = made?.error === "exists";
      const key = isThere
        ? "settingsWin.plugins.templateExists"
        : "settingsWin.plugins.templateFailed";
      setFeedback(el, TEMPLATE, t(key), true);
    }
  });
}

async function downloadLanguage(
  { el, context }: PluginsPage,
  { code }: LanguageOffer,
  button: HTMLButtonElement,
): Promise<void> {
  const request = () => attempt(vrelkaAPI.i18n.download(code));
  const answer = await whileBusy(button, t("settingsWin.plugins.onlineLoading"), request);
  // The new plugin has drawn the section anew meanwhile.
  if (!answer?.ok) return say(el, "stPluginDetails", errorText(answer?.error), true);
  const { label, enabled } = answer;
  // A language can arrive switched off, and the message then says so instead of presenting it as
  // ready.
  const key = enabled ? "settingsWin.plugins.onlineDone" : "settingsWin.plugins.onlineDoneOff";
  say(el, "stPluginDetails", t(key, { label }));
  context.redrawWhenFree();
}

/**
 * Starts from a language that isn't installed and adjusts the state and the button if it is.
 * Coverage is already a percentage here, unlike in the installed packs, and null leaves the state
 * empty.
 */
function offerRow(offer: LanguageOffer): string {
  const { version, coverage, installedVersion } = offer;
  const action = {
    id: downloadId(offer),
    state: coverage === null ? "" : t("settingsWin.plugins.onlineCoverage", { percent: coverage }),
    label: t("settingsWin.plugins.onlineDownload"),
  };
  // The same version needs no button, and an empty label leaves it out.
  if (installedVersion === version) {
    action.state = t("settingsWin.plugins.onlineInstalled", { version });
    action.label = "";
  } else if (installedVersion !== null) {
    action.state = t("settingsWin.plugins.onlineUpdate", { version });
    action.label = t("settingsWin.plugins.onlineUpdateButton");
  }
  const { id, state, label } = action;
  const control = label ? button2(id, label) : "";
  return row(languageName(offer), "", controlLine(stateWord(state) + control));
}

/**
 * Used for drawing the button and for wiring it, so each code may occur only once among the
 * offers.
 */
const downloadId = ({ code }: LanguageOffer) => `stLanguageDownload-${code}`;

/**
 * Takes a missing code too, as when there was no answer at all, and gives the general text for it.
 */
const errorText = (code = "") => t(ERRORS[code] ?? "settingsWin.plugins.onlineErrFailed");
