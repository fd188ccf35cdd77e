// The plugins section: which plugins there are, what each may do, and what holds for all of them.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { features } from "../../../frame/page/features";
import { t } from "../../../i18n/page/i18n";
import type {
  PluginAccessOverview,
  PluginListEntry,
  PluginResourceReport,
} from "../../../plugins/common/records";
import { button1, group, textAction, textInput } from "../settings-controls";
import type { RenderSection } from "../settings-section";
import { find, mark, onClick, replaceContent } from "../settings-wiring";
import { isLanguagePlugin, LANGUAGES_CARD, languagesCard } from "./language-plugins";
import { openFolder } from "./plugin-actions";
import { pluginCard, wireCard } from "./plugin-card";
import { resourceText, statusOf, usageOf } from "./plugin-status";
import {
  attempt,
  forgetMessage,
  messageLine,
  type PluginsData,
  type PluginsPage,
  pluginsView,
  say,
} from "./plugins-page";
import { safetyGroup, wireSafety } from "./safety-group";

/**
 * Draws the plugin list with its toolbar and safety group, then keeps the drawn page in step with
 * the plugin host. Each drawing loads its data, replaces the markup, and only then attaches
 * handlers, because they look their elements up by id. Filter, search text and the open card live
 * in `pluginsView`, so a redraw brings them back. Filter and search hide or show cards that are
 * already there. Signals from the host either rewrite a few figures in place or ask for a new
 * drawing, and `whenOver` collects what must be detached before the next one.
 */
const RESOURCES_EVERY_MS = 3000;
const HOST_PAUSE_MS = 150;

const FILTERS = [
  { id: "all", label: "settingsWin.plugins.filterAll" },
  { id: "active", label: "settingsWin.plugins.filterActive" },
  { id: "inactive", label: "settingsWin.plugins.filterOff" },
] as const;

/** As long as the section is open. */
let drawn: PluginsPage | null = null;

export const renderPluginsSection: RenderSection = async (
  el,
  _config,
  _updateSetting,
  context,
  lifecycle,
) => {
  // An empty element means the section was just opened, so the previous page and its message no
  // longer count. A redraw finds the old content still in place and keeps both, which lets it
  // reuse the access overview.
  if (!el.hasChildNodes()) {
    drawn = null;
    forgetMessage();
  }
  const data = await loadPlugins(drawn?.data.access);
  // Loading takes time, and a newer drawing may have begun or the window may have closed. Without
  // this check a late answer would overwrite the newer page and `drawn`.
  if (!lifecycle.isCurrent()) return;
  const page: PluginsPage = { el, context, ...lifecycle, data };
  drawn = page;
  replaceContent(el, sectionMarkup(page));
  wireToolbar(page);
  for (const plugin of data.listed) wireCard(page, plugin);
  wireSafety(page);
  showMatches(page);
  // Comes last because it fills in figures at once, and their places must exist by then.
  followHost(page);
};

/** Counting the hidden notes of a large wiki takes a while, and only this section changes the rules. */
async function loadPlugins(knownAccess?: PluginAccessOverview): Promise<PluginsData> {
  // The requests run side by side. If the list, the settings, the access overview, the resources
  // or the activity rejects, the whole load rejects and with it the drawing. Language packs and
  // plugin settings are fetched just for the card that is open, so `openId` must be set before a
  // redraw is asked for.
  const { pluginsApi } = vrelkaAPI;
  const { openId } = pluginsView;
  const [{ plugins }, languages, settings, access, resources, activity] = await Promise.all([
    pluginsApi.list(),
    openId === LANGUAGES_CARD ? attempt(vrelkaAPI.i18n.getPacks()) : null,
    openId && openId !== LANGUAGES_CARD ? pluginsApi.getSettings(openId) : null,
    knownAccess ?? pluginsApi.getAccess(),
    pluginsApi.resources(),
    pluginsApi.getActivity(),
  ]);
  // Language plugins get no cards of their own; one shared card at the end stands for them.
  // `plugins` still holds the full list, while cards, counts and search work on `listed`.
  const listed = [...plugins.filter((plugin) => !isLanguagePlugin(plugin)), languagesCard()];
  return { plugins, listed, languages: languages ?? [], settings, access, resources, activity };
}

function sectionMarkup(page: PluginsPage): string {
  const { listed: plugins } = page.data;
  // Every listed card is drawn, even one the filter excludes; `showMatches` hides it afterwards
  // and reveals the "no match" line if nothing is left.
  const cards = plugins.map((plugin) => pluginCard(plugin, page.data)).join("");
  const empty = t("settingsWin.plugins.noMatch");
  return `<div class="vks-plugins">
    ${toolbar(plugins)}
    ${messageLine("stPlugins")}
    ${group(
      t("settingsWin.plugins.groupInstalled"),
      `${cards}<p class="vks-block" id="stPluginsNone" role="status" hidden>${escapeHtml(empty)}</p>`,
    )}
    ${safetyGroup(page.data)}
  </div>`;
}

