// The Markdown dialect of notes, for their preview and for finding its elements in the source.
import { Lexer } from "marked";
import "./quick-rules";
import "./limits";

/** GitHub's dialect; a single line break ends the line. */
export const MARKDOWN_OPTIONS = { gfm: true, breaks: true };

// There a box without a text is none; here it is the beginning of a task.
const { other } = new Lexer(MARKDOWN_OPTIONS).tokenizer.rules;
const box = other.listTaskCheckbox.source;
other.listIsTask = new RegExp(`^${box}(?:[ \\t]+\\S|[ \\t]*(?:\\n|$))`, "u");
other.listReplaceTask = new RegExp(`^${box}(?:[ \\t]+|(?=\\n|$))`, "u");
