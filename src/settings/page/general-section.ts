// The first section: the wiki's name and place, how the application starts and closes, and help.
import { vrelkaAPI } from "../../bridge/page/api";
import { t } from "../../i18n/page/i18n";
import type { CloseBehavior, WindowStartBehavior } from "../../shell/common/channels";
import { readSetting, type SettingValues } from "../../wiki/common/settings";
import {
  feedbackLine,
  group,
  pane,
  radios,
  readonlyValue,
  row,
  textAction,
  textInput,
  toggle,
} from "./settings-controls";
import type { RenderSection, SectionContext } from "./settings-section";
import {
  find,
  onClick,
  onFieldChange,
  onRadioChange,
  onToggle,
  setFeedback,
  whileBusy,
} from "./settings-wiring";

/** Set by the build; empty where the package names none. */
declare const APPLICATION_HOMEPAGE: string;

/**
 * Draws the general section and wires its controls. Settings of the wiki come from `config` and go
 * to `updateSetting`; those of the installation are asked of the back end first and saved through
 * `saveInstallation`, which reports a failure below the control. After a failed choice the radios
 * are set back to the stored value. The group functions only make markup, and the handlers find it
 * by id, so they are attached after `innerHTML` is written.
 */
export const renderGeneralSection: RenderSection = async (
  el,
  config,
  updateSetting,
  context,
  { isCurrent },
) => {
  // All four are asked at once; if one call rejects, nothing is drawn and the rejection goes to
  // the caller.
  const [closeBehavior, { hasTray }, autoStart, windowStart] = await Promise.all([
    vrelkaAPI.getCloseBehavior(),
    vrelkaAPI.getPlatformInfo(),
    vrelkaAPI.getAutoStartSettings(),
    vrelkaAPI.getWindowStartBehavior(),
  ]);
  // The user may have opened another section during the calls; writing now could replace its
  // content.
  if (!isCurrent()) return;

  el.innerHTML = pane(
    wikiGroup(readSetting(config, "wikiName"), context.projectPath) +
      startupGroup(readSetting(config, "categoryStartupBehavior"), windowStart),
    systemStartGroup(autoStart, hasTray) + behaviourGroup(closeBehavior, hasTray) + helpGroup(),
  );

  // The name is trimmed, so spaces alone are saved as an empty name.
  onFieldChange(el, "stWikiName", (field) => updateSetting({ wikiName: field.value.trim() }));
  onClick(el, "stMoveProjectFolder", (button) =>
    whileBusy(button, t("settingsWin.general.copying"), () => moveWiki(el, context, isCurrent)),
  );
  onRadioChange(
    el,
    "stCategoryStartup",
    (categoryStartupBehavior: SettingValues["categoryStartupBehavior"]) =>
      updateSetting({ categoryStartupBehavior }),
  );
  onRadioChange(el, "stWindowStart", async (value: WindowStartBehavior) => {
    const saved = await saveInstallation(el, "stWindowStartFeedback", () =>
      vrelkaAPI.setWindowStartBehavior(value),
    );
    // The radio already shows the new choice, so after a failure the stored one is read and
    // marked.
    if (!saved) await showStored(el, "stWindowStart", vrelkaAPI.getWindowStartBehavior);
  });
  onRadioChange(el, "stCloseBehavior", async (value: CloseBehavior) => {
    const saved = await saveInstallation(el, "stCloseFeedback", () =>
      vrelkaAPI.setCloseBehavior(value),
    );
    if (!saved) await showStored(el, "stCloseBehavior", vrelkaAPI.getCloseBehavior);
  });
  wireSystemStart(el);
  onClick(el, "stShowShortcuts", context.onShowShortcuts);
  onClick(el, "stOpenDiscussions", () => window.open(issuesAddress(), "_blank"));
};

function wikiGroup(name: string, path: string | null): string {
  const nameField = textInput({
    id: "stWikiName",
    value: name,
    placeholder: t("settingsWin.general.namePlaceholder"),
  });
  const location = [
    readonlyValue({ id: "stProjectPath", text: path ?? "" }),
    textAction("stMoveProjectFolder", t("settingsWin.general.change")),
    feedbackLine("stMoveFeedback"),
  ];
  return group(
    t("settingsWin.general.groupWiki"),
    row(t("settingsWin.general.nameLabel"), t("settingsWin.general.nameNote"), nameField) +
      row(
        t("settingsWin.general.locationLabel"),
        t("settingsWin.general.locationNote"),
        location.join(""),
      ),
  );
}

