// The notes that plugins never see, in this wiki: by folder, by tag, or one by one.

import { escapeHtml } from "../../../basics/common/escape-html";
import { vrelkaAPI } from "../../../bridge/page/api";
import { type MessageKey, t } from "../../../i18n/page/i18n";
import type { PluginAccessOverview, PluginAccessRules } from "../../../plugins/common/records";
import { block, button2, inlineGroup, row, textAction, textInput } from "../settings-controls";
import { find, onClick } from "../settings-wiring";
import { attempt, messageLine, type PluginsPage, say } from "./plugins-page";

/**
 * Draws the rules that keep notes from plugins and saves changes to them. Folders, tags and notes
 * go through the same code, told apart by the key they have in the rules. Each change sends the
 * complete set of rules; the answer replaces the access data of the page, and a redraw follows.
 * Remove buttons are numbered by the place of their entry, so drawing and wiring have to work from
 * the same rules.
 */
type Kind = keyof PluginAccessRules;

interface KindTexts {
  entry: MessageKey;
  label: MessageKey;
  note?: MessageKey;
  placeholder: MessageKey;
}

/**
 * Typed by Kind, so a further kind of rule doesn't compile until it has its texts here. The order
 * of the keys is the order on the page.
 */
const KINDS: Readonly<Record<Kind, KindTexts>> = {
  folders: {
    entry: "settingsWin.plugins.entryFolder",
    label: "settingsWin.plugins.blockFolder",
    note: "settingsWin.plugins.blockFolderNote",
    placeholder: "settingsWin.plugins.blockFolderPh",
  },
  tags: {
    entry: "settingsWin.plugins.entryTag",
    label: "settingsWin.plugins.blockTag",
    placeholder: "settingsWin.plugins.blockTagPh",
  },
  notes: {
    entry: "settingsWin.plugins.entryNote",
    label: "settingsWin.plugins.blockNote",
    placeholder: "settingsWin.plugins.blockNotePh",
  },
};
/**
 * Object.keys is typed as plain strings, hence the cast; it holds as long as KINDS has no other
 * keys.
 */
const kinds = Object.keys(KINDS) as Kind[];

export function blockList(access: PluginAccessOverview): string {
  // Without a wiki there are no rules to show, so the note replaces the entries and the fields
  // alike.
  if (!access.hasProject) return note(t("settingsWin.plugins.noWikiOpen"));
  const { rules, blockedCount: blocked, totalCount: total } = access;
  const entries = kinds.flatMap((kind) =>
    rules[kind].map((value, place) =>
      row(
        // A main category alone has a slash before its name.
        t(KINDS[kind].entry, { value: kind === "folders" ? value.replace(/^\//, "") : value }),
        "",
        textAction(`stPluginsUnblock-${kind}-${place}`, t("settingsWin.plugins.remove")),
      ),
    ),
  );
  return [
    note(t("settingsWin.plugins.blockedNote", { blocked, total })),
    ...entries,
    ...kinds.map((kind) => newEntry(kind, access)),
    messageLine("stPluginAccess"),
  ].join("");
}

function newEntry(kind: Kind, access: PluginAccessOverview): string {
  const texts = KINDS[kind];
  // Folders and tags are suggested from what the access data lists. Notes get no suggestions, and
  // their field then has no list attribute.
  const known = kind === "notes" ? [] : access[kind];
  const listId = `stPluginsKnown-${kind}`;
  const options = known.map((value) => `<option value="${escapeHtml(value)}">`).join("");
  const field = textInput({
    id: `stPluginsBlock-${kind}`,
    placeholder: t(texts.placeholder),
    attrs: `autocomplete="off"${known.length > 0 ? ` list="${listId}"` : ""}`,
  });
  const add = button2(`stPluginsAdd-${kind}`, t("settingsWin.plugins.block"));
  return row(
    t(texts.label),
    texts.note ? t(texts.note) : "",
    inlineGroup(`${field}<datalist id="${listId}">${options}</datalist>${add}`),
  );
}

export function wireBlockList({ el, context, data }: PluginsPage): void {
  // The handlers below keep these rules as they were at wiring. They don't see what a save changes
  // until the section is wired again.
  const { rules } = data.access;
  const save = async (changed: Partial<PluginAccessRules>): Promise<boolean> => {
    // Only the changed kind is replaced: adding "b" to the tags ["a"] sends ["a", "b"] together
    // with the folders and notes as they were.
    const saved = await attempt(vrelkaAPI.pluginsApi.setAccess({ ...rules, ...changed }));
    // Worked out in any case, but used only when saving failed. No answer at all counts as a
    // general failure.
    const failure =
      saved?.ok === false && saved.error === "too-many" ? "blockListFull" : "accessSaveFailed";
    const warning = saved?.ok
      ? saved.isIdle && t("settingsWin.plugins.blockIdle")
      : t(`settingsWin.plugins.${failure}`);
    // An empty text clears an earlier message. A successful save can still show a warning, when
    // the answer is marked isIdle.
    say(el, "stPluginAccess", warning || "", true);
    if (saved?.ok) data.access = saved;
    return saved?.ok === true;
  };
  for (const kind of kinds) {
    onClick(el, `stPluginsAdd-${kind}`, async () => {
      const field = find<HTMLInputElement>(el, `stPluginsBlock-${kind}`);
      const value = field?.value.trim();
      // An empty entry is ignored. After a failed save the text stays in the field, so it can be
      // sent again.
      if (!field || !value || !(await save({ [kind]: [...rules[kind], value] }))) return;
      field.value = "";
      await context.redraw();
    });
    for (const [place, removed] of rules[kind].entries()) {
      onClick(el, `stPluginsUnblock-${kind}-${place}`, async () => {
        // Removes by value and not by place, so equal entries go together: taking "a" out of ["a",
        // "b", "a"] leaves ["b"].
        const kept = rules[kind].filter((value) => value !== removed);
        if (await save({ [kind]: kept })) await context.redraw();
      });
    }
  }
}

const note = (text: string) => block(`<p>${escapeHtml(text)}</p>`);