// The toolbar

function toolbar(plugins: readonly PluginListEntry[]): string {
  const chips = FILTERS.map(({ id, label }) => {
    // Counts ignore the search text, so they need no update while someone types. A plugin whose
    // status is anything but "enabled" counts as inactive: for "disabled" and the filter
    // "inactive" both comparisons are false, false equals false, and it passes.
    const count = plugins.filter((plugin) => passes(plugin, id)).length;
    const isActive = id === pluginsView.filter;
    return `<button type="button" class="vks-seg-btn${isActive ? " is-active" : ""}" id="stPluginsFilter-${id}" aria-pressed="${isActive}">${escapeHtml(t(label))} (${count})</button>`;
  });
  const label = t("settingsWin.plugins.searchPlaceholder");
  const search = textInput({
    id: "stPluginsSearch",
    type: "search",
    value: pluginsView.search,
    placeholder: label,
    attrs: `autocomplete="off" aria-label="${escapeHtml(label)}"`,
  });
  return `<div class="vks-plugins-toolbar">
    <div class="vks-seg">${chips.join("")}</div>
    ${search}
    ${textAction("stPluginsFolder", t("settingsWin.plugins.openFolder"))}
    ${textAction("stPluginsDocs", t("settingsWin.plugins.openDocs"))}
    ${button1("stPluginsInstall", t("settingsWin.plugins.installButton"))}
  </div>`;
}

function wireToolbar(page: PluginsPage): void {
  const { el, context } = page;
  const { pluginsApi } = vrelkaAPI;
  for (const { id } of FILTERS) {
    onClick(el, `stPluginsFilter-${id}`, () => {
      // The cards are already in the page, so changing the filter needs neither a load nor a
      // redraw.
      pluginsView.filter = id;
      showMatches(page);
    });
  }
  const search = find<HTMLInputElement>(el, "stPluginsSearch");
  search?.addEventListener("input", () => {
    // Stored on each input, because a redraw builds a new field and takes its value from here.
    pluginsView.search = search.value;
    showMatches(page);
  });
  onClick(el, "stPluginsFolder", () => openFolder(el, "stPlugins"));
  onClick(el, "stPluginsDocs", async () => {
    const opened = await attempt(pluginsApi.openDocs());
    say(el, "stPlugins", opened?.ok ? "" : t("settingsWin.plugins.docsOpenFailed"), true);
  });
  onClick(el, "stPluginsInstall", async () => {
    const installed = await attempt(pluginsApi.install());
    if (installed?.ok) {
      // The page's own data dates from before the installation, so the list is asked for again to
      // learn what kind of plugin arrived.
      const isLanguage = await bringsLanguages(installed.id);
      // They share a card, and in a closed one nobody would find theirs.
      if (isLanguage) pluginsView.openId = LANGUAGES_CARD;
      const place = isLanguage ? "stPluginDetails" : "stPlugins";
      say(el, place, t("settingsWin.plugins.installedNotice", installed));
      await context.redraw();
      // Waits for the redraw, since the feedback line of the languages card may not have been in
      // the page before it.
      if (isLanguage) find(el, "stPluginDetailsFeedback")?.scrollIntoView({ block: "nearest" });
    } else {
      // Cancelling is no failure: without a message from the call the line gets empty text and no
      // error mark. If no result came back at all, `installed?.canceled` is undefined and the
      // general failure text appears as an error.
      const isCancelled = installed?.canceled === true;
      const fallback = isCancelled ? "" : t("settingsWin.plugins.installFailed");
      say(el, "stPlugins", installed?.message || fallback, !isCancelled);
    }
  });
}

async function bringsLanguages(id: string): Promise<boolean> {
  // If the list can't be had, the answer is false and the new plugin is announced like an ordinary
  // one.
  const { plugins = [] } = (await attempt(vrelkaAPI.pluginsApi.list())) ?? {};
  return plugins.some((plugin) => plugin.id === id && isLanguagePlugin(plugin));
}

// Filter and search

const passes = ({ status }: PluginListEntry, filter: string) =>
  filter === "all" || (status === "enabled") === (filter === "active");

function matches(plugin: PluginListEntry): boolean {
  // An empty search matches everything, because every string includes the empty one. " Map "
  // becomes "map" and finds "Mindmap" by name, id or description, but the filter must let the
  // plugin pass as well.
  const needle = pluginsView.search.trim().toLowerCase();
  const texts = [plugin.name, plugin.id, plugin.description];
  return (
    passes(plugin, pluginsView.filter) && texts.some((text) => text.toLowerCase().includes(needle))
  );
}

