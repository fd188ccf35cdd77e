// The engine of the pages tries an anchored pattern at every place of a text, so that a long note
// would take many seconds. Here the converter's patterns are tried at the beginning only.
import { Lexer } from "marked";

const { block, inline } = Lexer.rules;

for (const rules of [block.normal, block.gfm, inline.normal, inline.gfm, inline.breaks]) {
  for (const [name, rule] of Object.entries(rules)) {
    if (!(rule instanceof RegExp) || !rule.source.startsWith("^") || rule.global) continue;
    const sticky = new RegExp(rule.source, `${rule.flags}y`);
    const mayMatch = name.startsWith("lheading") ? hasUnderline : () => true;
    rule.exec = (text) => {
      sticky.lastIndex = 0;
      return mayMatch(text) ? sticky.exec(text) : null;
    };
  }
}

/** Whether the first paragraph has a line that could make it a heading. */
function hasUnderline(text: string): boolean {
  const end = text.search(/\n[ \t]*\n/);
  const paragraph = end < 0 ? text : text.slice(0, end + 1);
  return /\n {0,3}(?:=+|-+)[ \t]*(?:\n|$)/.test(paragraph);
}
