// The syntax of notes as the editor colours it. What clips and dumps hold in one piece would stop the
// keys for seconds: it is left as plain text there.
import { markdownLanguage } from "@codemirror/lang-markdown";
import { Language } from "@codemirror/language";
import type { MarkdownConfig, MarkdownParser } from "@lezer/markdown";

/** In characters. Each mark in a paragraph may be compared with all that follows: half way, it is parted. */
const LONGEST_PARAGRAPH = 20_000;
/** Nobody can tell more levels apart. */
const DEEPEST_QUOTE = 20;
/** Each of them is a list and its item. */
const DEEPEST_ITEM = 2 * DEEPEST_QUOTE;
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
    {
      name: "DeepItem",
      before: "BulletList",
      parse(context, line) {
        if (context.depth <= DEEPEST_ITEM) return false;
        const end = context.lineStart + line.text.length;
        context.addElement(context.elt("Paragraph", context.lineStart + line.pos, end));
        context.nextLine();
        return true;
      },
    },
    {
      name: "LongParagraph",
      endLeaf: (_context, _line, { content }) => content.length > LONGEST_PARAGRAPH / 2,
    },
  ],
};

const parser = (markdownLanguage.parser as MarkdownParser).configure(limits);

export const markdownSyntax = new Language(markdownLanguage.data, parser, [], "markdown");
