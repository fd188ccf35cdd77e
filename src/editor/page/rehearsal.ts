// Opens a text out of sight before the first note does: the engine compiles code when it first runs, and
// the editor brings style sheets and fonts of its own. Without it the first note takes twice as long.
import { type Steps, workInTurns } from "../../basics/common/steps";
import { createMarkdownEditor } from "./component/markdown-editor";
import { openView } from "./current-editor";
import { settingsFor } from "./editor-settings";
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

/** Call it once, when the start page stands. */
export async function rehearseOpening(): Promise<void> {
  try {
    if (!openView()) workInTurns(rehearse(), () => {});
    await loadPreviewLibraries();
    workInTurns(renderInSteps(TEXT), () => {});
  } catch (error) {
    console.error("[Vrelka Wiki] Vorschau:", error);
  }
}

function* rehearse(): Steps<void> {
  const stage = document.createElement("div");
  stage.className = "rehearsal";
  stage.style.cssText =
    "position: fixed; width: 400px; height: 300px; visibility: hidden; contain: strict";
  stage.inert = true;
  const view = createMarkdownEditor({ parent: stage, doc: TEXT, settings: settingsFor({}) });
  yield;
  document.body.append(stage);
  view.dispatch({ selection: { anchor: 4 }, scrollIntoView: true });
  yield;
  stage.append(yield* renderInSteps(TEXT));
  yield;
  view.destroy();
  stage.remove();
}
