// Opens a text out of sight before the first note does: the engine compiles code when it first runs, and
// the editor brings style sheets and fonts of its own. Without it the first note takes twice as long.
import { afterNextFrame, type Steps, workInTurns } from "../../basics/common/steps";
import { createMarkdownEditor } from "./component/markdown-editor";
import type { GetNoteIndex } from "./component/wikilink-completion";
import { settingsFor } from "./editor-settings";
import { openView } from "./open-view";
import { loadPreviewLibraries } from "./preview/lazy-library";
import { renderInSteps } from "./preview/render-preview";

const TEXT = `# A

*a* **b** \`c\` [[d]] [e](f) $g$

- [ ] h
1. i

> j

| k | l |
| --- | --- |
| m | n |

\`\`\`js
let o = "p";
\`\`\`
`;

/** What notes stand in. Its elements must have no ids. */
interface Stage {
  page: HTMLElement;
  editorPane: HTMLElement;
  previewPane: HTMLElement;
}

/** Whoever searches at once needs the time more. */
const LATER_MS = 1500;

/** So many take one frame. */
const FONTS_AT_ONCE = 4;

/** A real note needs the time. */
let isOver = false;

/** Call it once, when the start page stands. */
export async function rehearseOpening(
  buildStage: () => Stage,
  getNoteIndex: GetNoteIndex,
): Promise<void> {
  try {
    if (!openView) workInTurns(rehearse(buildStage), () => {});
    await loadPreviewLibraries();
    workInTurns(renderInSteps(TEXT), () => {});
    setTimeout(() => {
      workInTurns(rehearseLanguages(getNoteIndex), () => void loadFonts(), 0);
    }, LATER_MS);
  } catch (error) {
    console.error("[Vrelka Wiki] Vorschau:", error);
  }
}

export function endRehearsal(): void {
  isOver = true;
}

/**
 * The engine lays out the whole page anew for a font that arrives: the more categories are open, the
 * longer the first note with a bold word in code or with a formula would stop the window.
 */
async function loadFonts(): Promise<void> {
  const fonts = [...document.fonts].filter(({ status }) => status !== "loaded");
  while (fonts.length > 0) {
    await Promise.allSettled(fonts.splice(0, FONTS_AT_ONCE).map((font) => font.load()));
    await new Promise<void>(afterNextFrame);
  }
}

function* rehearseLanguages(getNoteIndex: GetNoteIndex): Steps<void> {
  if (!isOver) yield* renderInSteps("[[d]]", { noteIndex: getNoteIndex() });
  // The grammar of a language takes up to thirty milliseconds when it is used for the first time.
  for (const language of ["css", "js", "html", "json", "bash", "python", "yaml"]) {
    if (isOver) return;
    yield* renderInSteps(`\`\`\`${language}\na\n\`\`\``);
  }
}

function* rehearse(buildStage: () => Stage): Steps<void> {
  const stage = document.createElement("div");
  stage.className = "rehearsal";
  stage.style.cssText =
    "position: fixed; width: 1000px; height: 600px; visibility: hidden; contain: strict";
  stage.inert = true;
  for (const _ of fillStage(stage, buildStage)) {
    if (isOver) break;
    yield;
  }
  stage.remove();
}

function* fillStage(stage: HTMLElement, buildStage: () => Stage): Steps<void> {
  const { page, editorPane, previewPane } = buildStage();
  stage.append(page);
  yield;
  document.body.append(stage);
  // Lays it out within this step.
  void stage.scrollHeight;
  yield;
  const view = createMarkdownEditor({ parent: editorPane, doc: TEXT, settings: settingsFor({}) });
  try {
    view.dispatch({ selection: { anchor: 4 }, scrollIntoView: true });
    yield;
    // As the first key does.
    view.dispatch({ ...view.state.replaceSelection("x"), userEvent: "input.type" });
    yield;
    previewPane.append(yield* renderInSteps(TEXT));
    void stage.scrollHeight;
    yield;
  } finally {
    view.destroy();
  }
}
