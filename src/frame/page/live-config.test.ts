/*
 * Checks that followers hear of changes to their own settings only, and that stored values without
 * sense are replaced when read. Configurations enter through `adoptConfig`, which puts them into
 * the shared state and runs the followers; `wikiSetting` reads them back. That state outlasts a
 * test, so the second one relies on the wiki opened in the first.
 */
import { expect, test, vi } from "vitest";
import { adoptConfig, followSettings, onSettingsChange, wikiSetting } from "./live-config";
import { setProject, state } from "./state";

vi.hoisted(() => vi.stubGlobal("window", { vrelkaAPI: {} }));

test("followers hear of the settings they show, whoever saved them, and of nothing else", () => {
  adoptConfig({ wikiName: "without a wiki" });
  expect(state.project.config).toBeNull();

  setProject({ path: "/wiki", config: { sidebarWidth: 300 } });
  const width = vi.fn();
  const editor = vi.fn();
  followSettings(["sidebarWidth"], ({ sidebarWidth }) => width(sidebarWidth));
  onSettingsChange(["editor", "viewMode"], editor);
  adoptConfig({ sidebarWidth: 300, wikiName: "Mira" });
  adoptConfig({ sidebarWidth: 310 });
  adoptConfig({ sidebarWidth: 1000 });
  // 300 is shown on following; saving 300 again with a new name is silent; 310 is a change; 1000
  // reads as null.
  expect(width.mock.calls).toEqual([[300], [310], [null]]);
  expect(editor).not.toHaveBeenCalled();
  adoptConfig({ editor: { tabSize: 4, lineNumbers: "no" } });
  expect(editor).toHaveBeenCalledTimes(1);
  expect(wikiSetting("editor")).toMatchObject({ tabSize: 4, lineNumbers: true, autoSave: 30 });
});

test.each([
  ["tabSize", [0, -1, 2.5, 9, 1_000_000_000, "4", null], 2, [1, 8]],
  ["autoSave", [-1, 301, 1e12], 30, [0, 300]],
  ["defaultViewMode", ["both"], "", ["", "editor"]],
])("a value of the editor that makes no sense counts as absent: %s", (key, wrong, usual, right) => {
  const stored = (value: unknown) => {
    adoptConfig({ editor: { [key]: value, lineNumbers: false } });
    const editor = wikiSetting("editor");
    // One senseless value must not discard its valid neighbour.
    expect(editor.lineNumbers).toBe(false);
    return editor[key as keyof typeof editor];
  };
  expect(wrong.map(stored)).toEqual(wrong.map(() => usual));
  expect(right.map(stored)).toEqual(right);
});
