// What an open card tells of its plugin, and what the user can do with it there: start, stop, set up
// and remove it.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { features } from "../../../frame/page/features";
import { t } from "../../../i18n/page/i18n";
import { isValidPluginId } from "../../../plugins/common/plugin-id";
import type {
  PluginListEntry,
  PluginSettingField,
  PluginSettingsView,
  SettingValue,
} from "../../../plugins/common/records";
import { onSelectChange } from "../select-list";
import {
  block,
  button1,
  button2,
  dangerButton,
  measure,
  row,
  select,
  textAction,
  textInput,
  toggle,
} from "../settings-controls";
import { find, onClick, onFieldChange, onToggle } from "../settings-wiring";
import { openFolder, uninstall } from "./plugin-actions";
import { STATUS_WORDS } from "./plugin-status";
import { attempt, messageLine, type PluginsData, type PluginsPage, say } from "./plugins-page";

const FEEDBACK = "stPluginDetails";
/** The section that opens is drawn by then. */
const SCROLL_DELAY_MS = 150;

/**
 * Drawn without content. As it isn't an empty string, its row still passes the filter in factsOf.
 */
const MEMORY = '<span id="stPluginMemory"></span>';

/**
 * Runs of another kind don't count. The button's label and its action both ask here, so they
 * follow the same rule.
 */
const runsInBackground = (pluginId: string) =>
  features.pluginRuns.getRunning().some(({ id, kind }) => id === pluginId && kind === "background");

/**
 * Returns up to three parts: the facts, the plugin's settings, and a footer with the message line.
 * Buttons are only drawn here; wireDetails ties them to their actions afterwards.
 */
export function pluginDetails(plugin: PluginListEntry, { settings }: PluginsData): string {
  const { isBuiltin, status, errors, warnings } = plugin;
  // This local text hides the imported function of the same name inside pluginDetails. An
  // identifier that isn't valid, such as "<i> with its leading quote, gets the button for the
  // folder instead.
  const uninstall = isValidPluginId(plugin.id)
    ? dangerButton("stPluginUninstall", t("settingsWin.plugins.uninstallButton"))
    : button2("stPluginFolder", t("settingsWin.plugins.openFolder"));
  // Such a plugin gets neither facts nor settings, just the reason and a way to remove it or open
  // the folder. The errors pass through paragraph, so markup in them is shown as text.
  if (status === "invalid" || status === "incompatible") {
    const note =
      status === "invalid"
        ? [t("settingsWin.plugins.badDescription"), ...errors].join(" ")
        : t("settingsWin.plugins.noteIncompatible");
    return block(paragraph(note) + (isBuiltin ? "" : uninstall) + messageLine(FEEDBACK));
  }
  const showsDesigns =
    plugin.id === "designs" || plugin.permissions.some(({ id }) => id === "design.provide");
  const footer = isBuiltin ? paragraph(t("settingsWin.plugins.builtinBannerText")) : uninstall;
  // Settings are null or have an empty schema when there is nothing to set, and then their heading
  // and the reset are left out as well.
  return (
    block(
      factsOf(plugin) +
        warnings.map(paragraph).join("") +
        (showsDesigns ? button1("stPluginDesigns", t("settingsWin.plugins.designsRowButton")) : ""),
    ) +
    (settings && settings.schema.length > 0 ? settingRows(settings) : "") +
    block(footer + messageLine(FEEDBACK))
  );
}

/**
 * Collects pairs of label and value. Each value is finished HTML, so whoever adds a row must
 * escape its text there; the labels are escaped at the end.
 */
