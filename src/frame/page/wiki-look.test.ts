// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { adoptConfig } from "./live-config";
import { navigateTo } from "./routes/router";
import { setProject } from "./state";
import { connectFeatures } from "./test-features";
import { loadMainWindowPage } from "./test-page";
import { activeAccentDesign, followDesign, followSizes } from "./wiki-look";

vi.mock("../../editor/page/open-text", () => ({
  getOpenRelPath: () => null,
  getOpenNoteIdentity: () => null,
  isDirty: () => false,
}));

/**
 * One shared log for all effects, so that the assertions compare their order and not only that
 * they happened.
 */
const applied = vi.fn();

loadMainWindowPage();
connectFeatures({
  navigation: {
    applySidebarWidth(px) {
      applied("width", px);
      return px;
    },
  },
  views: {
    home: { classic: async () => applied("home"), design2: async () => applied("home 2") },
    "note/": { classic: async () => applied("note") },
  },
});
document.addEventListener("vrelka-wiki:design-changed", () =>
  applied("design", document.body.dataset.uiDesign),
);
document.addEventListener("vrelka-wiki:accent-changed", (event) =>
  applied("accent", (event as CustomEvent<{ key: string }>).detail.key),
);

test("another design draws the page again, except where text is edited", async () => {
  // Both later configs spread this one, so uiDesign is the only setting that changes between them.
  const config = { accentKey: "ocean", sidebarWidth: 300 };
  setProject({ path: "/wiki", config });
  await navigateTo("#home");
  await followDesign();
  followSizes();
  applied.mockClear();
  adoptConfig({ ...config, uiDesign: "design2" });
  // Accent and width come again although their values stay the same, because their followers in
  // wiki-look also list uiDesign among their keys.
  const worn = (design: string) => [
    ["design", design],
    ["accent", "ocean"],
    ["width", 300],
  ];
  // On the home page the redraw comes last, after the followers. On "note/a.md" the same change
  // must log nothing further, since rearrange doesn't render pages with an editor.
  expect(applied.mock.calls).toEqual([...worn("design2"), ["home 2"]]);
  await navigateTo("#note/a.md");
  applied.mockClear();
  adoptConfig({ ...config, uiDesign: "design3" });
  expect(applied.mock.calls).toEqual(worn("design3"));
});

test("the accent belongs to the design that is seen", () => {
  expect(activeAccentDesign({ uiDesign: "design2" })).toBe("design2");
  // Its sheet could not be read.
  expect(activeAccentDesign({ packDesign: { key: "pack:one" } })).toBe("classic");
  // The key of an active pack is read from the page, so it wins even with an empty config, which
  // alone would give "classic".
  document.body.dataset.packDesign = "pack:one";
  expect(activeAccentDesign({})).toBe("pack:one");
});
