/*
 * Checks which titles are offered for a half-typed wiki link, and what the line looks like once
 * one is accepted. Both parts need only an editor state and no view: one asks the completion
 * source at a cursor, the other applies the finished change.
 */
import { CompletionContext } from "@codemirror/autocomplete";
import { EditorState } from "@codemirror/state";
import { expect, it } from "vitest";
import { wikiLinkCompletionChange, wikiLinkCompletionSource } from "./wikilink-completion";

const notes = Array.from({ length: 60 }, (_, number) => ({
  title: `Plan ${number}`,
  relPath: `${number}.md`,
}));

/**
 * They stand behind the sixty numbered notes, so "Plan" comes first only by its rank as the exact
 * title.
 */
const others = ["Plan", "Ein|Aus", "[Ein] Plan"].map((title) => ({ title, relPath: "p.md" }));

function suggestions(before: string, after = ""): string[] | null {
  const state = EditorState.create({ doc: before + after });
  const ask = wikiLinkCompletionSource(() => [...notes, ...others]);
  const result = ask(new CompletionContext(state, before.length, false));
  return result?.options.map(({ label }) => label) ?? null;
}

it("suggests the first notes, and by typing on every note", () => {
  expect(suggestions("Text [[")).toHaveLength(40);
  expect(suggestions("[[")?.[0]).toBe("Plan 0");
  // The 56th note lies beyond the limit of 40, which therefore has to be applied after the search.
  expect(suggestions("[[pLAN 55")).toEqual(["Plan 55"]);
  expect(suggestions("[[offen und [[55", "]]")).toEqual(["Plan 55"]);
  // No link can lead to the others.
  expect(suggestions("[[ein")).toEqual([]);
  // Forty other titles hold the same letters.
  expect(suggestions("[[plan")?.[0]).toBe("Plan");
  for (const text of ["[Plan", "[[Plan|", "[[Plan]"]) expect(suggestions(text)).toBeNull();
});

it.each([
  ["[[Pl", "]] Ende", "[[Plan]]| Ende"],
  ["[[Pl", "] Ende", "[[Plan]]| Ende"],
  ["[[Pl", " Ende", "[[Plan]]| Ende"],
])("closes the link once in %j before %j", (before, after, expected) => {
  const state = EditorState.create({ doc: before + after });
  // The title starts at 2, behind "[[". Before "]]" the change replaces 2 to 6 with "Plan]]" and
  // puts the cursor at 8.
  const change = wikiLinkCompletionChange(after.slice(0, 2), "Plan", 2, before.length);
  const next = state.update(change).state;
  const { head } = next.selection.main;
  expect(`${next.sliceDoc(0, head)}|${next.sliceDoc(head)}`).toBe(expected);
});
