// One plugin of the list: its name, state and switch, and its details when it is open.
import {
  Blocks,
  CalendarDays,
  FileText,
  Languages,
  MessagesSquare,
  SlidersHorizontal,
} from "lucide-static";
import { escapeHtml } from "../../../basics/common/escape-html";
import { svgIcon } from "../../../frame/page/icons";
import { t } from "../../../i18n/page/i18n";
import type { PluginListEntry } from "../../../plugins/common/records";
import { toggle } from "../settings-controls";
import { ICONS } from "../settings-icons";
import { find } from "../settings-wiring";
import { LANGUAGES_CARD, languageDetails, wireLanguages } from "./language-plugins";
import { wireSwitch } from "./plugin-actions";
import { pluginDetails, wireDetails } from "./plugin-details";
import { statusOf } from "./plugin-status";
import {
  forgetMessage,
  idFor,
  type PluginsData,
  type PluginsPage,
  pluginsView,
} from "./plugins-page";

/** The first that fits the plugin's identifier. Short words can be a part of many others. */
const ICONS_BY_NAME: readonly (readonly [RegExp, string])[] = [
  [/kalender|calendar/, CalendarDays],
  [/baustein|\bblocks?\b/, Blocks],
  [/\b(?:export|txt|text)\b/, FileText],
  [/\b(?:ollama|chat|ki)\b/, MessagesSquare],
];

/**
 * The card is put together as HTML text, so the plugin's own words go through escapeHtml and its
 * identifier through idFor wherever it becomes part of an element's id.
 */
export function pluginCard(plugin: PluginListEntry, data: PluginsData): string {
  const { id, name, version, description, isBuiltin, status } = plugin;
  const isOpen = id === pluginsView.openId;
  // A card without a switch gets an empty span in its place, so the head keeps the same number of
  // children.
  const canSwitch = id !== LANGUAGES_CARD && status !== "invalid" && status !== "incompatible";
  const badge = t(isBuiltin ? "settingsWin.default" : "settingsWin.plugins.badgeCommunity");
  // Kept in lower case, so a search has to lower its term as well: "UHR" finds "uhr".
  const search = escapeHtml(`${name} ${id} ${description}`.toLowerCase());
  // Statuses without an entry here, such as "needs-approval" or "invalid", fall through to the
  // look of a problem.
  const look = { enabled: "is-on", disabled: "is-off" }[status as string] ?? "is-problem";
  return `<article class="vks-plugin${isOpen ? " is-open" : ""}" data-plugin="${escapeHtml(id)}" data-search="${search}">
    <div class="vks-plugin-head" id="${idFor("Head", id)}">
      <button type="button" class="vks-plugin-name" id="${idFor("Name", id)}" aria-expanded="${isOpen}">
        ${svgIcon(iconOf(plugin)).outerHTML}
        <span>
          <b>${escapeHtml(name)}</b>${version && `<small>v${escapeHtml(version)}</small>`}<small class="vks-plugin-badge">${escapeHtml(badge)}</small>
          <span class="vks-note">${escapeHtml(description || t("settingsWin.plugins.noDescription"))}</span>
        </span>
      </button>
      <span class="vks-plugin-state ${look}"><span class="vks-plugin-status" data-plugin="${escapeHtml(id)}">${escapeHtml(statusOf(plugin, data.resources))}</span></span>
      ${canSwitch ? toggle({ id: idFor("Switch", id), on: status === "enabled", label: t("settingsWin.plugins.enableAria", { name }) }) : "<span></span>"}
      ${ICONS.chevron}
    </div>
    ${isOpen ? `<div class="vks-plugin-details">${detailsOf(plugin, data)}</div>` : ""}
  </article>`;
}

/**
 * Needs the card's HTML to be in the page already, because the elements are found by their ids.
 */
export function wireCard(page: PluginsPage, plugin: PluginListEntry): void {
  const { el, context } = page;
  const { id } = plugin;
  wireSwitch(page, id);
  find(el, idFor("Head", id))?.addEventListener("click", ({ target }) => {
    // The whole head opens the card, not just the name. A press on another button in it, such as
    // the switch, bubbles up to here and is left to that button's own listener, while a press
    // beside the buttons finds none and counts.
    const pressed = (target as Element).closest("button");
    if (pressed && pressed.id !== idFor("Name", id)) return;
    // One identifier is held, so opening a card closes the one before. With "uhr" open, a click on
    // "nacht" gives "nacht", and a second click there gives "".
    pluginsView.openId = pluginsView.openId === id ? "" : id;
    // Has to come before the redraw: the details of all cards use the same message place, and the
    // old message would be drawn into the card that opens.
    forgetMessage();
    void context.redraw();
  });
  // The ids inside the details don't name the plugin. Wiring a closed card would tie the open
  // card's buttons to the wrong plugin.
  if (id !== pluginsView.openId) return;
  if (id === LANGUAGES_CARD) wireLanguages(page);
  else wireDetails(page, plugin);
}

const detailsOf = (plugin: PluginListEntry, data: PluginsData) =>
  plugin.id === LANGUAGES_CARD ? languageDetails(data) : pluginDetails(plugin, data);

/**
 * A fitting name goes before what the plugin provides. The patterns expect lower case, and a
 * hyphen ends a word for them: "notiz-export" gets the text icon, "exporter" doesn't.
 */
function iconOf({ id, hasLanguages, hasDesigns }: PluginListEntry): string {
  const [, named] = ICONS_BY_NAME.find(([pattern]) => pattern.test(id.toLowerCase())) ?? [];
  if (named) return named;
  if (hasLanguages) return Languages;
  return hasDesigns || id.toLowerCase().includes("design") ? SlidersHorizontal : Blocks;
}
