// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from "vitest";
import packageFile from "../../../package.json";
import { RELEASED_VERSIONS } from "../../system/common/release-notes";
import type { LiveReleaseNotes, UpdateStatus } from "../../system/common/update-status";
import type { SectionContext } from "./settings-section";

/**
 * Answers null unless a test gives it notes, so the section keeps what it drew at first.
 */
const getReleaseNotes = vi.fn<() => Promise<LiveReleaseNotes | null>>(async () => null);
const installUpdateAndRestart = vi.fn(async () => ({ started: false, error: "Noch nicht." }));
// Has to stand before the dynamic imports below. Static imports would be hoisted above it, and
// modules that read the global while loading would miss it.
vi.stubGlobal("vrelkaAPI", {
  getUpdateSettings: async () => ({ checkOnStart: true, autoDownload: true }),
  getReleaseNotes,
  installUpdateAndRestart,
});
const { setLanguage } = await import("../../i18n/page/i18n");
const { renderUpdatesSection } = await import("./updates-section");

const el = document.createElement("div");
const text = (selector: string) => el.querySelector(selector)?.textContent;

/**
 * `status` overrides the defaults. As it is handed over in the context, getUpdateStatus is not
 * asked, and the stub has none. The context has no `redraw` either, so a path that needs it fails
 * here.
 */
async function draw(status: Partial<UpdateStatus>): Promise<void> {
  const updateStatus = {
    currentVersion: "2.9.3",
    updaterAvailable: true,
    releaseUrl: null,
    ...status,
  } as UpdateStatus;
  const context = { updateStatus, refreshSearchFilter() {} } as unknown as SectionContext;
  const updateSetting = async () => ({});
  await renderUpdatesSection(el, {}, updateSetting, context, {
    isCurrent: () => true,
    whenOver() {},
  });
}

// Forgets the recorded calls but not the answers, so each test counts from zero.
beforeEach(() => vi.clearAllMocks());

test("an installation without updater says so, offers nothing that can't succeed and asks nobody", async () => {
  await draw({ phase: "unavailable", updaterAvailable: false, errorDetails: "Nur die Datei." });
  expect(text(".vks-row")).toMatch(/aktualisiert sich nicht selbst\s*v2.9.3 · Nur die Datei\./);
  expect(el.querySelectorAll("button")).toHaveLength(0);
  // checkOnStart is true in the stub, so it is the missing updater alone that prevents the
  // request.
  expect(getReleaseNotes).not.toHaveBeenCalled();
  expect(text("#stReleaseNotes")).toContain("Notizen:");
});

test("the published notes take the place of the application's own, in the reader's language", async () => {
  const notes = (item: string) => ({ intro: "", sections: [{ title: "NEU", items: [item] }] });
  getReleaseNotes.mockResolvedValue({
    version: "2.9.3",
    url: "",
    de: notes("<b>Deutsch</b>"),
    en: notes("English"),
  });
  await draw({ phase: "upToDate" });
  // The section does not wait for the notes, so they arrive after `draw`. Reading the tags back as
  // text proves that they were escaped.
  await vi.waitFor(() => expect(text("#stReleaseNotes li")).toBe("<b>Deutsch</b>"));
  setLanguage("en");
  await draw({ phase: "upToDate" });
  // Set back before the expectations, so that a failure does not leave English to the next test.
  setLanguage("de");
  expect(text("#stReleaseNotes li")).toBe("English");
  expect(getReleaseNotes).toHaveBeenCalledOnce();
});

test("a refused installation says why, and can be tried again", async () => {
  await draw({ phase: "downloaded", installReady: true });
  const button = el.querySelector<HTMLButtonElement>("#stInstallUpdate");
  button?.click();
  // The click runs as far as the first wait at once, so the button is already disabled here.
  expect(button?.disabled).toBe(true);
  await vi.waitFor(() => expect(text("#stUpdateFeedback")).toBe("Noch nicht."));
  expect(button?.disabled).toBe(false);
});

test("the newest notes are those of this version", () => {
  // Raising the package version without adding its notes at the top of the list fails here.
  expect(RELEASED_VERSIONS[0]).toBe(packageFile.version);
});