function startupGroup(categories: string, windowStart: string): string {
  const categoryChoice = radios({
    id: "stCategoryStartup",
    value: categories,
    options: [
      { value: "closed", label: t("settingsWin.general.catClosed"), isDefault: true },
      { value: "restore", label: t("settingsWin.general.catRestore") },
      { value: "topLevelOpen", label: t("settingsWin.general.catTopOpen") },
      { value: "allOpen", label: t("settingsWin.general.catAllOpen") },
    ],
  });
  // An empty `windowStart` marks the maximised option, the one shown as default.
  const windowChoice = radios({
    id: "stWindowStart",
    value: windowStart || "maximized",
    options: [
      { value: "maximized", label: t("settingsWin.general.winMaximized"), isDefault: true },
      { value: "restore", label: t("settingsWin.general.catRestore") },
      { value: "centered", label: t("settingsWin.general.winCentered") },
    ],
  });
  return group(
    t("settingsWin.general.groupStartup"),
    row(
      t("settingsWin.general.categoriesLabel"),
      t("settingsWin.general.categoriesNote"),
      categoryChoice,
    ) +
      row(
        t("settingsWin.general.windowStartLabel"),
        t("settingsWin.general.windowStartNote"),
        windowChoice + feedbackLine("stWindowStartFeedback"),
      ),
  );
}

function systemStartGroup(
  { openAtLogin, startMinimized }: { openAtLogin: boolean; startMinimized: boolean },
  hasTray: boolean,
): string {
  const autoStart = toggle({
    id: "stAutoStart",
    on: openAtLogin,
    label: t("settingsWin.general.autostartAria"),
  });
  // Can't be used while starting with the system is off; `wireSystemStart` keeps the two in step
  // after a click.
  const minimised = toggle({
    id: "stStartMinimized",
    on: startMinimized,
    label: t("settingsWin.general.minimisedAria"),
    disabled: !openAtLogin,
  });
  // Built in any case but added to the group only where there is a tray, so `wireSystemStart` has
  // to cope with a missing control.
  const minimisedRow = row(
    t("settingsWin.general.minimisedLabel"),
    t("settingsWin.general.minimisedNote"),
    minimised + feedbackLine("stStartMinimizedFeedback"),
    { disabled: !openAtLogin },
  );
  return group(
    t("settingsWin.general.groupSystemStart"),
    row(
      t("settingsWin.general.autostartLabel"),
      t("settingsWin.general.autostartNote"),
      autoStart + feedbackLine("stAutoStartFeedback"),
    ) + (hasTray ? minimisedRow : ""),
  );
}

/**
 * Without a tray the choice for it is missing, so a stored `tray` would leave no radio marked;
 * `quit` is marked instead, without anything being saved.
 */
function behaviourGroup(closeBehavior: string, hasTray: boolean): string {
  const tray = { value: "tray", label: t("settingsWin.general.closeTray") };
  const choice = radios({
    id: "stCloseBehavior",
    // Where nothing can hide the window, closing ends the application.
    value: closeBehavior === "tray" && !hasTray ? "quit" : closeBehavior,
    options: [
      { value: "ask", label: t("settingsWin.general.closeAsk"), isDefault: true },
      ...(hasTray ? [tray] : []),
      { value: "quit", label: t("settingsWin.general.closeQuit") },
    ],
  });
  return group(
    t("settingsWin.general.groupBehaviour"),
    row(
      t("settingsWin.general.closeLabel"),
      t("settingsWin.general.closeNote") +
        (hasTray ? ` ${t("settingsWin.general.closeTrayNote")}` : ""),
      choice + feedbackLine("stCloseFeedback"),
    ),
  );
}

function helpGroup(): string {
  const shortcuts = textAction("stShowShortcuts", t("settingsWin.general.shortcutsOpen"));
  const share = textAction("stOpenDiscussions", t("settingsWin.general.feedbackAction"));
  // Where the build names no homepage, `issuesAddress()` is an empty string, and `&&` hands on
  // that instead of the row.
  return group(
    t("settingsWin.general.groupHelp"),
    row(t("settingsWin.general.shortcutsLabel"), "", shortcuts) +
      (issuesAddress() &&
        row(t("settingsWin.general.feedbackLabel"), t("settingsWin.general.feedbackNote"), share)),
  );
}

