/*
 * Writes archives with the test helper, reads them into memory and opens them with `openZip`. One
 * test holds the sum of all reads against `maxBytes`. The other damages the first directory record
 * bit by bit and expects the remaining entries to stay readable.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestArchive } from "./test-archive";
import { openZip } from "./zip-reader";

/**
 * `a.md` must stay first: its header then lies at offset 0, by which the second test leaves it
 * out.
 */
const FILES = { "a.md": "Notiz ".repeat(99), "b/": "", "b/Äpfel.md": "Boskop", "c.bin": "x" };

test("an archive in memory is unpacked up to the caller's bound and no further", async () => {
  const bytes = readFileSync(await createTestArchive({ ...FILES, "zeros.bin": "0".repeat(1e6) }));
  const unpack = async (maxBytes?: number) => {
    const zip = await openZip(new Uint8Array(bytes), { maxBytes });
    const texts: Record<string, string> = {};
    for (const entry of zip.entries) texts[entry.name] = String(await zip.readWhole(entry));
    return texts;
  };
  expect(await unpack()).toMatchObject(FILES);
  // The small files take 601 bytes; the second 256 KiB chunk of zeros crosses the bound.
  await expect(unpack(500_000)).rejects.toMatchObject({ code: "BACKUP_ZIP_TOO_LARGE" });
});

test("one flipped bit in the directory costs at most the file that it belongs to", async () => {
  const bytes = readFileSync(await createTestArchive(FILES));
  const start = bytes.indexOf("PK\x01\x02", 0, "latin1");
  const end = bytes.indexOf("PK\x01\x02", start + 4, "latin1");
  for (let bit = start * 8; bit < end * 8; bit += 1) {
    const damaged = Buffer.from(bytes);
    damaged[bit >> 3] = (damaged[bit >> 3] ?? 0) ^ (1 << (bit & 7));
    // Rescue runs only where strict reading refuses the flip.
    const zip = await openZip(damaged).catch(() => openZip(damaged, { rescue: true }));
    const others = zip.entries.filter(({ start }) => start > 0);
    const texts = await Promise.all(
      others.map(async (entry) => String(await zip.readWhole(entry))),
    );
    expect(texts, `bit ${bit - start * 8}`).toEqual(["", "Boskop", "x"]);
    // Intact sizes add up to 601, so a falsely enlarged one would show.
    expect(zip.entries.reduce((sum, { size }) => sum + size, 0)).toBeLessThan(1000);
  }
});
