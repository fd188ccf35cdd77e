// Tells assistive technology how many wiki-link suggestions there are.
import { completionStatus, currentCompletions, startCompletion } from "@codemirror/autocomplete";
import type { Extension } from "@codemirror/state";
import { EditorView } from "@codemirror/view";
import { wikiLinkQuery } from "./wikilink-completion";

declare global {
  interface DocumentEventMap {
    "vrelka-wiki:announce": CustomEvent<{ type: "completions"; count: number }>;
  }
}

/** A count is told once, and again after the list was closed. */
export function completionCountAnnouncer(): Extension {
  let announced: number | undefined;
  const announce = (count: number) => {
    if (count === announced) return;
    announced = count;
    document.dispatchEvent(
      new CustomEvent("vrelka-wiki:announce", { detail: { type: "completions", count } }),
    );
  };
  return EditorView.updateListener.of(({ view, state, startState, docChanged, transactions }) => {
    const status = completionStatus(state);
    if (status === "active") announce(currentCompletions(state).length);
    if (status !== null) return;

    const before = completionStatus(startState);
    const deleted = transactions.some((transaction) => transaction.isUserEvent("delete"));
    const searched = before === "pending" || (before === "active" && docChanged);
    if (!deleted && !searched) {
      if (before === "active") announced = undefined;
      return;
    }
    if (wikiLinkQuery(state, state.selection.main.head) === undefined) announced = undefined;
    // Fewer letters may find notes again; by itself the component asks only while typing.
    else if (deleted) queueMicrotask(() => startCompletion(view));
    else announce(0);
  });
}