/**
 * Has the wiki's folder moved and shows the outcome below the path. The answer can bring a new
 * path, an error text, or neither, which leaves the message empty. A rejected call gets a general
 * text.
 */
async function moveWiki(
  el: HTMLElement,
  context: SectionContext,
  isCurrent: () => boolean,
): Promise<void> {
  const showMessage = (message = "", isError = false) =>
    setFeedback(el, "stMoveFeedback", message, isError);
  // Called without arguments it empties the line, so no message from an earlier try stands there
  // during the copying.
  showMessage();
  try {
    const { error, newPath, oldPath } = await vrelkaAPI.moveProjectFolder();
    // The wiki lies there now, whatever the user looks at meanwhile.
    if (newPath) context.onProjectPathChange(newPath);
    const place = find(el, "stProjectPath");
    // From here on only the page is concerned: the section may be gone, and the path's element
    // with it.
    if (!isCurrent() || !place) return;
    if (error) showMessage(error, true);
    if (!newPath) return;
    place.textContent = newPath;
    showMessage(t("settingsWin.general.moved", { path: oldPath ?? "" }));
  } catch (error) {
    console.error("[Vrelka Wiki] Speicherort wurde nicht geändert:", error);
    showMessage(t("settingsWin.general.moveFailed"), true);
  }
}

/** Starting hidden is a matter of starting with the system, so it follows that switch at once. */
function wireSystemStart(el: HTMLElement): void {
  // Switches the control and the look of its row together. Without a tray there is neither, and
  // nothing happens.
  const allowMinimised = (allowed: boolean) => {
    const control = find<HTMLButtonElement>(el, "stStartMinimized");
    if (!control) return;
    control.disabled = !allowed;
    control.closest(".vks-row")?.classList.toggle("is-disabled", !allowed);
  };
  onToggle(el, "stAutoStart", async (openAtLogin) => {
    // Follows the switch before saving, so the dependent control doesn't wait; a failure undoes it
    // below.
    allowMinimised(openAtLogin);
    const saved = await saveInstallation(el, "stAutoStartFeedback", () =>
      vrelkaAPI.setAutoStartSettings({ openAtLogin }),
    );
    if (saved) return;
    allowMinimised(!openAtLogin);
    // Answers false for a failed saving, just as the other switch hands on the answer of
    // `saveInstallation`.
    return false;
  });
  onToggle(el, "stStartMinimized", (startMinimized) =>
    saveInstallation(el, "stStartMinimizedFeedback", () =>
      vrelkaAPI.setAutoStartSettings({ startMinimized }),
    ),
  );
}

/** What belongs to the installation says below its own control that it could not be saved. */
async function saveInstallation(
  el: HTMLElement,
  feedbackId: string,
  save: () => Promise<unknown>,
): Promise<boolean> {
  // Empties the line first, so an old failure doesn't remain after a saving that works.
  setFeedback(el, feedbackId);
  try {
    await save();
    return true;
  } catch (error) {
    console.error("[Vrelka Wiki] Einstellung wurde nicht gespeichert:", error);
    setFeedback(el, feedbackId, t("settingsWin.notSaved"), true);
    // The error ends here and isn't thrown on, so callers have to look at the answer.
    return false;
  }
}

/** After a choice that was not saved; `id` is that of the group. */
async function showStored(el: HTMLElement, id: string, read: () => Promise<string>): Promise<void> {
  // A failed reading gives null; no option has that value, so the marked choice stays as it is.
  const stored = await read().catch(() => null);
  const choice = find(el, id)?.querySelector<HTMLInputElement>(`[value="${stored}"]`);
  // Setting `checked` from code fires no change event, so this doesn't start another saving.
  if (choice) choice.checked = true;
}

function issuesAddress(): string {
  // One slash at the end is dropped, so a homepage ending in /wiki/ gives /wiki/issues without a
  // double slash. An empty homepage stays empty, which `helpGroup` relies on.
  return APPLICATION_HOMEPAGE && `${APPLICATION_HOMEPAGE.replace(/\/$/, "")}/issues`;
}
