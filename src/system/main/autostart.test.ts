import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  unlinkSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { AppState } from "../../wiki/main/app-state";
import { getAutoStartSettings, renewAutostart, setAutoStartSettings } from "./autostart";
import { __resetDeps, __setDeps } from "./autostart-deps";
import { isOwnedVrelkaWikiEntry } from "./autostart-entry";
import { inspectAutostartEntry } from "./autostart-linux";
import { buildExecValue, parseDesktopEntry, parseExecArgvStrict } from "./desktop-entry";

/**
 * Serves as the home folder and as the application folder at once.
 */
let home: string;
/** What earlier versions started. */
let executable: string;
let runtime: string;
/**
 * Lies where a packaged run looks for it: `bin/vrelka-wiki` below the application folder.
 */
let script: string;
let state: AppState;
/**
 * Functions rather than values, because `home` changes before each test.
 */
const folder = () => join(home, ".config/autostart");
const entry = (name = "vrelka-wiki") => join(folder(), `${name}.desktop`);
const read = (name?: string) => readFileSync(entry(name), "utf8");

function write(content: string, name?: string): void {
  mkdirSync(folder(), { recursive: true });
  writeFileSync(entry(name), content);
}

/** An entry that an earlier version could have written, with changes. */
function ownEntry(changes: Record<string, string> = {}): string {
  // It has no ownership marker, so it is recognised by the name of its program. `changes` come
  // last and replace a line or add a new one.
  const values = {
    Type: "Application",
    Name: "Vrelka-Wiki",
    Comment: "Vrelka-Wiki Autostart",
    Exec: `"${executable}" "--autostart"`,
    ...changes,
  };
  const lines = Object.entries(values).map(([key, value]) => `${key}=${value}`);
  return ["[Desktop Entry]", ...lines, ""].join("\n");
}

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "autostart-"));
  executable = join(home, "vrelka-wiki");
  runtime = join(home, "node");
  script = join(home, "bin/vrelka-wiki");
  mkdirSync(join(home, "bin"));
  // Empty files are enough: the code asks whether they exist and doesn't start them.
  for (const file of [executable, runtime, script]) writeFileSync(file, "");
  state = {};
  // The empty `env` matters: with the real XDG_CONFIG_HOME the tests would write to the autostart
  // folder of whoever runs them.
  __setDeps({
    platform: "linux",
    env: {},
    execPath: runtime,
    isPackaged: true,
    getHome: () => home,
    getAppPath: () => home,
    readAppState: () => state,
    // Changes the object in place, so that a test can compare `state` directly.
    writeAppState: (partial) => Object.assign(state, partial),
  });
});

afterEach(() => {
  __resetDeps();
  rmSync(home, { recursive: true, force: true });
});

it("writes an entry, reads the state from it, and removes it", () => {
  expect(getAutoStartSettings()).toEqual({ openAtLogin: false, startMinimized: false });
  // "yes" isn't taken as switching on, while the valid half of the same request is applied.
  expect(setAutoStartSettings({ startMinimized: true, openAtLogin: "yes" })).toEqual({
    openAtLogin: false,
    startMinimized: true,
  });
  expect(existsSync(entry())).toBe(false);
  expect(setAutoStartSettings({ openAtLogin: true })).toEqual({
    openAtLogin: true,
    startMinimized: true,
  });
  // The whole text is compared, as desktops read it line by line. There is no Icon line, since the
  // temporary home holds no icon; an installed one under `/usr` would add it.
  expect(read()).toBe(`[Desktop Entry]
Type=Application
Version=1.0
Name=Vrelka-Wiki
Comment=Vrelka-Wiki Autostart
Exec="${runtime}" "${script}" "--hidden" "--autostart"
TryExec=${runtime}
StartupNotify=false
Terminal=false
Categories=Office;Utility;
X-GNOME-Autostart-enabled=true
X-Vrelka-Wiki-Autostart=true
`);
  expect(state).toEqual({ autoStart: true, startMinimized: true });
  // The stored preference still says true here. On Linux the file decides, so deleting it by hand
  // switches the start off.
  rmSync(entry());
  expect(getAutoStartSettings().openAtLogin).toBe(false);
  setAutoStartSettings({ openAtLogin: true });
  expect(setAutoStartSettings({ openAtLogin: false }).openAtLogin).toBe(false);
  expect(readdirSync(folder())).toEqual([]);
});