function factsOf(plugin: PluginListEntry): string {
  const { id, status, permissions, networkHosts, panels, commands, author, background } = plugin;
  const reason = features.pluginRuns.whySuspended(id);
  // Both notes can apply at once and are then joined. The filter drops false and undefined, and
  // with nothing left the plain word for the status is shown.
  const notes = [
    status === "needs-approval" && t("settingsWin.plugins.noteNeedsApproval"),
    reason && t("settingsWin.plugins.noteSuspended", { reason }),
  ].filter(Boolean);
  const note = notes.join(" ") || t(STATUS_WORDS[status]);
  const backgroundLabel = runsInBackground(id)
    ? t("settingsWin.plugins.bgStop")
    : t("settingsWin.plugins.bgStart");
  const canRun = status === "enabled" && background;
  // The span for the last log line is drawn empty and has its own id, so that it can be filled
  // without drawing the card again.
  const state = [
    `<span>${escapeHtml(note)}<span class="vks-plugin-log" id="stPluginLastLog"></span></span>`,
    canRun ? button2("stPluginBackground", backgroundLabel) : "",
  ].join("");
  // An empty array gives an empty string, which drops the row further down. Only the rights have
  // words for that case, so their row stays.
  const list = (values: string[]) => escapeHtml(values.join(", "));
  const rights =
    list(permissions.map(({ label }) => label)) || escapeHtml(t("settingsWin.plugins.noRights"));
  const facts = [
    [t("settingsWin.plugins.detailStatus"), state],
    [t("settingsWin.plugins.detailRights"), rights],
    [t("settingsWin.plugins.rowServers"), list(networkHosts)],
    [t("settingsWin.plugins.rowPanels"), list(panels.map(({ title }) => title))],
    [t("settingsWin.plugins.rowCommands"), list(commands.map(({ title }) => title))],
    [t("settingsWin.plugins.detailAuthor"), escapeHtml(author)],
    [t("settingsWin.plugins.detailMemory"), status === "enabled" ? MEMORY : ""],
  ];
  const shown = facts.filter(([, value]) => value !== "");
  return `<dl class="vks-plugin-facts">${shown.map(([label, value]) => `<dt>${escapeHtml(label)}</dt><dd>${value}</dd>`).join("")}</dl>`;
}

/**
 * Called for the open card alone, which is why the ids can do without the plugin's identifier and
 * why page.data.settings belongs to this plugin.
 */
export function wireDetails(page: PluginsPage, plugin: PluginListEntry): void {
  const { el, context } = page;
  onClick(el, "stPluginDesigns", () => {
    context.showSection("appearance");
    setTimeout(() => {
      // Looked up when the timer fires, since the section isn't drawn at the click. If the host
      // isn't there, nothing scrolls.
      const packs = find(el, "stPackDesignsHost");
      packs?.scrollIntoView({ behavior: "smooth", block: "center" });
    }, SCROLL_DELAY_MS);
  });
  onClick(el, "stPluginBackground", (button) => switchBackground(page, plugin.id, button));
  onClick(el, "stPluginUninstall", () => uninstall(page, plugin));
  // The application removes no folder that can't be one of its plugins.
  onClick(el, "stPluginFolder", () => openFolder(el, FEEDBACK));
  if (page.data.settings) wireSettings(page, plugin.id, page.data.settings);
}

/** It also stays as the user left it: running after the next start, or not. */
async function switchBackground(
  { el, context }: PluginsPage,
  pluginId: string,
  button: HTMLButtonElement,
): Promise<void> {
  const { pluginsApi } = vrelkaAPI;
  button.disabled = true;
  try {
    // Asked anew at the click, because the plugin may have started or ended since the label was
    // drawn.
    if (runsInBackground(pluginId)) {
      // The order differs on purpose between the two branches. Here the choice is stored first, so
      // a failure to store leaves the plugin running.
      await pluginsApi.setSetting(pluginId, "keepRunning", false);
      features.pluginRuns.stop(pluginId);
    } else {
      // Storing waits for the start. A plugin that fails to start throws here and isn't marked to
      // keep running.
      await features.pluginRuns.start(pluginId, { userInitiated: true });
      await pluginsApi.setSetting(pluginId, "keepRunning", true);
    }
    say(el, FEEDBACK);
  } catch (error) {
    // A plugin that started but didn't report in time gets its own words; other failures share one
    // text.
    const isSilent = (error as { code?: unknown }).code === "READY_TIMEOUT";
    const key = isSilent ? "settingsWin.plugins.noReady" : "settingsWin.plugins.startFailed";
    say(el, FEEDBACK, t(key), true);
  }
  await context.redraw();
}

