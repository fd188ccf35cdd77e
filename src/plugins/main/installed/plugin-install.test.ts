/*
 * Installs plugins from archives built in memory and from folders on disk, and looks at both the
 * result and what is left in the plugins folder. Each test gets a fresh folder, which is removed
 * afterwards. Refusals are recognised by a piece of the German message, so these tests depend on
 * the wording of the interface texts. The replacement test runs its installations in a fixed
 * order, each starting from the folder the one before left behind.
 */
import { existsSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { beforeEach, expect, test, vi } from "vitest";
import { ZipFile } from "yazl";
import { MANIFEST, makePluginsFolder, writePlugin } from "../test-plugins";
import { installPluginArchive, installPluginFlow } from "./plugin-install";

let pluginsDir: string;
const manifest = JSON.stringify(MANIFEST);

/** A mode such as 0o120777 makes a link. */
async function pack(files: Record<string, string | Buffer>, mode = 0o100644): Promise<Buffer> {
  // Every entry gets the same mode, the default being a plain file that its owner can write.
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) {
    zip.addBuffer(Buffer.from(content), name, { mode });
  }
  zip.end();
  return buffer(zip.outputStream);
}

beforeEach(() => {
  pluginsDir = makePluginsFolder();
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => rmSync(pluginsDir, { recursive: true, force: true });
});

test("a plugin installs from a folder inside its archive, without what other systems add", async () => {
  // Three things at once: a byte order mark before the JSON, a folder around everything, and an
  // entry that must be ignored before that common folder is looked for. If it counted, "x/" would
  // no longer be shared by all names.
  const files = { "x/plugin.json": `\ufeff${manifest}`, "x/a/b.txt": "b", "__MACOSX/x": "junk" };
  expect(await installPluginArchive(await pack(files), pluginsDir)).toMatchObject({
    ok: true,
    id: "my-plugin",
    replaced: false,
  });
  expect(readdirSync(pluginsDir)).toEqual(["my-plugin"]);
  expect(readFileSync(join(pluginsDir, "my-plugin/a/b.txt"), "utf8")).toBe("b");
});

test.each<[string, () => Promise<Buffer>, string]>([
  [
    "two folders",
    () => pack({ "x/plugin.json": manifest, "y/a.txt": "" }),
    "Im Archiv fehlt die Datei plugin.json.",
  ],
  [
    "a link, also where it is left out",
    () => pack({ "__MACOSX/x": "/etc" }, 0o120777),
    "Verknüpfung",
  ],
  [
    "a default plugin",
    () => pack({ "plugin.json": manifest.replace("my-plugin", "designs") }),
    "Fest",
  ],
  [
    "601 files",
    () => pack(Object.fromEntries(Array.from({ length: 601 }, (_, n) => [n, ""]))),
    "600",
  ],
  ["no JSON", () => pack({ "plugin.json": "{" }), "kein gültiges JSON"],
  ["no archive", async () => Buffer.from("x"), "kein gültiges ZIP-Archiv"],
  [
    "a file of 21 MiB that says it has 10 bytes",
    async () => {
      const large = Buffer.alloc(21 * 1024 * 1024);
      const archive = await pack({ "plugin.json": manifest, "a.bin": large });
      const size = Buffer.alloc(4);
      // The size stands in the archive as four bytes in little-endian order. Overwriting every
      // occurrence makes the file pass the check of the stated sizes, so the refusal can only come
      // while it is unpacked. The loop ends because an overwritten place no longer matches.
      size.writeUInt32LE(large.length);
      const lie = Buffer.from([10, 0, 0, 0]);
      for (let at = archive.indexOf(size); at !== -1; at = archive.indexOf(size))
        lie.copy(archive, at);
      return archive;
    },
    "Das Archiv ist entpackt zu groß.",
  ],
])("an archive with %s is refused, and nothing stays behind", async (_what, make, words) => {
  const confirmOverwrite = vi.fn();
  const result = await installPluginArchive(await make(), pluginsDir, { confirmOverwrite });
  expect(result).toMatchObject({ ok: false, message: expect.stringContaining(words) });
  // Reads the real content of the folder, so a leftover hidden staging folder would fail the test
  // as well.
  expect(readdirSync(pluginsDir)).toEqual([]);
  expect(confirmOverwrite).not.toHaveBeenCalled();
});

test("new files take the place of old ones only after consent, and after the old rights are gone", async () => {
  // The error raised in `beforeReplace` below is no message for the user, so it is logged; this
  // keeps it out of the test output.
  const log = vi.spyOn(console, "error").mockReturnValue();
  const source = makePluginsFolder();
  writePlugin(source, { version: "2.0.0" });
  writePlugin(pluginsDir, {}, { "old.txt": "" });
  const sourcePath = join(source, "my-plugin");
  const install = (options: object) => installPluginFlow({ sourcePath, pluginsDir, ...options });
  const hasOld = () => existsSync(join(pluginsDir, "my-plugin/old.txt"));

  expect(await install({})).toMatchObject({
    ok: false,
    message: expect.stringContaining("bereits"),
  });
  expect(await install({ confirmOverwrite: () => false })).toMatchObject({ canceled: true });
  const confirmOverwrite = () => true;
  const beforeReplace = () => {
    throw new Error("The state can't be written.");
  };
  expect(await install({ confirmOverwrite, beforeReplace })).toMatchObject({ ok: false });
  // The old file is still there and no half-installed folder lies beside it.
  expect([hasOld(), readdirSync(pluginsDir)]).toEqual([true, ["my-plugin"]]);
  const onInstalled = vi.fn();
  // An exact comparison: `replaced` isn't part of what the flow returns.
  expect(await install({ confirmOverwrite, onInstalled })).toEqual({
    ok: true,
    id: "my-plugin",
    name: "Mein Plugin",
    version: "2.0.0",
  });
  expect([hasOld(), onInstalled.mock.calls.length]).toEqual([false, 1]);
  rmSync(source, { recursive: true });
  log.mockRestore();
});

test("a folder with a link in it is refused", async () => {
  const source = makePluginsFolder();
  writePlugin(source);
  // The target needn't exist, since the link itself is what gets examined.
  symlinkSync("/etc/hostname", join(source, "my-plugin/a.txt"));
  const sourcePath = join(source, "my-plugin");
  expect(await installPluginFlow({ sourcePath, pluginsDir })).toMatchObject({
    message: expect.stringContaining('("a.txt")'),
  });
  writeFileSync(join(source, "file"), "");
  rmSync(source, { recursive: true });
});
