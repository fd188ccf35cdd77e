// The engine of the pages tries an anchored pattern at every place of a text, so that a long note
// would take many seconds. Here the converter's patterns are tried at the beginning only.
import { Lexer } from "marked";

const { block, inline } = Lexer.rules;

for (const rules of [block.normal, block.gfm, inline.normal, inline.gfm, inline.breaks]) {
  for (const rule of Object.values(rules)) {
    if (!(rule instanceof RegExp) || !rule.source.startsWith("^") || rule.global) continue;
    const sticky = new RegExp(rule.source, `${rule.flags}y`);
    rule.exec = (text) => {
      sticky.lastIndex = 0;
      return sticky.exec(text);
    };
  }
}
