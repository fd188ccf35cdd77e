// The foot of the note page: how long the text is, and where the cursor stands.
import { type Work, workInTurns } from "../../editor/common/steps";
import type { EditorCursorPosition } from "../../editor/page/editor";
import { element } from "../../frame/page/element";
import { countTextInSteps, type TextCounts } from "../../frame/page/markdown-text";
import { setGlobalEditorCounts, setGlobalEditorCursor } from "../../frame/page/status-bar";
import { countLabel, t } from "../../i18n/page/i18n";

export interface TextFigures {
  elements: HTMLElement[];
  count(text: string): void;
  placeCursor(position: Pick<EditorCursorPosition, "line" | "column">): void;
  /** Says the same figures again, after a change of language. */
  show(): void;
}

export function createTextFigures(): TextFigures {
  const lines = element("span", { id: "statLines" });
  const words = element("span", { id: "statWords" });
  const cursor = element("span", { id: "statCursor" });
  let counts: Required<TextCounts> = { lines: 0, words: 0, readMinutes: 0 };
  let position = { line: 1, column: 1 };
  // The count under way, kept so that a newer text can stop it.
  let counting: Work | null = null;

  const show = () => {
    lines.textContent = countLabel(
      counts.lines,
      t("editor.countLineSingular"),
      t("editor.countLinePlural"),
    );
    const wordCount = countLabel(
      counts.words,
      t("editor.countWordSingular"),
      t("editor.countWordPlural"),
    );
    const readTime = t("editor.readTimeMinutes", { minutes: counts.readMinutes });
    // A text without words gets no reading time.
    words.textContent = counts.words > 0 ? `${wordCount} · ${readTime}` : wordCount;
    setGlobalEditorCounts(counts);
    // The cursor's label is translated too, so showing everything again has to include it.
    showCursor();
  };
  const showCursor = () => {
    const { line, column } = position;
    cursor.textContent = t("editor.cursorPos", { line, column });
    setGlobalEditorCursor(position);
  };
  return {
    elements: [lines, words, element("span", { class: "spacer" }), cursor],
    count(text) {
      // Without this, the count of an older text could finish after that of a newer one and
      // overwrite its figures.
      counting?.stop();
      // The text is counted in steps, and the former figures stand until the callback brings the
      // complete new ones.
      counting = workInTurns(countTextInSteps(text), (counted) => {
        counts = counted;
        show();
      });
    },
    placeCursor({ line, column }) {
      // Takes just the two fields, and redraws the cursor without touching the counts, which a
      // mere move doesn't change.
      position = { line, column };
      showCursor();
    },
    show,
  };
}
