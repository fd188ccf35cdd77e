// The note's tags, as one line of text. They are stored when the field is left or confirmed.

import { element } from "../../frame/page/element";
import { isComposing } from "../../frame/page/focus";
import { parseTags, readTags } from "../common/tags";
import { tryWriteFrontMatter } from "./front-matter-writes";
import type { HeaderPart, ShownNote } from "./shown-note";
import { attachTagSuggestions } from "./tag-suggestions";

/** `onStored` runs after every change that is on disk. */
export function tagsField(note: ShownNote, onStored: () => void): HeaderPart {
  const field = element("input", {
    type: "text",
    id: "noteTagsInput",
    class: "tags-input",
    autocomplete: "off",
    spellcheck: "false",
    "data-i18n-aria": "editor.tags",
    "data-i18n-placeholder": "editor.tagsPlaceholder",
  });
  /** The text that stands for the stored tags. */
  let committed = "";
  const showCommitted = (text: string) => {
    committed = text;
    field.value = text;
  };

  /** Writes that are under way. */
  let running = 0;
  let hasFailed = false;

  const commitTags = async () => {
    const before = committed;
    const tags = parseTags(field.value);
    const text = tags.join(", ");
    field.value = text;
    if (text === committed) return;
    // Set before the write: Enter is followed by the blur of the same field.
    committed = text;
    running += 1;
    const isStored = await tryWriteFrontMatter(note, { tags });
    running -= 1;
    hasFailed = !isStored;
    if (isStored) {
      show();
      onStored();
    } else if (committed === text) {
      committed = before;
    }
  };
  const show = () => {
    // A save that began before these tags were written still names the old ones.
    if (running > 0) return;
    if (field.value === committed) showCommitted(readTags(note.frontmatter.tags).join(", "));
    else if (hasFailed && document.activeElement !== field) void commitTags();
  };

  const suggestions = attachTagSuggestions(field);
  field.addEventListener("keydown", (event) => {
    if (isComposing(event) || suggestions.handleKey(event) || event.key !== "Enter") return;
    event.preventDefault();
    void commitTags();
  });
  field.addEventListener("blur", () => void commitTags());
  return { element: field, show };
}
