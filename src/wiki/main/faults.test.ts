// Whatever interrupts an operation: every note stays whole, the trash opens, and nothing is reported
// as done that was not.
import { execFile, execFileSync } from "node:child_process";
import {
  chmodSync,
  chownSync,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, type TestContext, test, vi } from "vitest";
import { finishCategoryMove } from "./category-moves";
import type { FaultOperation } from "./fault-child";
import { readNoteRaw } from "./note-files";
import { requireProjectConfig } from "./project";
import { createTestWiki, note, type TestWiki } from "./test-wiki";
import { deleteEntry, listTrash } from "./trash";
import { readTrashIndex, trashDirOf } from "./trash-index";

// Dozens of processes start here, on a busy machine one after the other.
vi.setConfig({ testTimeout: 60_000 });

/**
 * The child counts its changes from 1, so 0 matches none of them and the operation runs to its
 * end.
 */
const NEVER = 0;
const NOBODY = 65534;
/**
 * 3300 bytes, far more than the 40 characters the child writes before it dies in `writeFileSync`,
 * so a torn text can't pass for this one. It also fits into one page of 4096 bytes.
 */
const NEW_BODY = "Neuer Text\n".repeat(300);

let folder: string;
let script: string;
/**
 * Set once by the trial mount in `beforeAll`; `createWiki` skips a test with this reason when it
 * needs a file system of its own.
 */
let mountRefusal: string | undefined;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), "vrelka-faults-"));
  // `mkdtempSync` opens the folder to its owner alone, but some children go on as another user.
  chmodSync(folder, 0o755);
  script = join(folder, "child.cjs");
  // The child replaces functions on the `fs` object. In a CommonJS bundle the wiki's modules look
  // them up there at each call, while named ES imports of a built-in module would keep the
  // originals.
  await build({
    entryPoints: [join(import.meta.dirname, "fault-child.ts")],
    bundle: true,
    platform: "node",
    format: "cjs",
    outfile: script,
  });
  try {
    // A trial only. While mounted it hides the script just built, so it has to be unmounted before
    // any child starts.
    execFileSync("mount", ["-t", "tmpfs", "tmpfs", folder], { stdio: "pipe" });
    execFileSync("umount", [folder]);
  } catch (error) {
    mountRefusal = `No second file system: ${(error as Error).message.trim()}`;
    console.warn(`Some faults are left out, they need root. ${mountRefusal}`);
  }
});

afterAll(() => rmSync(folder, { recursive: true }));

interface Report {
  /** Absent when the process was killed. */
  result?: unknown;
  error?: string;
}

/**
 * Resolves to an empty report when the child was killed, to `result` or `error` when the operation
 * came to an end. A `userId` of 0 is not passed on, so the child then keeps the user of this
 * process.
 */
function runInChild(
  operation: FaultOperation,
  args: unknown[],
  { lastChange = 0, userId = 0 } = {},
): Promise<Report> {
  const childArguments = [script, operation, JSON.stringify(args), String(lastChange)];
  if (userId) childArguments.push(String(userId));
  return new Promise((resolve, reject) => {
    execFile(process.execPath, childArguments, (error, output, errorOutput) => {
      // Dying by SIGKILL is what the tests ask for. Any other failed exit means that the child
      // itself broke, and its error output becomes the test's failure.
      if (error && error.signal !== "SIGKILL") reject(new Error(errorOutput));
      else resolve(output ? JSON.parse(output) : {});
    });
  });
}

/**
 * The name stands in the first and the last line, so a text that was cut off or belongs to another
 * note is noticed.
 */
const bodyOf = (name: string) => `Anfang ${name}\n${"Zeile\n".repeat(300)}Ende ${name}\n`;

