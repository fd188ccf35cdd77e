import type { EditorView } from "@codemirror/view";

/** Whoever stops in the middle of a letter must not hold up others for ever. */
const LONGEST_REST_MS = 5000;

/** Resolves once no letter is half composed: a change would break it off and leave its accent behind. */
export async function whenComposed(view: EditorView): Promise<void> {
  while (view.compositionStarted && (await goesOn(view.contentDOM)));
}

function goesOn(text: HTMLElement): Promise<boolean> {
  return new Promise((resolve) => {
    const ended = new AbortController();
    const end = (isGoingOn: boolean) => {
      ended.abort();
      clearTimeout(timer);
      resolve(isGoingOn);
    };
    const timer = setTimeout(end, LONGEST_REST_MS, false);
    for (const type of ["compositionupdate", "compositionend"]) {
      // What ends it may still change the text: "´" becomes "é".
      const step = () => setTimeout(end, 0, true);
      text.addEventListener(type, step, { signal: ended.signal });
    }
  });
}
