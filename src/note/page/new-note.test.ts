// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { setTree } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import type { TreeNode } from "../../wiki/common/records";
import { createNoteInSubCategory, wireNewNoteButtons } from "./new-note";
import { showTemplatePickerModal } from "./template-picker";

/**
 * Hoisted code runs before the imports, so `window.vrelkaAPI` is already there when the imported
 * modules are evaluated.
 */
const { createNote, listTree } = vi.hoisted(() => {
  const createNote = vi.fn(async () => ({ relPath: "A/B/n.md", frontmatter: {} }));
  const listTree = vi.fn(async (): Promise<TreeNode[]> => []);
  const fs = { listTree, listTrash: async () => [], createNote };
  Object.assign(window, { vrelkaAPI: { fs } });
  return { createNote, listTree };
});

loadMainWindowPage();
connectFeatures({ note: { showTemplatePickerModal } });

/**
 * `expect.fail` throws while the element is missing, and `waitFor` tries again after each throw,
 * so a dialog may open late.
 */
const find = <Found extends HTMLElement>(selector: string): Promise<Found> =>
  vi.waitFor(() => document.querySelector<Found>(selector) ?? expect.fail(`no ${selector}`));
const press = async (selector: string) => (await find(selector)).click();

/** Answers the question for the title, and tells what it proposed. */
async function enterTitle(title?: string): Promise<string> {
  // The proposal is read before it is overwritten. Without a title the field keeps what was
  // proposed.
  const field = await find<HTMLInputElement>(".prompt-input");
  const proposal = field.value;
  field.value = title ?? proposal;
  await press('[data-action="ok"]');
  return proposal;
}

test("no answer is lost on the way to a new note", async () => {
  const existing = { relPath: "A/B/Suppe.md", frontmatter: { title: "Suppe" } };
  setTree([{ type: "note", name: "Suppe.md", ...existing } satisfies TreeNode]);
  const done = createNoteInSubCategory("A/B");
  // Without its spaces and in lower case this is the title of the existing note, so the question
  // about a second note comes next.
  expect(await enterTitle(" SUPPE ")).toBe("Neue Notiz");
  // Another title, then another template.
  await press('[data-action="cancel"]');
  // The rejected title is proposed again, already without its spaces. The template dialog is then
  // cancelled, which must bring back "Eintopf" in the same way.
  expect(await enterTitle("Eintopf")).toBe("SUPPE");
  await press('.template-modal [data-action="cancel"]');
  expect(await enterTitle()).toBe("Eintopf");
  await press('[data-key="checkliste"]');
  await press('[data-action="apply"]');
  await done;
  const checklist = "# {title}\n\n- [ ] \n- [ ] \n- [ ] \n";
  // The template's body is passed on with its placeholder for the title still unfilled.
  expect(createNote).toHaveBeenCalledWith("A/B", "Eintopf", checklist);
});

test("nobody is asked for a first category while the tree is still to come", async () => {
  setTree([]);
  const folder = { type: "folder" as const, children: [] };
  const category = { ...folder, name: "B", relPath: "A/B" };
  // The state starts empty and only the loaded tree holds A/B. One subcategory needs no choice, so
  // the first dialog has to be the one for the title.
  listTree.mockResolvedValue([{ ...folder, name: "A", relPath: "A", children: [category] }]);
  wireNewNoteButtons();
  document.getElementById("btnAddNote")?.click();
  expect(await enterTitle()).toBe("Neue Notiz");
  // This leads back to the title; the second cancel ends the flow, so that no dialog stays open.
  await press('.template-modal [data-action="cancel"]');
  await press('[data-action="cancel"]');
});
