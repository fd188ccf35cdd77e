// The open note, as plugins may read it: what the user sees, saved or not.
import { getEditorContent } from "../../editor/page/open-text";
import { findNode } from "../../frame/page/filesystem";
import { state } from "../../frame/page/state";
import { openNoteOnScreen } from "../../frame/page/view-mode";
import { parseTags } from "../../note/common/tags";

/** The back end refuses longer requests, and one without a text as a note that is too large. */
const LONGEST_BODY = 1_048_576;

/** Empty without an open note. */
export function openNoteTitle(): string {
  return openNoteOnScreen() === null ? "" : (fieldValue("noteTitleInput") ?? "").trim();
}

export function currentNoteSnapshot() {
  const path = openNoteOnScreen();
  if (path === null) return { note: null };
  const node = findNode(state.tree, path);
  const { title, category, tags } = node?.type === "note" ? node.frontmatter : {};
  const typedTags = fieldValue("noteTagsInput");
  const storedTags = Array.isArray(tags) ? tags.filter((tag) => typeof tag === "string") : [];
  const badge = document.getElementById("noteCategoryBadge")?.textContent?.trim();
  const body = getEditorContent();
  return {
    note: {
      path,
      title: openNoteTitle() || String(title || node?.name || "").trim(),
      category: badge || String(category || "").trim(),
      tags: typedTags === undefined ? storedTags : parseTags(typedTags),
      body: body.length > LONGEST_BODY ? null : body,
    },
  };
}

function fieldValue(id: string): string | undefined {
  const field = document.getElementById(id);
  return field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.value
    : undefined;
}
