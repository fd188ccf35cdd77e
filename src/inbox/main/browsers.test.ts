/*
 * Runs detection, permission and registration in a temporary home whose programs are small shell
 * scripts, so that real child processes are started with known behaviour. `createHome` writes the
 * scripts and returns the search path and the options that the tests hand to the functions. A
 * scripted `flatpak` prints a list, hangs, fails or logs its arguments. The tests judge by the
 * returned values, by that log and by the files found in the home afterwards.
 */
import { execFileSync } from "node:child_process";
import { chmodSync, existsSync, mkdirSync, readFileSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { createTestWiki } from "../../wiki/main/test-wiki";
import { detectBrowsers } from "./browser-detection";
import { BRAVE } from "./browser-table";
import { getHostPermission, grantHostPermission, revokeHostPermission } from "./flatpak-permission";
import { registerNativeHost, registerNativeHosts } from "./native-host-registration";

/** A home with programs in folders of the search path. */
function createHome(programs: Record<string, string>) {
  const home = createTestWiki();
  for (const [path, script] of Object.entries(programs)) {
    home.write(path, `#!/bin/sh\n${script}\n`);
    // Without the execute bit a script could not be started as a program.
    chmodSync(join(home.path, path), 0o755);
  }
  // Besides the two folders, the path holds a relative entry and an empty one between the two
  // colons. The system folders stay on it for what the scripts call, so real browsers of the
  // machine can be detected too.
  const env = { PATH: `${home.path}/one:${home.path}/two:relative::/usr/bin:/bin` };
  return { ...home, env, options: { homePath: home.path, env, platform: "linux" as const } };
}

/**
 * Drops browsers that the machine itself has, which would make the expected lists depend on where
 * the test runs. Entries without an `execPath`, those of Flatpak, are kept.
 */
const OWN = (path: string) => (browser: { execPath?: string }) =>
  !browser.execPath || browser.execPath.startsWith(path);

test("browsers are found once for each way in which they are installed", async () => {
  // Brave lies here under two names. `one/brave` is expected although `brave-browser` stands first
  // in its `systemNames`: the order of the folders counts before that of the names. The list of
  // Flatpaks holds a duplicate, a blank line and two ids that must match nothing.
  const { path, env } = createHome({
    "one/brave": "",
    "two/brave-browser": "",
    "two/vivaldi": "",
    "one/flatpak": `printf 'com.brave.Browser\\ncom.brave.Browser\\ncom.microsoft.Edge\\n
      com.brave.Browser.Extra\\nORG.mozilla.firefox\\n'`,
  });
  // A folder with the program's name comes earlier on the path and must be passed over, so that
  // Vivaldi is found in `two`.
  mkdirSync(join(path, "one/vivaldi"));
  symlinkSync(join(path, "one/brave"), join(path, "two/google-chrome"));
  // A link that leads nowhere is no program: Opera must be missing below, while the link for
  // Chrome counts.
  symlinkSync(join(path, "gone"), join(path, "two/opera"));
  const { browsers, flatpakStatus } = await detectBrowsers({ env });
  expect(flatpakStatus).toBe("ok");
  const brave = { id: "brave", name: "Brave", engine: "chromium" };
  // Edge is present only as a Flatpak, so its `verified` is true by way of `verifiedFlatpak`,
  // although the table's own `verified` is false for it.
  expect(browsers.filter(OWN(path))).toEqual([
    { ...brave, installType: "system", execPath: join(path, "one/brave") },
    { ...brave, installType: "flatpak", flatpakId: "com.brave.Browser" },
    expect.objectContaining({ id: "google-chrome", verified: false, blocked: true }),
    expect.objectContaining({ id: "microsoft-edge", tableBrowser: true, verified: true }),
    expect.objectContaining({ id: "vivaldi", execPath: join(path, "two/vivaldi") }),
  ]);
  expect(await detectBrowsers({ platform: "darwin" })).toMatchObject({
    supported: false,
    browsers: [],
  });
});

test.each([
  ["sleep 5", "failed"],
  ["exit 1", "failed"],
  ["", "unavailable"],
])("Flatpak that does %j keeps no other browser back", async (script, flatpakStatus) => {
  // An empty script spreads an empty string, which adds no entry, so that no `flatpak` exists at
  // all in the last case.
  const { path } = createHome({ "one/brave": "", ...(script && { "one/flatpak": script }) });
  // `/bin` is there for `sleep`. The case without Flatpak has to leave it out, or a Flatpak of the
  // machine could be found there.
  const env = { PATH: script ? `${path}/one:/bin` : `${path}/one` };
  const result = await detectBrowsers({ env, flatpakLimitMs: 300 });
  expect(result.flatpakStatus).toBe(flatpakStatus);
  expect(result.browsers.filter(OWN(path))).toHaveLength(1);
});

const TALK = "org.freedesktop.Flatpak=talk";
// A later line wins over an earlier one, and `own` includes `talk`. A space is accepted after the
// equals sign but not before it, and a key counts only in its proper section.
test.each([
  [`[Session Bus Policy]\n${TALK}`, true],
  ["[Session Bus Policy]\r\norg.freedesktop.Flatpak= own", true],
  [`[Session Bus Policy]\n${TALK}\norg.freedesktop.Flatpak=none`, false],
  ["[Session Bus Policy]\norg.freedesktop.Flatpak =talk", false],
  [`[Context]\n${TALK}`, false],
  ["[Context]\ntalk-name=org.a;org.freedesktop.Flatpak;", true],
  ["[Other]\ntalk-name=org.freedesktop.Flatpak", false],
])("the settings %j of a Flatpak grant the permission: %s", (overrides, granted) => {
  const { write, options } = createHome({});
  write(".local/share/flatpak/overrides/com.brave.Browser", overrides);
  const absent = { supported: true, installed: false, granted: false };
  // Settings alone don't make a browser installed. Until its folder below `.var/app` exists,
  // `granted` stays false even where the settings would grant it.
  expect(getHostPermission(BRAVE, options)).toEqual(absent);
  write(".var/app/com.brave.Browser/x", "");
  expect(getHostPermission(BRAVE, options)).toEqual({ ...absent, installed: true, granted });
});

test("only the one permission is given and taken back, and a refusal says why", async () => {
  // `$0` is the script's own path, so each call adds one line to `one/flatpak.log`. The refused
  // first grant leaves no line there.
  const { path, read, write, options } = createHome({ "one/flatpak": 'echo "$@" >> "$0.log"' });
  await expect(grantHostPermission(BRAVE, options)).rejects.toThrow("nicht gefunden");
  write(".var/app/com.brave.Browser/x", "");
  await grantHostPermission(BRAVE, options);
  await revokeHostPermission(BRAVE, options);
  expect(read("one/flatpak.log").split("\n")).toEqual([
    "override --user --talk-name=org.freedesktop.Flatpak com.brave.Browser",
    "override --user --no-talk-name=org.freedesktop.Flatpak com.brave.Browser",
    "",
  ]);
  write("one/flatpak", "#!/bin/sh\necho ' Kein Platz. ' >&2; exit 1");
  chmodSync(join(path, "one/flatpak"), 0o755);
  await expect(grantHostPermission(BRAVE, options)).rejects.toThrow(
    /^Die Flatpak-Berechtigung konnte nicht gesetzt werden: Kein Platz\.$/,
  );
});

test("each browser with settings of its own learns how to start the native host", () => {
  // The apostrophe here and the space in the socket path put the quoting of the start script to
  // the test. The bar after each argument would show one that was split.
  const { path, write, options } = createHome({ "it's/app": 'printf "%s|" "$@"' });
  write(".config/chromium/x", "");
  write(".var/app/com.brave.Browser/config/BraveSoftware/Brave-Browser/x", "");
  const socketPath = "/run/a b/socket";
  const executable = join(path, "it's/app");
  const host = { ...options, extensionId: "abc", socketPath, executable };
  const manifestIn = (folder: string) =>
    JSON.parse(
      readFileSync(
        join(path, folder, "NativeMessagingHosts/de.vrelka_wiki.web_clipper.json"),
        "utf8",
      ),
    );

  registerNativeHosts({ ...host, env: { ...options.env, APPIMAGE: executable } });
  const manifest = manifestIn(".config/chromium");
  expect(manifest.allowed_origins).toEqual(["chrome-extension://abc/"]);
  const run = (program: string) => execFileSync(program, ["origin"], { encoding: "utf8" });
  expect(run(manifest.path)).toBe(`--native-host|${socketPath}|origin|`);
  const sandboxed = manifestIn(".var/app/com.brave.Browser/config/BraveSoftware/Brave-Browser");
  expect(sandboxed.path).toContain("/.var/app/com.brave.Browser/data/");
  // The script inside the sandbox hands over to the one registered for the system's Chromium
  // instead of starting the application itself.
  expect(readFileSync(sandboxed.path, "utf8")).toContain(`'--host' '${manifest.path}'`);
  expect(existsSync(join(path, ".config/vivaldi"))).toBe(false);

  // Where Vivaldi would have its folder lies a file: that is no other browser's business.
  write(".config/vivaldi/NativeMessagingHosts", "");
  registerNativeHost("chromium-system", host);
  // Without `APPIMAGE` in the environment the script starts `process.execPath`, though
  // `executable` is the same as before.
  expect(readFileSync(manifest.path, "utf8")).toContain(`exec '${process.execPath}' '`);
  expect(() => registerNativeHost("vivaldi-system", host)).toThrow("NativeMessagingHosts");
  // The call for all browsers puts the one that failed in front of the message, which the call for
  // a single browser need not do.
  expect(() => registerNativeHosts(host)).toThrow(/^vivaldi-system: .*NativeMessagingHosts/);
});
