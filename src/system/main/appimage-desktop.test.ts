/*
 * Checks how launchers and links follow an AppImage to its new name, and what must stay untouched.
 * The file tests work with real files and symbolic links in a temporary folder, made before each
 * test and removed after it. The launcher test passes that folder and a mock in place of the
 * user's applications folder and the desktop's tool. Repeated calls within a test show that
 * finished work is not done again.
 */
import {
  mkdtempSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  ensureAppImageCompatibilitySymlink,
  isVrelkaWikiDesktopEntry,
  syncAppImageDesktopIntegration,
  updateDesktopExecLine,
} from "./appimage-desktop";
import { forgetForeignAppImage } from "./foreign-appimage";

let folder: string;
/**
 * Reads the folder when called, so it works only inside a test; the table of cases below is built
 * before any folder exists.
 */
const inFolder = (name: string) => join(folder, name);
const read = (name: string) => readFileSync(inFolder(name), "utf8");

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "appimage-"));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

// In order: arguments stay, existing quotes stay, a path with special characters gains quotes and
// escapes, with "%" doubled. A space after "=" or a control character in the new path leaves the
// line as it was.
it.each([
  ["Exec=/a/old.AppImage --x %U", "/a/new.AppImage", "Exec=/a/new.AppImage --x %U"],
  ['TryExec="/a b/old.AppImage"', "/a/new.AppImage", 'TryExec="/a/new.AppImage"'],
  ["Exec=/a/old.AppImage %U", '/50 %/"$x', 'Exec="/50 %%/\\"\\$x" %U'],
  ["Exec= /a/old.AppImage", "/a/new.AppImage", "Exec= /a/old.AppImage"],
  ["Exec=/a/old.AppImage", "/a/new\n", "Exec=/a/old.AppImage"],
])("%s starts %s afterwards", (line, path, expected) => {
  expect(updateDesktopExecLine(line, path)).toBe(expected);
});

it("points the application's launchers at the current file, and no others", () => {
  const launcher =
    "[Desktop Entry]\r\nName=Vrelka-Wiki\r\nExec=/a/Vrelka-Wiki-2.9.2.AppImage %U\r\n";
  // Each is passed over for another reason: the first starts no AppImage, the second names the
  // application only in a comment, and the third starts `env`, with the AppImage behind it.
  const others = {
    "installed.desktop": "[Desktop Entry]\nName=Vrelka-Wiki\nExec=/usr/bin/vrelka-wiki\n",
    "clipper.desktop": "Name=Clipper\nComment=Für Vrelka-Wiki\nExec=/a/Clipper.AppImage\n",
    "Vrelka-Wiki-env.desktop": "Name=Wiki\nExec=env A=1 /a/Vrelka-Wiki.AppImage\n",
  };
  writeFileSync(inFolder("wiki.desktop"), `${launcher}X-AppImage-Version=2.9.2\n`);
  for (const [name, content] of Object.entries(others)) writeFileSync(inFolder(name), content);
  const outside = mkdtempSync(join(tmpdir(), "outside-"));
  writeFileSync(join(outside, "x"), launcher);
  // The content behind this link would qualify for a repair, so only the check for a regular file
  // keeps it from being written.
  symlinkSync(join(outside, "x"), inFolder("link.desktop"));

  const currentAppImagePath = inFolder("Vrelka-Wiki-2.9.3-x86_64.AppImage");
  const updateDatabaseFn = vi.fn();
  const sync = () =>
    syncAppImageDesktopIntegration({ currentAppImagePath, appsDir: folder, updateDatabaseFn });
  expect(sync()).toEqual({
    symlinksCreated: [inFolder("Vrelka-Wiki.AppImage")],
    updatedDesktopFiles: [inFolder("wiki.desktop")],
  });
  // The Windows line ends are gone, since the lines are joined with a plain line feed. The version
  // comes from the file name.
  expect(read("wiki.desktop")).toBe(
    `[Desktop Entry]\nName=Vrelka-Wiki\nExec=${currentAppImagePath} %U\nX-AppImage-Version=2.9.3\n`,
  );
  for (const [name, content] of Object.entries(others)) expect(read(name)).toBe(content);
  expect(readFileSync(join(outside, "x"), "utf8")).toBe(launcher);
  rmSync(outside, { recursive: true });
  // The link and the lines are already right, so nothing is written and the mock keeps its single
  // call. The link to the removed folder now leads nowhere and is skipped as unreadable.
  expect(sync()).toEqual({ symlinksCreated: [], updatedDesktopFiles: [] });
  expect(updateDatabaseFn).toHaveBeenCalledExactlyOnceWith(folder);
  expect(isVrelkaWikiDesktopEntry('Name=Wiki\nExec="/a b/Vrelka-Wiki.AppImage" %U')).toBe(true);
});

it("leads the old name and the lasting one to the new file, and replaces no file", () => {
  const oldAppImagePath = inFolder("Vrelka-Wiki-2.9.2.AppImage");
  const newAppImagePath = inFolder("Vrelka-Wiki-2.9.3.AppImage");
  const stable = inFolder("Vrelka-Wiki.AppImage");
  const ensure = () =>
    ensureAppImageCompatibilitySymlink({ oldAppImagePath, newAppImagePath }).symlinksCreated;
  writeFileSync(oldAppImagePath, "old");
  symlinkSync("gone.AppImage", stable);
  // The old path still holds a real file and is kept; only the dangling link is replaced.
  expect(ensure()).toEqual([stable]);
  unlinkSync(oldAppImagePath);
  expect(ensure()).toEqual([oldAppImagePath]);
  expect([readlinkSync(oldAppImagePath), readlinkSync(stable)]).toEqual([
    newAppImagePath,
    newAppImagePath,
  ]);
  // Without this, the write would follow the link and create the new AppImage instead of a file
  // under the lasting name.
  unlinkSync(stable);
  writeFileSync(stable, "file");
  ensure();
  expect(read("Vrelka-Wiki.AppImage")).toBe("file");
  expect(ensureAppImageCompatibilitySymlink({ newAppImagePath: "x" }).symlinksCreated).toEqual([]);
});

it("takes no other program's AppImage for its own", () => {
  // Lies beside the temporary folder, where the clean-up does not reach, so the test removes it
  // itself before it compares.
  symlinkSync(folder, `${folder}-link`);
  const env = (APPDIR: string) => ({ APPIMAGE: "/a/x.AppImage", APPDIR });
  const [own, foreign] = [env(`${folder}-link`), env("/usr")];
  for (const one of [own, foreign]) forgetForeignAppImage(folder, one);
  unlinkSync(`${folder}-link`);
  // An APPDIR that leads to the folder through a link counts as the application's own, and
  // APPIMAGE stays. With "/usr" it is removed from the object passed in.
  expect([own.APPIMAGE, foreign.APPIMAGE]).toEqual(["/a/x.AppImage", undefined]);
});
