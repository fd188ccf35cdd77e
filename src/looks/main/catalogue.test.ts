/*
 * Runs the catalogue against a real HTTP server on the loopback address, with zip archives that
 * are built in memory. A test builds an archive, the server offers it under the path its index
 * entry names, and the returned `download` fetches and checks it with a mocked `install`. Refusals
 * are expected as answers with a code, not as exceptions, because `download` turns errors into
 * results. Only the index parser is expected to throw.
 */
import { createHash } from "node:crypto";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { Readable } from "node:stream";
import { buffer } from "node:stream/consumers";
import { expect, onTestFinished, test, vi } from "vitest";
import { ZipFile } from "yazl";
import type { PluginManifest } from "../../plugins/common/records";
import { createCatalogue, DESIGNS, parseIndex } from "./catalogue";

/**
 * The baseline that passes the purity check: exactly one permission, no hosts and empty lists. The
 * cases below each change one thing about it.
 */
const MANIFEST = {
  id: "pack",
  version: "1.0.0",
  permissions: ["design.provide"],
  commands: [],
  panels: [],
  settings: [],
  network: { hosts: [] },
  designs: [{ id: "one", css: "one.css", thumb: null, previews: [] }],
};

async function pack(manifest: object = {}, files: Record<string, string> = {}): Promise<Buffer> {
  const zip = new ZipFile();
  // The case's files are spread last, so they can replace "one.css" or add a file. The manifest is
  // merged at its top level only: a case that gives `network` replaces the whole object.
  const all = {
    "plugin.json": JSON.stringify({ ...MANIFEST, ...manifest }),
    "one.css": "a{b:c}",
    ...files,
  };
  for (const [name, text] of Object.entries(all)) zip.addBuffer(Buffer.from(text), name);
  zip.end();
  return buffer(zip.outputStream);
}

/**
 * Size and digest come from the bytes themselves, so an entry matches its archive unless `fields`
 * overrides one of them.
 */
const entryOf = (bytes: Buffer, fields: object = {}) => ({
  pluginId: "pack",
  label: "Design",
  version: "1.0.0",
  file: "packs/one.zip",
  size: bytes.length,
  sha256: createHash("sha256").update(bytes).digest("hex"),
  ...fields,
});

/**
 * Yields one MiB at a time without end, so a download of it can finish only when the reader gives
 * up at its limit.
 */
function* zeros() {
  for (;;) yield Buffer.alloc(1024 * 1024);
}

/** What the server gives for each path: a file, the address of a redirect, or what never ends. */
async function serve(files: Record<string, Buffer | string>, fields: object = {}) {
  const requests: string[] = [];
  const server = createServer((request, response) => {
    requests.push(request.url ?? "");
    const file = files[request.url ?? ""];
    if (file === "endless") Readable.from(zeros()).pipe(response);
    else if (typeof file === "string") response.writeHead(302, { location: file }).end();
    else response.writeHead(file ? 200 : 404).end(file);
  });
  // Port 0 lets the system pick a free port, which allows one test to run several servers side by
  // side.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  onTestFinished(() => void server.close());
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}/designs/`;
  // Accepts any manifest, so the refusals in these tests come from the catalogue's own checks and
  // not from the validator.
  const validate = (raw: unknown) => ({ manifest: raw as PluginManifest, errors: [] });
  const install = vi.fn(async () => "installed");
  const bytes = files["/designs/packs/one.zip"];
  // The entry passes through the real parser, so overridden fields must still be well formed: 64
  // zeros fit the digest pattern and fail only when compared. Where the path gives a redirect, an
  // endless body or nothing, the bytes of "x" serve to make a valid entry.
  const [entry] = parseIndex(
    DESIGNS,
    JSON.stringify({
      version: 1,
      designs: [entryOf(Buffer.isBuffer(bytes) ? bytes : Buffer.from("x"), fields)],
    }),
  );
  if (!entry) throw new Error("The entry is not valid.");
  const download = () => createCatalogue(DESIGNS, base, validate).download(entry, install);
  return { base, requests, install, download };
}

test("a pack is installed when it is exactly what the catalogue says", async () => {
  const { download, install } = await serve({ "/designs/packs/one.zip": await pack() });
  expect(await download()).toBe("installed");
  expect(install).toHaveBeenCalledOnce();
});

// Two cases end in "mismatch" at different steps: the wrong digest before the archive is opened,
// the wrong version only after the manifest has been read.
test.each<[string, object, Record<string, string>, object, string]>([
  ["another digest", {}, {}, { sha256: "0".repeat(64) }, "mismatch"],
  ["another version", {}, {}, { version: "1.1.0" }, "mismatch"],
  ["a second right", { permissions: ["design.provide", "network"] }, {}, {}, "not-design-only"],
  ["a server", { network: { hosts: ["a.test:443"] } }, {}, {}, "not-design-only"],
  ["a script in it", {}, { "x.js": "" }, {}, "bad-archive"],
  ["a refused style sheet", {}, { "one.css": "a{b:c!important}" }, {}, "bad-css"],
])("a pack with %s is refused", async (_what, manifest, files, fields, error) => {
  const bytes = await pack(manifest, files);
  const { download, install } = await serve({ "/designs/packs/one.zip": bytes }, fields);
  expect(await download()).toMatchObject({ ok: false, error });
  expect(install).not.toHaveBeenCalled();
});

test("no request leaves the catalogue's host, and no body is endless", async () => {
  // This second server records its requests, and its empty list shows that the redirect was
  // refused before anything was sent there.
  const elsewhere = await serve({ "/x.zip": await pack() });
  const there = elsewhere.base.replace("/designs/", "/x.zip");
  const redirected = await serve({ "/designs/packs/one.zip": there });
  expect(await redirected.download()).toMatchObject({ error: "bad-url" });
  expect(elsewhere.requests).toEqual([]);
  // 12 MiB is exactly the limit for a design pack, so size and digest still match, and the refusal
  // comes from opening zeros as a zip.
  const large = await serve({ "/designs/packs/one.zip": Buffer.alloc(12 * 1024 * 1024) });
  expect(await large.download()).toMatchObject({ error: "bad-archive" });
  const endless = await serve({ "/designs/packs/one.zip": "endless" });
  expect(await endless.download()).toMatchObject({ error: "too-large" });
  const missing = await serve({});
  expect(await missing.download()).toMatchObject({ error: "http", detail: "404" });
});

test("entries that break a rule disappear, and the first valid one of each pack counts", () => {
  const good = entryOf(Buffer.from("x"));
  const parse = (designs: unknown) => parseIndex(DESIGNS, JSON.stringify({ version: 1, designs }));
  // The last one is dropped because a thumb may be absent but not null.
  const bad = [
    { ...good, file: "../one.zip" },
    { ...good, label: " " },
    { ...good, size: 0 },
    { ...good, thumb: null },
  ];
  // "Eins" and `good` share the plugin id "pack", so only the earlier of the two remains.
  expect(parse([...bad, { ...good, label: "Eins" }, good])).toMatchObject([{ label: "Eins" }]);
  expect(() => parse({})).toThrow("bad-index");
  const later = JSON.stringify({ version: 2, designs: [good] });
  expect(() => parseIndex(DESIGNS, later)).toThrow("bad-index");
});