/** Five notes; "Extern" lies on a file system of its own when a size in kilobytes is given. */
function createWiki(context: TestContext, externalSize?: number, external = "Extern"): TestWiki {
  const wiki = createTestWiki({}, context.onTestFinished);
  if (externalSize) {
    // `skip` throws, so nothing below it runs.
    if (mountRefusal) context.skip(mountRefusal);
    const mountPoint = join(wiki.path, external);
    mkdirSync(mountPoint, { recursive: true });
    execFileSync("mount", ["-t", "tmpfs", "-o", `size=${externalSize}k`, "tmpfs", mountPoint]);
    // Vitest runs these hooks in reverse order, so the unmount comes before whatever was
    // registered earlier for this wiki.
    context.onTestFinished(() => {
      execFileSync("umount", [mountPoint]);
    });
  }
  // Written after the mount, which would otherwise hide them. With "." as `external` all five land
  // on the small file system, by default only the two in "Extern".
  for (const path of ["A/S/1.md", "A/S/2.md", "A/3.md", "Extern/S/4.md", "Extern/S/5.md"]) {
    wiki.write(path, note({ title: path }, bodyOf(path)));
  }
  return wiki;
}

/** Answers the titles of all notes that a user can reach, those in the trash included. */
function expectWholeNotes(wiki: TestWiki): string[] {
  // Its result is not needed: an error thrown here fails the test.
  readTrashIndex(trashDirOf(wiki.path));
  const titles = new Set<string>();
  for (const path of wiki.files()) {
    // Notes in the trash count, other hidden paths don't: ".wiki-trash/S/5.md" is tested as
    // "S/5.md" and read, "Extern/.filler" is passed over.
    if (path.replace(/^\.wiki-trash\//, "").match(/(^|\/)\./)) continue;
    const { frontmatter, body } = readNoteRaw(join(wiki.path, path));
    const title = String(frontmatter.title);
    // The title keeps the path a note was created with, so it tells the expected text wherever the
    // note lies now. The new text is accepted too, but only whole.
    if (body !== NEW_BODY) expect(body, path).toBe(bodyOf(title));
    // A set, because an interrupted move between file systems may leave a note at both places.
    titles.add(title);
  }
  return [...titles].sort();
}

interface Interruption {
  operation: FaultOperation;
  args: unknown[];
  /** What is true once the operation reports success. */
  done: { there?: string; gone?: string };
  external?: boolean;
  trashed?: string[];
}

/**
 * Names that are taken get a number: "A/S" arrives as "Extern/S 2" beside the existing "Extern/S".
 * In the trash "A/S" comes first and stays "S", so "Extern/S" becomes "S 2" and must survive the
 * deletion of "S".
 */
const INTERRUPTED: Interruption[] = [
  { operation: "writeNote", args: ["A/S/1.md", NEW_BODY], done: { there: "A/S/1.md" } },
  {
    operation: "renameEntry",
    args: ["A", "Neu"],
    trashed: ["A/3.md"],
    done: { there: "Neu/S/1.md", gone: "A" },
  },
  {
    operation: "moveEntry",
    args: ["A/S", "Extern"],
    external: true,
    done: { there: "Extern/S 2/1.md", gone: "A/S" },
  },
  {
    operation: "deleteEntry",
    args: ["Extern/S"],
    external: true,
    done: { there: ".wiki-trash/S/5.md", gone: "Extern/S" },
  },
  {
    operation: "restoreFromTrash",
    args: ["S"],
    trashed: ["Extern/S"],
    external: true,
    done: { there: "Extern/S/5.md", gone: ".wiki-trash/S" },
  },
  {
    operation: "deleteFromTrash",
    args: [["S", "3.md"]],
    trashed: ["A/S", "A/3.md", "Extern/S"],
    done: { there: ".wiki-trash/S 2/5.md", gone: ".wiki-trash/S" },
  },
  {
    operation: "emptyTrash",
    args: [],
    trashed: ["A/S", "A/3.md", "Extern"],
    done: { gone: ".wiki-trash/trash-index.json" },
  },
];

test.concurrent.for(INTERRUPTED)(
  "$operation can be killed at any point",
  async (interruption, context) => {
    const { operation, args, done, external, trashed = [] } = interruption;
    // These two may take notes away, so only the wholeness of what remains is checked.
    const deletes = operation === "deleteFromTrash" || operation === "emptyTrash";
    const results = await Promise.all(
      [1, 2, 3, 5, 9, NEVER].map(async (lastChange) => {
        const wiki = createWiki(context, external ? 1000 : undefined);
        for (const relPath of trashed) deleteEntry(wiki.path, relPath);
        const before = expectWholeNotes(wiki);
        const { result, error } = await runInChild(operation, [wiki.path, ...args], { lastChange });
        expect(error).toBeUndefined();
        const after = expectWholeNotes(wiki);
        if (!deletes) expect(after).toEqual(before);
        if (result) {
          if (done.there) expect(wiki.exists(done.there), done.there).toBe(true);
          if (done.gone) expect(wiki.exists(done.gone), done.gone).toBe(false);
        }
        return result;
      }),
    );
    // Proves that the child really dies at its first change and that the undisturbed run really
    // reports success.
    expect(results[0]).toBeUndefined();
    expect(results.at(-1)).toBeDefined();
  },
);

test.concurrent("a category that was being renamed is whole after the next start", async (context) => {
  const outcomes = await Promise.all(
    [1, 2, 3, 4, 6, 8, 10, 12, 14, 16, 18, 20, 24, 30, NEVER].map(async (lastChange) => {
      const wiki = createWiki(context);
      for (const path of ["A/S/1.md", "A/S/2.md", "A/3.md"]) {
        wiki.write(path, note({ title: path, mainCategory: "A" }, bodyOf(path)));
      }
      // Its index entry names a place below "A", which has to follow the rename as well.
      deleteEntry(wiki.path, "A/3.md");
      wiki.write(".wiki-config.json", JSON.stringify({ categoryIcons: { A: "🌱" } }));
      await runInChild("renameCategory", [wiki.path, "A", "Neu"], { lastChange });
      await finishCategoryMove(wiki.path, requireProjectConfig(wiki.path));

      // Either name is right after a kill, but notes, trash and settings must all agree on it.
      const name = wiki.exists("Neu") ? "Neu" : "A";
      const belonging = ["1.md", "2.md"].map((file) => {
        return readNoteRaw(join(wiki.path, name, "S", file)).frontmatter.mainCategory;
      });
      expect(belonging, String(lastChange)).toEqual([name, name]);
      expect((await listTrash(wiki.path))[0]?.originalRelPath).toBe(`${name}/3.md`);
      // Apart from the version only the icon may remain, so a leftover note about the unfinished
      // move would fail here.
      const { schemaVersion: _version, ...settings } = requireProjectConfig(wiki.path);
      expect(settings).toEqual({ categoryIcons: { [name]: "🌱" } });
      return name;
    }),
  );
  expect([outcomes[0], outcomes.at(-1)]).toEqual(["A", "Neu"]);
});

interface Refusal {
  operation: FaultOperation;
  args: unknown[];
  /** The folder on a file system of its own. */
  external?: string;
  trashed?: string;
  /** The entry is complete at its new place too, because its old one could not be removed. */
  copied?: string;
}

/** The operation fails, and afterwards everything is where it was. */
async function expectRefusal(wiki: TestWiki, refusal: Refusal, userId?: number): Promise<void> {
  const { operation, args, copied } = refusal;
  const before = [expectWholeNotes(wiki), wiki.files()];
  const { result, error } = await runInChild(operation, [wiki.path, ...args], { userId });
  // A killed child reports neither, so this also demands that the operation failed by itself with
  // an error.
  expect([result, error]).toEqual([undefined, expect.any(String)]);
  // The copy is taken out of the comparison and checked separately. The titles need no such
  // exception, since a second copy adds none.
  const files = wiki.files().filter((file) => file !== copied);
  expect([expectWholeNotes(wiki), files]).toEqual(before);
  if (copied) expect(wiki.exists(copied)).toBe(true);
}

const ON_A_FULL_DISK: (Refusal & { external: string; freePages?: number })[] = [
  { operation: "writeNote", args: ["Extern/S/4.md", NEW_BODY], external: "Extern" },
  { operation: "moveEntry", args: ["A/S", "Extern"], external: "Extern", freePages: 1 },
  // The note itself still fits, its new front matter doesn't.
  { operation: "moveEntry", args: ["A/3.md", "Extern/S"], external: "Extern", freePages: 1 },
  { operation: "deleteEntry", args: ["A/S"], external: ".wiki-trash" },
  { operation: "deleteEntry", args: ["A/S"], external: ".wiki-trash", freePages: 2 },
  { operation: "restoreFromTrash", args: ["3.md"], external: "A", trashed: "A/3.md" },
];

test.concurrent.for(ON_A_FULL_DISK)("a full disk refuses $operation", async (refusal, context) => {
  const { external, trashed, freePages = 0 } = refusal;
  const wiki = createWiki(context, 1000, external);
  // Goes to the trash before the disk is filled, so that only the tested operation meets the lack
  // of space.
  if (trashed) deleteEntry(wiki.path, trashed);
  const filler = join(wiki.path, external, ".filler");
  // 1,100,000 bytes exceed the 1000 kilobytes of the file system, so the write fails but leaves
  // behind what fitted. Cutting off `freePages` times 4096 bytes then gives back an exact amount:
  // 2 pages are 8192 bytes.
  expect(() => writeFileSync(filler, Buffer.alloc(1_100_000))).toThrow("ENOSPC");
  truncateSync(filler, statSync(filler).size - freePages * 4096);
  await expectRefusal(wiki, refusal);
});

test.concurrent.for([0, 1, 2, 3, 4])(
  "a category renamed on a full disk is whole once there is space again: %i pages",
  async (freePages, context) => {
    // The whole wiki lies on the small file system, its trash and configuration included.
    const wiki = createWiki(context, 1000, ".");
    wiki.write(".wiki-config.json", JSON.stringify({ categoryIcons: { A: "🌱" } }));
    wiki.write("A/S/1.md", note({ title: "A/S/1.md", mainCategory: "A" }, bodyOf("A/S/1.md")));
    const filler = join(wiki.path, ".filler");
    expect(() => writeFileSync(filler, Buffer.alloc(1_100_000))).toThrow("ENOSPC");
    truncateSync(filler, statSync(filler).size - freePages * 4096);
    const { result } = await runInChild("renameCategory", [wiki.path, "A", "Neu"]);
    rmSync(filler);
    await finishCategoryMove(wiki.path, requireProjectConfig(wiki.path));

    // Here the report decides: success obliges everything to the new name, an error to the old
    // one.
    const name = result ? "Neu" : "A";
    expect(readNoteRaw(join(wiki.path, name, "S/1.md")).frontmatter.mainCategory).toBe(name);
    expect(requireProjectConfig(wiki.path).categoryIcons).toEqual({ [name]: "🌱" });
    if (freePages === 0) expect(result).toBeUndefined();
  },
);

/**
 * Entries in `trashed` also make sure that the trash folder exists before it loses its write
 * permission. In the last case the move crosses file systems: the copy succeeds, then the original
 * can't be removed.
 */
const WITHOUT_PERMISSION: (Refusal & { readOnly: string })[] = [
  { operation: "writeNote", args: ["A/S/1.md", NEW_BODY], readOnly: "A/S" },
  { operation: "renameEntry", args: ["A/S/1.md", "Neu"], readOnly: "A/S" },
  { operation: "deleteEntry", args: ["A/S/1.md"], readOnly: "A/S" },
  { operation: "deleteEntry", args: ["A/S/1.md"], readOnly: ".wiki-trash", trashed: "A/3.md" },
  { operation: "restoreFromTrash", args: ["3.md"], readOnly: "A", trashed: "A/3.md" },
  { operation: "emptyTrash", args: [], readOnly: ".wiki-trash/S", trashed: "A/S" },
  {
    operation: "deleteEntry",
    args: ["Extern/S/4.md"],
    external: "Extern",
    readOnly: "Extern/S",
    copied: ".wiki-trash/4.md",
  },
];

test.concurrent.for(WITHOUT_PERMISSION)(
  "a folder without write permission refuses $operation",
  async (refusal, context) => {
    if (process.getuid?.() !== 0) context.skip("Only root can run a process as another user.");
    const wiki = createWiki(context, refusal.external ? 1000 : undefined);
    if (refusal.trashed) deleteEntry(wiki.path, refusal.trashed);
    // First everything goes to the child's user, then the one folder back to root. Its files stay
    // with that user, but creating, renaming or removing them needs write permission on the
    // folder.
    execFileSync("chown", ["-R", String(NOBODY), wiki.path]);
    const folder = join(wiki.path, refusal.readOnly);
    chownSync(folder, 0, 0);
    chmodSync(folder, 0o755);
    // Permission bits don't stop root, so the child has to give up that user for the refusal to
    // happen.
    await expectRefusal(wiki, refusal, NOBODY);
  },
);