it("starts a program whose path needs quotes, and the source folder of a development run", () => {
  const odd = join(home, "50 % $x");
  writeFileSync(odd, "");
  __setDeps({ env: { APPIMAGE: odd } });
  expect(setAutoStartSettings({ openAtLogin: true }).openAtLogin).toBe(true);
  // In Exec the percent sign is doubled and the dollar sign gets a backslash. StartupNotify
  // follows at once, which proves that TryExec was left out for this path.
  expect(read()).toContain(`Exec="${home}/50 %% \\$x" "--autostart"\nStartupNotify`);

  __setDeps({ env: {}, isPackaged: false });
  // A request without `openAtLogin` keeps the start switched on, yet writes the entry anew with
  // the current program.
  expect(setAutoStartSettings({}).openAtLogin).toBe(true);
  expect(read()).toContain(`Exec="${runtime}" "${home}" "--autostart"`);

  // Declares the whole home folder a mount. The same entry, with its files still there, now counts
  // as transient, and no new one can be built from these paths.
  __setDeps({ env: { APPDIR: home } });
  expect(inspectAutostartEntry(entry()).reason).toBe("exec-transient");
  expect(() => setAutoStartSettings({ openAtLogin: true })).toThrow("Kein stabiler ausführbarer");
});

it("is renewed at each start, unless it was switched off", () => {
  const current = () => read().includes(`Exec="${runtime}" "${script}" "--autostart"`);
  // Both paths are gone, so this entry is renewed for being broken, whereas the plain `ownEntry()`
  // is renewed as a working one in a packaged run.
  const moved = ownEntry({ Exec: "/old/bin/node /old/bin/vrelka-wiki --autostart" });
  for (const entryBefore of [ownEntry(), moved]) {
    write(entryBefore);
    renewAutostart();
    expect(current()).toBe(true);
  }
  const off = ownEntry({ Hidden: "true" });
  write(off);
  renewAutostart();
  // Being switched off isn't among the reasons that call for repair, so not a byte changes.
  expect(read()).toBe(off);
  rmSync(entry());
  renewAutostart();
  expect(existsSync(entry())).toBe(false);
});

describe("a file of somebody else", () => {
  it("stays byte for byte and blocks the start at log-in", () => {
    // Only the name differs from an own entry, and that is enough to make it foreign.
    const foreign = ownEntry({ Name: "Anderes Wiki" });
    write(foreign);
    expect(getAutoStartSettings().openAtLogin).toBe(false);
    expect(() => setAutoStartSettings({ openAtLogin: true })).toThrow(
      "Autostart konnte nicht angewendet werden: Am kanonischen Autostart-Pfad liegt ein fremder",
    );
    // The preference must not say "on" when the entry was refused.
    expect(state).toEqual({});
    // Switching off succeeds: the foreign file is passed over and no own entry is active.
    expect(setAutoStartSettings({ openAtLogin: false }).openAtLogin).toBe(false);
    expect(read()).toBe(foreign);
  });

  // The test adds `--autostart` to each command. Only the last one is taken off, so a command that
  // brings its own keeps an argument that is no absolute path and fails. The executable's name has
  // to match in case as well, and quotes left open or closed within a word make the line
  // unreadable to the strict parser.
  it.each([
    ["/usr/bin/vrelka-wiki", true],
    ["/home/u/Apps/vrelka-wiki-2.2.0.AppImage", true],
    ["/usr/bin/node /home/u/vrelka-wiki", true],
    ["/usr/bin/node /home/u/other", false],
    ["/usr/bin/Vrelka-Wiki", false],
    ["/tmp/vrelka-wiki.sh", false],
    ["vrelka-wiki", false],
    ['/usr/bin/vrelka-wiki "--hidden', false],
    ['"/usr/bin/"vrelka-wiki', false],
    ["/usr/bin/vrelka-wiki --autostart", false],
    ["/usr/bin/vrelka-wiki --other", false],
  ])("is told by its command %s", (command, owned) => {
    const text = ownEntry({ Exec: `${command} --autostart` });
    expect(isOwnedVrelkaWikiEntry(parseDesktopEntry(text))).toBe(owned);
  });
});

it.each([
  [{ Hidden: "true" }, "hidden"],
  [{ "X-GNOME-Autostart-enabled": "False" }, "gnome-disabled"],
  [{ TryExec: "/nowhere/vrelka-wiki" }, "tryexec-missing"],
  [{ Exec: "/nowhere/vrelka-wiki --autostart" }, "exec-missing"],
  [{ Type: "Link" }, "bad-type"],
])(
  "an own entry with %o does not start the application, until it is written anew",
  (changes, reason) => {
    write(ownEntry(changes as Record<string, string>));
    expect(inspectAutostartEntry(entry())).toEqual({ enabled: false, reason });
    // With another type the entry is no longer an own one, so switching on would raise instead of
    // writing it anew.
    if (reason === "bad-type") return;
    expect(setAutoStartSettings({ openAtLogin: true }).openAtLogin).toBe(true);
  },
);

