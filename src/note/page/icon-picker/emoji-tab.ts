// The emoji of the picker, group by group.
import { element } from "../../../frame/page/element";
import { getLanguage, type MessageKey, t } from "../../../i18n/page/i18n";
import type { EmojiEntry } from "../../common/emoji-groups";
import type { PickerActions, PickerTab } from "./picker-tab";

/**
 * Describes the emoji tab to the picker: its texts, its classes, and functions that make the
 * sections and the search results. The catalogue is passed in already loaded, and a click reports
 * the emoji through choose.
 */
type Catalogue = typeof import("../../common/emoji-catalogue");

export function createEmojiTab(
  { EMOJI_GROUPS, emojiTitle, searchEmoji }: Catalogue,
  { choose }: PickerActions,
): PickerTab {
  const cell = ([emoji, germanWords]: EmojiEntry) => {
    const title = emojiTitle(emoji, germanWords, getLanguage());
    const button = element(
      "button",
      { type: "button", class: "emoji-btn", "data-emoji": emoji, title, "aria-label": title },
      emoji,
    );
    // An emoji is its own text, so the same value serves as the icon and as what is inserted.
    button.addEventListener("click", () => choose(emoji, emoji));
    return button;
  };
  return {
    label: t("app.icons.tabEmoji"),
    searchHint: t("app.icons.searchEmoji"),
    pillAttribute: "data-group",
    headingClass: "emoji-group-label",
    gridClass: "emoji-grid",
    sections: () =>
      EMOJI_GROUPS.map((entries, index) => {
        const heading = t(`app.icons.emojiGroup${index}` as MessageKey);
        // The pill shows what stands before the heading's first space; a heading without a space
        // is shown whole.
        const [shortName] = heading.split(" ");
        // The buttons are made only when the section is drawn, not when its pill is.
        return { id: String(index), heading, shortName, cells: () => entries.map(cell) };
      }),
    search: (query) => searchEmoji(query).map(cell),
  };
}
