// Typing "/table" as a word of its own calls a command in place of the text.
import type { Extension } from "@codemirror/state";
import { EditorView } from "@codemirror/view";

export type SlashCommandHandler = (
  command: "table",
  position: { left: number; top: number },
) => void;

const TYPED = "/table";
const GAP_BELOW_TEXT = 6;

/** On a page that offers no command the text stays. */
export function slashCommands(getCommand: () => SlashCommandHandler | undefined): Extension {
  return EditorView.updateListener.of(({ view, state, docChanged, transactions }) => {
    const run = getCommand();
    if (!run || !docChanged || !transactions.some((change) => change.isUserEvent("input.type")))
      return;
    const { head } = state.selection.main;
    const from = head - TYPED.length;
    if (from < 0 || state.sliceDoc(from, head) !== TYPED) return;
    if (from > 0 && !/\s/.test(state.sliceDoc(from - 1, from))) return;

    view.dispatch({ changes: { from, to: head } });
    const place = view.coordsAtPos(from) ?? { left: 20, bottom: 20 };
    run("table", { left: place.left, top: place.bottom + GAP_BELOW_TEXT });
  });
}
