// A wiki in a temporary folder that lasts as long as the test that made it.
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { onTestFinished } from "vitest";

export interface TestWiki {
  path: string;
  read(relPath: string): string;
  write(relPath: string, text: string): void;
  exists(relPath: string): boolean;
  /** All files below a folder, sorted; the configuration and the trash's index are left out. */
  files(relPath?: string): string[];
}

/** Tests that run at the same time pass the `onTestFinished` of their own context. */
export function createTestWiki(
  files: Record<string, string> = {},
  onFinished: (clean: () => void) => void = onTestFinished,
): TestWiki {
  const path = mkdtempSync(join(tmpdir(), "vrelka-wiki-"));
  onFinished(() => rmSync(path, { recursive: true, force: true }));
  const wiki: TestWiki = {
    path,
    read: (relPath) => readFileSync(join(path, relPath), "utf8"),
    write(relPath, text) {
      mkdirSync(dirname(join(path, relPath)), { recursive: true });
      writeFileSync(join(path, relPath), text);
    },
    exists: (relPath) => existsSync(join(path, relPath)),
    files: (relPath = "") =>
      readdirSync(join(path, relPath), { recursive: true, encoding: "utf8" })
        .map((name) => join(path, relPath, name))
        .filter((file) => !lstatSync(file).isDirectory())
        .map((file) => relative(path, file))
        .filter((file) => !/\.wiki-config\.json|trash-index\.json$/.test(file))
        .sort(),
  };
  for (const [relPath, text] of Object.entries(files)) wiki.write(relPath, text);
  return wiki;
}

/** A note as the application writes it. */
export function note(frontmatter: Record<string, string>, body = "Text\n"): string {
  const lines = Object.entries(frontmatter).map(([key, value]) => `${key}: ${value}\n`);
  return `---\n${lines.join("")}---\n${body}`;
}
