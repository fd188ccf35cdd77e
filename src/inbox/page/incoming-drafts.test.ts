// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { setTree } from "../../frame/page/state";
import type { TreeNode } from "../../wiki/common/records";
import { incomingListIconSrc } from "./incoming-data";
import {
  incomingAppendNoteOptions,
  incomingDraftSourceLabel,
  incomingImageDraftMarker,
  mergeTemplateWithIncomingContent,
  saveDraftOnce,
} from "./incoming-drafts";

// The type is matched in spite of its capital and the spaces around it, and an entry without a
// type falls back to the inbox icon.
test.each([
  [" Image ", "hardware/camera"],
  ["url", "network/globe"],
  ["text", "actions/pencil"],
  [undefined, "navigation/inbox"],
])("an entry of the type %j has its icon", (type, icon) => {
  expect(incomingListIconSrc({ type })).toBe(`assets/icon-library/${icon}.svg`);
});

// A template of nothing but whitespace counts as none, so the content comes back untouched, its
// spaces and {title} included. With a real template the heading stays even when the content is
// null.
test.each([
  ["# Titel\n\n", "Wort", "# Titel\n\n## Erfasster Inhalt\n\nWort"],
  [" \n\n", " {title}\n", " {title}\n"],
  ["# Titel", null, "# Titel\n\n## Erfasster Inhalt\n\n"],
])("the template %j takes the content %j", (template, content, merged) => {
  expect(mergeTemplateWithIncomingContent(template, content)).toBe(merged);
});

test("a draft names its image and its source, and the notes that it can extend", () => {
  expect([incomingImageDraftMarker(" a1 "), incomingImageDraftMarker(null)]).toEqual([
    "incoming-image:a1",
    "incoming-image:",
  ]);
  const source = { sourceLabel: " ", fileName: "Rose.png", sourceUrl: "https://a.example" };
  expect([incomingDraftSourceLabel({ source }), incomingDraftSourceLabel({})]).toEqual([
    "Rose.png",
    "Eingang",
  ]);
  const note = (name: string, frontmatter = {}) =>
    ({ type: "note", name, relPath: `A/B/${name}`, frontmatter }) as TreeNode;
  // The first note has no title in its frontmatter, so its label is the file name without the
  // extension, whatever its case. Being archived doesn't take it off the list.
  setTree([note("ROSEN.MD", { archived: true }), note("b.md", { title: "Beet" })]);
  expect(incomingAppendNoteOptions().map(({ label }) => label)).toEqual(["ROSEN", "Beet"]);
});

test("one draft is saved at a time, and the next one after a failure too", async () => {
  const second = vi.fn();
  // The flag is set before the callback runs, so the inner call answers null without touching its
  // own callback. The error then passes through finally, which clears the flag; otherwise the last
  // call here would get null instead of 1.
  const first = saveDraftOnce(async () => {
    expect(await saveDraftOnce(second)).toBeNull();
    throw new Error("full");
  });
  await expect(first).rejects.toThrow("full");
  expect(second).not.toHaveBeenCalled();
  expect(await saveDraftOnce(async () => 1)).toBe(1);
});
