// How the editor writes and looks. Every change reaches the open note at once.
import { vrelkaAPI } from "../../bridge/page/api";
import { setViewMode, VIEW_MODES, type ViewMode } from "../../frame/page/state";
import { applyViewMode } from "../../frame/page/view-mode";
import { getLanguage, type MessageKey, t } from "../../i18n/page/i18n";
import { EDITOR_LIMITS, readSetting, WIKI_SETTINGS } from "../../wiki/common/settings";
import { onSelectChange } from "./select-list";
import { group, measure, pane, row, select, toggle } from "./settings-controls";
import type { RenderSection } from "./settings-section";
import { onFieldChange, onToggle } from "./settings-wiring";

/**
 * Draws the editor's settings and saves each change as it is made. The markup is written to `el`
 * first and the handlers are attached afterwards, since they look for their controls by id.
 * Numbers pass through `limited`, which uses the same limits as the fields; the switches come from
 * one list, which serves both their rows and their handlers.
 */
const { standard } = WIKI_SETTINGS.editor;
const AUTO_SAVE = { ...EDITOR_LIMITS.autoSave, standard: standard.autoSave };
const TAB_SIZE = { ...EDITOR_LIMITS.tabSize, standard: standard.tabSize };

const VIEW_MODE_LABELS: Record<ViewMode, MessageKey> = {
  split: "settingsWin.editor.viewModeSplit",
  editor: "settingsWin.editor.viewModeEditor",
  preview: "settingsWin.editor.viewModePreview",
};

interface Switch {
  id: string;
  /**
   * Names the field of the editor settings that the switch both shows and saves.
   */
  key:
    | "autoCloseBrackets"
    | "lineNumbers"
    | "highlightActiveLine"
    | "spellcheck"
    | "askTemplateOnNewNote";
  label: string;
  note: string;
  /** Switches what the back end runs; it is switched back when saving fails. */
  apply?: (on: boolean) => Promise<unknown>;
}

export const renderEditorSection: RenderSection = (el, config, updateSetting) => {
  const editor = readSetting(config, "editor");
  const switches = editorSwitches();
  const switchRow = ({ id, key, label, note }: Switch) =>
    row(label, note, toggle({ id, on: editor[key], label }));
  // The first switch goes to the writing group, the rest to the view group, so the order in
  // `editorSwitches` decides where a row stands.
  const [brackets, ...view] = switches.map(switchRow);

  const indentNote = t("settingsWin.editor.indentNote");
  const autoSave = measure({
    ...AUTO_SAVE,
    id: "stAutoSave",
    value: editor.autoSave,
    unit: t("settingsWin.editor.seconds"),
    step: 5,
  });
  const tabSize = measure({
    ...TAB_SIZE,
    id: "stTabSize",
    value: editor.tabSize,
    unit: t("settingsWin.editor.spacesPerTab"),
    title: indentNote,
  });
  // An empty default falls back to the view mode that the settings hold now.
  const viewMode = select({
    id: "stDefaultViewMode",
    value: editor.defaultViewMode || readSetting(config, "viewMode"),
    options: VIEW_MODES.map((value) => ({ value, label: t(VIEW_MODE_LABELS[value]) })),
  });
  el.innerHTML = pane(
    group(
      t("settingsWin.editor.groupWriting"),
      row(t("settingsWin.editor.autoSaveLabel"), t("settingsWin.editor.autoSaveNote"), autoSave) +
        row(t("settingsWin.editor.indentLabel"), indentNote, tabSize, { title: indentNote }) +
        row(
          t("settingsWin.editor.defaultViewModeLabel"),
          t("settingsWin.editor.defaultViewModeNote"),
          viewMode,
        ) +
        brackets,
    ),
    group(t("settingsWin.editor.groupView"), view.join("")),
  );

  onFieldChange(el, "stAutoSave", (field) => {
    // An empty text converts to 0 and would be taken for a real number of seconds; as NaN an
    // emptied field gets the standard value instead.
    const seconds = limited(
      field.value.trim() === "" ? Number.NaN : Number(field.value),
      AUTO_SAVE,
    );
    // Shows what is really saved, for instance after an entry above the maximum.
    field.value = String(seconds);
    return updateSetting({ editor: { autoSave: seconds } });
  });
  onFieldChange(el, "stTabSize", (field) => {
    // Nobody means a tab without width; zero stands for "as usual".
    const size = limited(Number(field.value) || Number.NaN, TAB_SIZE);
    field.value = String(size);
    return updateSetting({ editor: { tabSize: size } });
  });
  onSelectChange(el, "stDefaultViewMode", async (viewMode: ViewMode) => {
    // Saves the default and the current mode together and only then changes the view; if saving
    // rejects, both calls below are skipped.
    await updateSetting({ editor: { defaultViewMode: viewMode }, viewMode });
    setViewMode(viewMode);
    applyViewMode();
  });
  for (const { id, key, apply } of switches) {
    onToggle(el, id, async (on) => {
      // Runs before saving and outside the `try`: if it fails, nothing is saved and nothing has to
      // be switched back.
      await apply?.(on);
      try {
        // `rethrow` asks for the error to be passed on; the `catch` below depends on it to undo
        // `apply`.
        await updateSetting({ editor: { [key]: on } }, { rethrow: true });
      } catch (error) {
        await apply?.(!on);
        throw error;
      }
    });
  }
};

/** The first one stands with what concerns writing. */
function editorSwitches(): Switch[] {
  return [
    {
      id: "stAutoCloseBrackets",
      key: "autoCloseBrackets",
      label: t("settingsWin.editor.autoCloseBracketsLabel"),
      note: t("settingsWin.editor.autoCloseBracketsNote"),
    },
    {
      id: "stLineNumbers",
      key: "lineNumbers",
      label: t("settingsWin.editor.lineNumbersLabel"),
      note: t("settingsWin.editor.lineNumbersNote"),
    },
    {
      id: "stHighlightLine",
      key: "highlightActiveLine",
      label: t("settingsWin.editor.highlightLineLabel"),
      note: t("settingsWin.editor.highlightLineNote"),
    },
    {
      id: "stSpellcheck",
      key: "spellcheck",
      label: t("settingsWin.editor.spellcheckLabel"),
      note: spellcheckNote(),
      // The only switch with an `apply`; for the others the handler just saves.
      apply: (on) => vrelkaAPI.setSpellCheckEnabled(on),
    },
    {
      id: "stAskTemplate",
      key: "askTemplateOnNewNote",
      label: t("settingsWin.editor.askTemplateLabel"),
      note: t("settingsWin.editor.askTemplateNote"),
    },
  ];
}

function spellcheckNote(): string {
  const language = getLanguage();
  if (language === "de") return t("settingsWin.editor.spellcheckNoteDe");
  if (language === "en") return t("settingsWin.editor.spellcheckNoteEn");
  return t("settingsWin.editor.spellcheckNotePack");
}

function limited(value: number, { min, max, standard }: typeof AUTO_SAVE): number {
  // Rounded first, then held within the limits: between 5 and 60, 7.6 becomes 8, 90 becomes 60 and
  // 2 becomes 5. NaN has to be caught before, because `Math.min` and `Math.max` would pass it on.
  return Number.isNaN(value) ? standard : Math.min(max, Math.max(min, Math.round(value)));
}
