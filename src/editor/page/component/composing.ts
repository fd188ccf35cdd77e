import type { EditorView } from "@codemirror/view";

/** Whoever stops in the middle of a letter must not hold up others for ever. */
const LONGEST_MS = 5000;

/** Resolves once no letter is half composed: a change would break it off and leave its accent behind. */
export async function whenComposed({ compositionStarted, contentDOM }: EditorView): Promise<void> {
  if (!compositionStarted) return;
  await new Promise((resolve) => {
    // What ends it may still change the text: "´" becomes "é".
    contentDOM.addEventListener("compositionend", () => setTimeout(resolve), { once: true });
    setTimeout(resolve, LONGEST_MS);
  });
}
