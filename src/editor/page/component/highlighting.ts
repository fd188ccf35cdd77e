// Gives Markdown in the editor the classes that the style sheet colours.
import { syntaxHighlighting } from "@codemirror/language";
import type { Extension } from "@codemirror/state";
import { tagHighlighter, tags } from "@lezer/highlight";

/**
 * A tag without an entry takes the class of its parent tag: marks such as # and ** are tagged as
 * processing instructions and reach "md-mark" through `tags.meta`. Levels 1 and 2 add a class to
 * the shared "md-heading".
 */
export const markdownHighlighting: Extension = syntaxHighlighting(
  tagHighlighter([
    { tag: tags.heading1, class: "md-heading md-heading-1" },
    { tag: tags.heading2, class: "md-heading md-heading-2" },
    { tag: [tags.heading3, tags.heading4, tags.heading5, tags.heading6], class: "md-heading" },
    { tag: tags.strong, class: "md-strong" },
    { tag: tags.emphasis, class: "md-emphasis" },
    { tag: tags.link, class: "md-link" },
    { tag: tags.url, class: "md-address" },
    { tag: tags.monospace, class: "md-code" },
    { tag: tags.quote, class: "md-quote" },
    { tag: tags.meta, class: "md-mark" },
  ]),
);