// The plugin's own settings, and those that the application has for it

const controlId = (key: string) => `stPluginSetting-${key}`;

/**
 * Values are matched to fields by key. A field without a stored value passes undefined on to
 * controlFor.
 */
function settingRows({ schema, values }: PluginSettingsView): string {
  const rows = schema.map((field) =>
    row(field.label, field.description, controlFor(field, values[field.key])),
  );
  const reset = textAction("stPluginReset", t("settingsWin.plugins.resetSettings"));
  return `<h3 class="vks-plugin-heading">${escapeHtml(t("settingsWin.plugins.groupSettings"))}</h3>${rows.join("")}${block(reset)}`;
}

/**
 * Without a default branch, a new type of field needs its own case here. A toggle is on only for a
 * stored true, and a text without a value is drawn empty.
 */
function controlFor(field: PluginSettingField, value: SettingValue | undefined): string {
  const id = controlId(field.key);
  switch (field.type) {
    case "toggle":
      return toggle({ id, on: value === true, label: field.label });
    case "select":
      return select({ id, value, options: field.options });
    case "text":
      return textInput({
        id,
        value: String(value ?? ""),
        attrs: `maxlength="${field.maxLength}" autocomplete="off"`,
      });
    case "number": {
      const { min, max, step } = field;
      return measure({ id, value: Number(value), unit: "", min, max, step });
    }
  }
}

/**
 * Every change is saved at once, and the answer of the back end decides what the control shows
 * afterwards.
 */
function wireSettings(page: PluginsPage, pluginId: string, { schema }: PluginSettingsView): void {
  const { el, context } = page;
  const { pluginsApi } = vrelkaAPI;
  /** Answers what is stored now. */
  const save = async (key: string, value: SettingValue): Promise<SettingValue | undefined> => {
    const saved = await attempt(pluginsApi.setSetting(pluginId, key, value));
    // Only a refused value brings a message fit for the field. Other errors, and a failed request
    // with its null, get the general text.
    const reason = saved?.ok === false && saved.error === "invalid-value" ? saved.message : "";
    say(el, FEEDBACK, saved?.ok ? "" : reason || t("settingsWin.saveFailed"), true);
    // The value comes from the answer, not from what was typed, as the back end may have stored
    // another. Undefined stands for not saved.
    return saved?.ok ? saved.values[key] : undefined;
  };
  for (const { key, type } of schema) {
    const id = controlId(key);
    if (type === "toggle") {
      // Compared with undefined because false is a proper stored value: switching off successfully
      // answers false.
      onToggle(el, id, async (on) => (await save(key, on)) !== undefined);
    } else if (type === "select") {
      onSelectChange(el, id, async (value) => {
        // The list already shows the new choice, so a refusal needs a redraw to bring back the
        // stored one.
        if ((await save(key, value)) === undefined) await context.redraw();
      });
    } else {
      onFieldChange(el, id, async (field) => {
        // Number("") is 0, which could be stored as if the user had typed it. An empty number
        // field therefore sends NaN.
        const isEmptyNumber = type === "number" && field.value.trim() === "";
        const typed = type === "number" ? Number(field.value) : field.value;
        const stored = await save(key, isEmptyNumber ? Number.NaN : typed);
        // The default value serves as memory of what is stored. With 3 drawn and the field
        // emptied, the save answers undefined and the field returns to 3; after a stored 5, later
        // refusals return to 5.
        if (stored !== undefined) field.defaultValue = String(stored);
        field.value = field.defaultValue;
      });
    }
  }
  onClick(el, "stPluginReset", async () => {
    const reset = await attempt(pluginsApi.resetSettings(pluginId));
    say(el, FEEDBACK, reset?.ok ? "" : t("settingsWin.plugins.resetFailed"), true);
    // Also after a failure, where the message survives because say keeps it for the next drawing.
    await context.redraw();
  });
}

const paragraph = (text: string) => `<p>${escapeHtml(text)}</p>`;