describe("the entry of an earlier version", () => {
  beforeEach(() => write(ownEntry(), "Vrelka-Wiki"));

  it("counts, and gives way to the new one", () => {
    expect(getAutoStartSettings().openAtLogin).toBe(true);
    setAutoStartSettings({ openAtLogin: true });
    expect(readdirSync(folder())).toEqual(["vrelka-wiki.desktop"]);
  });

  it("stays alone when it can't be removed", () => {
    // Fails for the old file alone; the new one must stay deletable, or the roll-back would fail
    // too.
    const unlink = (path: string) => {
      if (basename(path) === "Vrelka-Wiki.desktop") throw new Error("gesperrt");
      unlinkSync(path);
    };
    __setDeps({ unlink });
    expect(() => setAutoStartSettings({ openAtLogin: true })).toThrow(
      "kanonischer Eintrag wurde zurückgenommen: Autostart-Eintrag konnte nicht entfernt werden (Vrelka-Wiki.desktop): gesperrt",
    );
    expect(readdirSync(folder())).toEqual(["Vrelka-Wiki.desktop"]);
    // The second round has an entry to restore: the roll-back writes its former content back,
    // where the first round deleted the new file.
    const previous = ownEntry({ Hidden: "true" });
    write(previous);
    expect(() => setAutoStartSettings({ openAtLogin: true })).toThrow("zurückgenommen");
    expect(read()).toBe(previous);
    expect(() => setAutoStartSettings({ openAtLogin: false })).toThrow("(Vrelka-Wiki.desktop)");
  });
});

it("takes the entry back when the preference can't be stored", () => {
  __setDeps({
    writeAppState: () => {
      throw new Error("voll");
    },
  });
  // Caught by hand because the error also carries `autoStart`, the settings that hold after the
  // roll-back.
  let failure: unknown;
  try {
    setAutoStartSettings({ openAtLogin: true });
  } catch (error) {
    failure = error;
  }
  expect(failure).toMatchObject({
    message: "Autostart-Einstellung konnte nicht gespeichert werden: voll",
    autoStart: { openAtLogin: false, startMinimized: false },
  });
  expect(existsSync(entry())).toBe(false);
});

it("touches nothing without a place for the entry, and passes over a relative one", () => {
  // The relative folder is passed over and the entry goes below the home folder. Once the home is
  // empty too, reading answers "off", but any change raises, even one that asks for nothing.
  __setDeps({ env: { XDG_CONFIG_HOME: "config" } });
  expect(setAutoStartSettings({ openAtLogin: true }).openAtLogin).toBe(true);
  __setDeps({ getHome: () => "" });
  expect(getAutoStartSettings().openAtLogin).toBe(false);
  expect(() => setAutoStartSettings({})).toThrow("Kein gültiger HOME-/XDG_CONFIG_HOME-Pfad");
});

it("uses the log-in items of systems that have them", () => {
  __setDeps({ platform: "win32" });
  state.autoStart = true;
  // The default `getLoginItem` answers null, so the stored preference is what counts.
  expect(getAutoStartSettings().openAtLogin).toBe(true);
  expect(() => setAutoStartSettings({ openAtLogin: false })).toThrow(
    "Autostart konnte nicht angewendet werden: Login-Item-API nicht verfügbar.",
  );
  expect(state).toEqual({ autoStart: true });
  const setLoginItem = vi.fn();
  // Now the system gives an answer, and its false outweighs the stored true. The request leaves
  // `openAtLogin` open, so that false is also what gets set.
  __setDeps({ setLoginItem, getLoginItem: () => ({ openAtLogin: false }) });
  expect(setAutoStartSettings({ startMinimized: true }).openAtLogin).toBe(false);
  expect(setLoginItem).toHaveBeenCalledWith({
    openAtLogin: false,
    args: ["--hidden", "--autostart"],
  });
});

it("reads back every argument that it writes, and refuses what would end the line", () => {
  // Each has characters that Exec treats specially: a space and a field code, a quote, a
  // backslash, shell signs, and an empty argument that would vanish without quotes.
  const args = ["/a b/%f", 'c"d', "e\\f", "$(g)`h`", ""];
  expect(parseExecArgvStrict(buildExecValue("/x", args))).toEqual(["/x", ...args]);
  // A line break would end the Exec line and turn the rest into a line of its own.
  expect(() => buildExecValue("/x\n", [])).toThrow("Ungültige Steuerzeichen");
});
