// The editor and the preview as two pictures of one text: where in each of them a line of it stands.
import type { EditorView } from "@codemirror/view";
import { previewBlocks, whenPreviewIsDrawn } from "./live-preview";

const FOLDED = "details:not([open]) > :not(summary)";

/** Lines count from 0, with what lies above the place as a share of the line. */
export interface TextPane {
  scroller: HTMLElement;
  /** What stands at this height of the whole pane, also of what is out of sight. */
  lineAt(height: number): number;
  heightOf(line: number): number;
}

export interface PreviewPane extends TextPane {
  /** Calls back once the whole text stands there. */
  whenDrawn(callback: () => void): void;
}

interface Place {
  line: number;
  height: number;
}

export function editorPane(view: EditorView): TextPane {
  const { scrollDOM: scroller } = view;
  /** Above it lies the pane's own space. */
  const textTop = () =>
    view.documentTop - scroller.getBoundingClientRect().top + scroller.scrollTop;
  return {
    scroller,
    lineAt(height) {
      const block = view.lineBlockAtHeight(height - textTop());
      const line = view.state.doc.lineAt(block.from).number - 1;
      return line + share(height - textTop() - block.top, block.height);
    },
    heightOf(line) {
      const { doc } = view.state;
      const whole = Math.min(Math.floor(line), doc.lines - 1);
      const block = view.lineBlockAt(doc.line(whole + 1).from);
      return textTop() + block.top + Math.min(1, line - whole) * block.height;
    },
  };
}

/** Between the beginnings of two blocks their lines count as equally high. */
export function previewPane(scroller: HTMLElement): PreviewPane {
  /** The last block that begins before, and the one after it. */
  const around = (isBefore: (place: Place) => boolean) => {
    const { blocks, end } = previewBlocks();
    const paneTop = scroller.getBoundingClientRect().top - scroller.scrollTop;
    const place = (index: number): Place => {
      const block = blocks[index];
      if (index < 0) return { line: 0, height: 0 };
      if (!block) return { line: end, height: scroller.scrollHeight };
      return { line: block.line, height: topOf(block.element) - paneTop };
    };
    let [before, after] = [-1, blocks.length];
    while (after - before > 1) {
      const middle = (before + after) >> 1;
      if (isBefore(place(middle))) before = middle;
      else after = middle;
    }
    return [place(before), place(after)] as const;
  };
  return {
    scroller,
    whenDrawn: whenPreviewIsDrawn,
    lineAt(height) {
      const [from, to] = around((place) => place.height <= height);
      const part = share(height - from.height, to.height - from.height);
      return from.line + part * (to.line - from.line);
    },
    heightOf(line) {
      const [from, to] = around((place) => place.line <= line);
      const part = share(line - from.line, to.line - from.line);
      return from.height + part * (to.height - from.height);
    },
  };
}

/** What is folded would lie beside what follows it. For the reader it stands at the end of its section. */
function topOf(block: Element): number {
  let section: Element | null = null;
  for (let part = block.closest(FOLDED); part; part = section?.closest(FOLDED) ?? null) {
    section = part.parentElement;
  }
  const { top, bottom } = (section ?? block).getBoundingClientRect();
  return section || block.localName === "br" ? bottom : top;
}

const share = (part: number, whole: number): number =>
  whole > 0 ? Math.min(1, Math.max(0, part / whole)) : 0;
