// The syntax of notes as the editor colours it. What clips and dumps hold in one piece would stop the
// keys for seconds: it is left as plain text there.
import { markdownLanguage } from "@codemirror/lang-markdown";
import { Language } from "@codemirror/language";
import type { MarkdownConfig, MarkdownParser } from "@lezer/markdown";

/** In characters. Each mark in a paragraph may be compared with all that follows. */
const LONGEST_PARAGRAPH = 20_000;
/** Nobody can tell more levels apart. */
const DEEPEST_QUOTE = 20;
const QUOTE_MARK = ">".charCodeAt(0);
const SPACE = " ".charCodeAt(0);

const limits: MarkdownConfig = {
  parseInline: [
    {
      name: "LongParagraph",
      before: "Escape",
      parse: (context) => (context.end - context.offset > LONGEST_PARAGRAPH ? context.end : -1),
    },
  ],
  parseBlock: [
    {
      name: "Blockquote",
      parse(context, line) {
        if (line.next !== QUOTE_MARK || context.depth > DEEPEST_QUOTE) return false;
        const start = context.lineStart + line.pos;
        context.startComposite("Blockquote", line.pos);
        context.addElement(context.elt("QuoteMark", start, start + 1));
        line.moveBase(line.pos + (line.text.charCodeAt(line.pos + 1) === SPACE ? 2 : 1));
        return null;
      },
    },
  ],
};

const parser = (markdownLanguage.parser as MarkdownParser).configure(limits);

export const markdownSyntax = new Language(markdownLanguage.data, parser, [], "markdown");
