// The Markdown dialect of notes, for their preview and for finding its elements in the source.
import "./quick-rules";

/** GitHub's dialect; a single line break ends the line. */
export const MARKDOWN_OPTIONS = { gfm: true, breaks: true };
