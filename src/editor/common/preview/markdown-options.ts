// The Markdown dialect of notes, for their preview and for finding its elements in the source.
import { Lexer, Tokenizer } from "marked";
import "./quick-rules";
import "./limits";

/** GitHub's dialect; a single line break ends the line. */
export const MARKDOWN_OPTIONS = { gfm: true, breaks: true };

// There a box without a text is none; here it is the beginning of a task.
const { other } = new Lexer(MARKDOWN_OPTIONS).tokenizer.rules;
const box = other.listTaskCheckbox.source;
other.listIsTask = new RegExp(`^${box}(?:[ \\t]+\\S|[ \\t]*(?:\\n|$))`, "u");
other.listReplaceTask = new RegExp(`^${box}(?:[ \\t]+|(?=\\n|$))`, "u");

// "[^1]: Ebd." is a footnote to read, and no address that a link could have.
const { def } = Tokenizer.prototype;
Tokenizer.prototype.def = function (text) {
  const definition = def.call(this, text);
  if (!definition?.tag.startsWith("^")) return definition;
  const footnote = definition.raw.trim();
  return { ...definition, tag: "", text: footnote, tokens: this.lexer.inline(footnote) };
};
