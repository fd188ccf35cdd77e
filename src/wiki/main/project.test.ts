/*
 * Checks the configuration file in temporary wikis by comparing answers with the text on disk, and
 * the functions for path entries on plain records in memory. The first test is one sequence: the
 * missing file is refused, then created, then changed, and each step needs the one before. The
 * tests for damage start from prepared files and look at what is kept as well as at what is
 * repaired.
 */
import { mkdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { describe, expect, it, vi } from "vitest";
import type { ProjectConfig } from "../common/records";
import { migrateConfigPaths, removeConfigPaths } from "./config-paths";
import {
  CONFIG_FILENAME,
  cloneProjectConfigForRenderer,
  hasExistingConfig,
  isDirWritable,
  isValidProject,
  readProjectConfig,
  requireProjectConfig,
  updateProjectConfig,
  writeProjectConfig,
} from "./project";
import { createTestWiki } from "./test-wiki";

const BACKUP = `${CONFIG_FILENAME}.bak`;
const CORRUPT = `${CONFIG_FILENAME}.corrupt`;
const LOCK = { enabled: true, salt: "s", hash: "h" };

const codeOf = (run: () => unknown) => {
  try {
    run();
  } catch (error) {
    return (error as { code?: string }).code;
  }
};

describe("the configuration file", () => {
  it("is created once, and keeps the state before each change", () => {
    const { path, read } = createTestWiki();
    expect(readProjectConfig(path)).toBeNull();
    expect([isValidProject(path), hasExistingConfig(path), isValidProject(null)]).toEqual([
      false,
      false,
      false,
    ]);
    expect(codeOf(() => requireProjectConfig(path))).toBe("PROJECT_CONFIG_MISSING");
    expect(codeOf(() => writeProjectConfig(path, {}))).toBe("PROJECT_CONFIG_MISSING");

    // A schemaVersion that is no number is replaced by the current one, at its old place among the
    // keys.
    writeProjectConfig(path, { wikiName: "W", schemaVersion: "x" }, { create: true });
    const first = read(CONFIG_FILENAME);
    expect(first).toBe('{\n  "wikiName": "W",\n  "schemaVersion": 1\n}');
    expect(codeOf(() => writeProjectConfig(path, {}, { create: true }))).toBe(
      "PROJECT_CONFIG_ALREADY_EXISTS",
    );

    // JSON leaves out keys that hold undefined, so gone reaches neither the file nor the answer,
    // which is parsed from the written text.
    const written = updateProjectConfig(path, (draft) => {
      draft.gone = undefined;
      draft.other = 1;
    });
    expect(written).toEqual({ wikiName: "W", schemaVersion: 1, other: 1 });
    expect(read(BACKUP)).toBe(first);
    expect(statSync(join(path, CONFIG_FILENAME)).mode & 0o777).toBe(0o600);
    expect(isValidProject(path)).toBe(true);
  });

  it("stays as it is when a change or a write fails", () => {
    const { path, read } = createTestWiki({ [CONFIG_FILENAME]: "{}" });
    const failure = new Error("wrong password");
    expect(() =>
      updateProjectConfig(path, (draft) => {
        draft.a = 1;
        throw failure;
      }),
    ).toThrow(failure);
    // A BigInt cannot become JSON. The text is built before the file is replaced, so the failure
    // leaves the old content.
    expect(
      codeOf(() => updateProjectConfig(path, (draft) => Object.assign(draft, { a: 1n }))),
    ).toBe("PROJECT_CONFIG_WRITE_FAILED");
    expect(read(CONFIG_FILENAME)).toBe("{}");
  });

  // A list is valid JSON but no configuration, so it is repaired as well. In the second row the
  // cut-off text still shows a complete lock, which wins over the null in the copy. A lock that is
  // off, or whose salt is no text, is not carried over.
  it.each([
    ["[]", "{}", {}],
    [`{"a": 1, "appLock": ${JSON.stringify(LOCK)}, "b": `, '{"appLock":null}', { appLock: LOCK }],
    ['{"appLock": {"enabled": false, "salt": "s", "hash": "h"}', '{"c":1}', { c: 1 }],
    ['{"appLock": {"enabled": true, "salt": {}, "hash": "h"}', '{"c":1}', { c: 1 }],
  ])("is repaired from its copy: %s", (broken, backup, repaired) => {
    const warn = vi.spyOn(console, "warn").mockReturnValue();
    const { path, read } = createTestWiki({ [CONFIG_FILENAME]: broken, [BACKUP]: backup });
    expect(readProjectConfig(path)).toEqual(repaired);
    expect(JSON.parse(read(CONFIG_FILENAME))).toEqual(repaired);
    expect([read(CORRUPT), read(BACKUP)]).toEqual([broken, backup]);
    expect(warn).toHaveBeenCalledOnce();
    warn.mockRestore();
  });

  it("is never overwritten when it cannot be read", () => {
    const { path, read, exists } = createTestWiki({ [CONFIG_FILENAME]: "{", [BACKUP]: "{" });
    expect(codeOf(() => readProjectConfig(path))).toBe("PROJECT_CONFIG_INVALID_JSON");
    expect(codeOf(() => writeProjectConfig(path, {}))).toBe("PROJECT_CONFIG_INVALID_JSON");
    expect(codeOf(() => writeProjectConfig(path, {}, { create: true }))).toBe(
      "PROJECT_CONFIG_INVALID_JSON",
    );
    // The copy is parsed before the broken file is set aside, so without a usable copy no .corrupt
    // file appears.
    expect([read(CONFIG_FILENAME), read(BACKUP), exists(CORRUPT)]).toEqual(["{", "{", false]);

    const other = createTestWiki({ [BACKUP]: "{}" }).path;
    // A folder in the file's place fails with an error other than ENOENT, so it neither counts as
    // missing nor starts a repair from the valid copy.
    mkdirSync(join(other, CONFIG_FILENAME));
    expect(codeOf(() => readProjectConfig(other))).toBe("PROJECT_CONFIG_UNREADABLE");
  });

  it("reaches pages without the secrets of the application lock", () => {
    // With null the key exists, so the lock is answered as off. Copying through JSON loses an
    // undefined one, so no lock appears.
    const forPage = (appLock: unknown) => cloneProjectConfigForRenderer({ appLock, a: 1 });
    expect(forPage(LOCK)).toEqual({ appLock: { enabled: true }, a: 1 });
    expect(forPage(null)).toEqual({ appLock: { enabled: false }, a: 1 });
    expect(forPage(undefined)).toEqual({ a: 1 });
  });

  it("knows whether a folder takes files", () => {
    const { path } = createTestWiki();
    expect([isDirWritable(path), isDirWritable(join(path, "gone"))]).toEqual([true, false]);
  });
});

describe("entries that name a place in the wiki", () => {
  // Made anew for each test, as the functions change their argument. A/Bx begins with the letters
  // of A/B but lies outside it, so comparing bare beginnings would move it too.
  const config = (): ProjectConfig => ({
    categoryIcons: { "A/B": "1", "A/B/x.md": "2", "A/Bx": "3", "A/C": "left over" },
    childOrder: { "": ["A", "D"], A: ["Bx", "B"], "A/B": ["x.md"], constructor: ["y"] },
    savedCollapsedGroups: ["A", "A/B", "A/Bx"],
    noteScrollPositions: { "A/B/x.md": { editor: 1 } },
    other: "A/B",
  });

  it("follow a new name", () => {
    const draft = config();
    expect(migrateConfigPaths(draft, "A/B", "A/C")).toBe(true);
    // The old entry for A/C gives way to the moved one, and C takes B's place in the order of A.
    expect(draft).toEqual({
      categoryIcons: { "A/C": "1", "A/C/x.md": "2", "A/Bx": "3" },
      childOrder: { "": ["A", "D"], A: ["Bx", "C"], "A/C": ["x.md"], constructor: ["y"] },
      savedCollapsedGroups: ["A", "A/C", "A/Bx"],
      noteScrollPositions: { "A/C/x.md": { editor: 1 } },
      other: "A/B",
    });
  });

  it("follow into another folder", () => {
    const draft = config();
    expect(migrateConfigPaths(draft, "A/B/x.md", "D/__proto__/x.md")).toBe(true);
    // The name leaves the order of its former folder, whose empty list stays, and D gets no list.
    expect(draft.childOrder).toEqual({ ...(config().childOrder as object), "A/B": [] });
    expect(Object.keys(draft.noteScrollPositions as object)).toEqual(["D/__proto__/x.md"]);
  });

  it("go when the entry goes", () => {
    const draft = config();
    expect(removeConfigPaths(draft, "A")).toBe(true);
    expect(draft).toEqual({
      categoryIcons: {},
      childOrder: { "": ["D"], constructor: ["y"] },
      savedCollapsedGroups: [],
      noteScrollPositions: {},
      other: "A/B",
    });
    // The answer tells whether anything changed. A name that objects inherit, such as toString,
    // must not pass for an entry.
    expect(removeConfigPaths(draft, "A")).toBe(false);
    expect(migrateConfigPaths(draft, "toString", "x")).toBe(false);
  });
});