/** Only hides and shows: the field that is being typed into stays as it is. */
function showMatches({ el, data, context }: PluginsPage): void {
  for (const { id } of FILTERS) {
    const chip = find(el, `stPluginsFilter-${id}`);
    if (chip) mark(chip, "aria-pressed", id === pluginsView.filter);
  }
  const shown = data.listed.filter(matches);
  for (const card of el.querySelectorAll<HTMLElement>(".vks-plugin")) {
    card.classList.toggle("is-filtered", !shown.some(({ id }) => id === card.dataset.plugin));
  }
  const none = find(el, "stPluginsNone");
  if (none) none.hidden = shown.length > 0;
  // An open card that has just been hidden is closed. Clearing `openId` first matters: the next
  // call, and the one at the end of the redraw, find nothing open and don't ask for another
  // drawing. While changed text stands in the search field, the redraw waits.
  if (pluginsView.openId && !shown.some(({ id }) => id === pluginsView.openId)) {
    pluginsView.openId = "";
    context.redrawWhenFree();
  }
}

// What changes by itself

/**
 * A plugin may report ten lines a second. Only what starts or stops draws the section anew; lines and
 * figures are written where they stand.
 */
function followHost(page: PluginsPage): void {
  const { isCurrent, whenOver, context } = page;
  const host = features.pluginRuns;
  const whatRuns = () =>
    JSON.stringify([
      host.getRunning().map(({ id, kind }) => [id, kind]),
      page.data.listed.filter(({ id }) => host.whySuspended(id)).map(({ id }) => id),
    ]);
  // What was running and suspended when this page was drawn. Later states are compared with it as
  // text, so a plugin that starts and stops again within one pause leads to no redraw.
  const drawn = whatRuns();
  let isDue = false;
  const hostChanged = () => {
    // The first signal starts the pause and further ones within it are dropped. Nothing is lost,
    // as the state is read when the pause ends: ten lines in a second cause at most about seven
    // updates.
    if (isDue) return;
    isDue = true;
    setTimeout(() => {
      isDue = false;
      // The timer isn't cancelled when the drawing ends, so it has to ask whether its page still
      // counts.
      if (!isCurrent()) return;
      if (whatRuns() === drawn) showFigures(page, page.data.resources);
      else context.redrawWhenFree();
    }, HOST_PAUSE_MS);
  };
  whenOver(host.subscribe(hostChanged));
  const poll = setInterval(async () => {
    if (document.hidden) return;
    const resources = await attempt(vrelkaAPI.pluginsApi.resources());
    // A report that failed leaves the old figures standing. One that arrives after the drawing has
    // ended is dropped, since clearing the interval doesn't stop a request already under way.
    if (!resources || !isCurrent()) return;
    // Kept on the page too, so that the next signal from the host writes these figures and not
    // those of the first load.
    page.data.resources = resources;
    showFigures(page, resources);
  }, RESOURCES_EVERY_MS);
  whenOver(() => clearInterval(poll));
  // The user may come back from the folder, where another plugin lies now.
  window.addEventListener("focus", context.redrawWhenFree);
  // Removal needs the very same function that was added; a fresh arrow function here would leave
  // the listener on the window after each drawing.
  whenOver(() => window.removeEventListener("focus", context.redrawWhenFree));
  showFigures(page, page.data.resources);
}

function showFigures({ el, data }: PluginsPage, resources: PluginResourceReport): void {
  // Places that aren't drawn, such as those of a closed card, are skipped. Text that stays the
  // same isn't written, as that would replace the text node and drop a selection in it.
  const write = (id: string, text: string) => {
    const place = find(el, id);
    if (place && place.textContent !== text) place.textContent = text;
  };
  write("stPluginsTotal", `${resources.totalMB} MB`);
  write("stPluginMemory", resourceText(usageOf(pluginsView.openId, resources)));
  const running = features.pluginRuns.getRunning();
  // Without a run of the open plugin that has logged something, the text is empty and clears the
  // line.
  const { lastLog = "" } =
    running.find((run) => run.id === pluginsView.openId && run.lastLog) ?? {};
  write("stPluginLastLog", lastLog && t("settingsWin.plugins.noteLastLog", { message: lastLog }));
  for (const word of el.querySelectorAll<HTMLElement>(".vks-plugin-status")) {
    const plugin = data.listed.find(({ id }) => id === word.dataset.plugin);
    const text = plugin ? statusOf(plugin, resources) : "";
    if (word.textContent !== text) word.textContent = text;
  }
}
