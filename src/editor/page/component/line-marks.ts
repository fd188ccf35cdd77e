// Marks in the visible part of the text: wiki links, above all to notes that don't exist, and lines
// that should not wrap.
import { syntaxTree } from "@codemirror/language";
import { type Extension, RangeSetBuilder } from "@codemirror/state";
import { Decoration, type DecorationSet, EditorView, ViewPlugin } from "@codemirror/view";
import { pathsByTitle } from "../../common/note-index";
import { foldTitle } from "../../common/wikilink-refs";
import type { GetNoteIndex } from "./wikilink-completion";

/**
 * Group 1 is the target. Neither it nor a shown text may be empty, and only the first bar divides:
 * `[[a|b|c]]` leads to "a".
 */
const LINK = /\[\[([^[\]\n|]+?)(?:\|[^[\]\n]+?)?\]\]/g;

const wikiLink = Decoration.mark({ class: "cm-wikilink" });
const missingLink = Decoration.mark({ class: "cm-wikilink cm-wikilink-missing" });
const unwrappedLine = Decoration.line({ class: "cm-line-nowrap" });
const headLine = Decoration.line({ class: "cm-line-head" });

export function wikiLinkMarks(getNoteIndex: GetNoteIndex = () => []): Extension {
  return visibleMarks((view) => {
    // The builder takes ranges only in ascending order, which holds because lines and the links in
    // them come from top to bottom.
    const marks = new RangeSetBuilder<Decoration>();
    for (const line of visibleLines(view)) {
      let isCode = false;
      let done = 0;
      for (const link of line.text.matchAll(LINK)) {
        const titles = pathsByTitle(getNoteIndex());
        // Without any titles every link would look missing, so nothing is marked at all.
        if (titles.size === 0) return Decoration.none;
        const backticks = line.text.slice(done, link.index).split("`").length - 1;
        // An odd number of backticks since the last link switches between code and text. In
        // "`[[A]]` [[B]]" one stands before A, which makes it code, and one more before B, which
        // ends the code.
        isCode = isCode !== (backticks % 2 === 1);
        done = link.index;
        if (isCode) continue;
        const start = line.from + link.index;
        const mark = titles.has(foldTitle(link[1])) ? wikiLink : missingLink;
        marks.add(start, start + link[0].length, mark);
      }
    }
    return marks.finish();
  });
}

/** Code and tables keep their columns when the text has a reading width. */
export function unwrappedLineMarks(): Extension {
  return visibleMarks((view) => {
    const marks = new RangeSetBuilder<Decoration>();
    const { doc } = view.state;
    // Start of the last line marked. Two visible ranges can touch the same line, which must not be
    // marked twice.
    let done = -1;
    for (const { from, to } of view.visibleRanges) {
      syntaxTree(view.state).iterate({
        from,
        to,
        enter: ({ name, from: start, to: end }) => {
          if (name !== "FencedCode" && name !== "CodeBlock" && name !== "Table") return;
          // A long block is walked only where it is visible, from the later of the two starts to
          // the earlier of the two ends.
          let line = doc.lineAt(Math.max(start, from));
          while (line.from <= Math.min(end, to)) {
            if (line.from > done) marks.add(line.from, line.from, unwrappedLine);
            done = Math.max(done, line.from);
            // Asking for a line after the last one would throw.
            if (line.number === doc.lines) break;
            line = doc.line(line.number + 1);
          }
          // The lines of this block are done, so its inner nodes need no visit.
          return false;
        },
      });
    }
    return marks.finish();
  });
}

/** The head of a note that could not be read. Markdown takes its last lines for a heading. */
export const headMarks: Extension = EditorView.decorations.compute(["doc"], ({ doc }) => {
  const marks = new RangeSetBuilder<Decoration>();
  for (let number = 1; number <= doc.lines; number++) {
    const { from, text } = doc.line(number);
    const isFence = text === "---";
    if (number === 1 && !isFence) break;
    marks.add(from, from, headLine);
    // Only a closing fence makes the marks count. If the loop runs out without one, those
    // collected so far are dropped.
    if (number > 1 && isFence) return marks.finish();
  }
  return Decoration.none;
});

/** Marks that are made anew whenever the text, its syntax or the visible part changes. */
function visibleMarks(mark: (view: EditorView) => DecorationSet): Extension {
  return ViewPlugin.define(
    (view) => ({
      decorations: mark(view),
      update(update) {
        // The parser can get further without any change of the text. Comparing the trees notices
        // this, and blocks read late still get their marks.
        const parsed = syntaxTree(update.startState) !== syntaxTree(update.state);
        if (update.docChanged || update.viewportChanged || parsed) {
          this.decorations = mark(update.view);
        }
      },
    }),
    { decorations: (plugin) => plugin.decorations },
  );
}

/**
 * Yields each line once and whole, even where a visible range begins in the middle of it or
 * several ranges share it.
 */
function* visibleLines(view: EditorView) {
  const { doc } = view.state;
  let done = -1;
  for (const { from, to } of view.visibleRanges) {
    for (let position = from; position <= to; ) {
      const line = doc.lineAt(position);
      if (line.from > done) yield line;
      done = line.from;
      // Steps over the line break to the start of the next line, so that an empty line also moves
      // the loop on.
      position = line.to + 1;
    }
  }
}
