/*
 * Checks with real files that the HTML export turns an attached picture into a data URL and leaves
 * only the description of a file with an unknown extension.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it, onTestFinished } from "vitest";
import { writeHtmlExportFile } from "./html-export";

it("embeds pictures only, whatever a file is called", () => {
  const projectPath = mkdtempSync(join(tmpdir(), "vrelka-export-"));
  onTestFinished(() => rmSync(projectPath, { recursive: true }));
  mkdirSync(join(projectPath, ".attachments"));
  const image = (name: string) => {
    writeFileSync(join(projectPath, ".attachments", name), "x");
    return `<img alt="" src="file:///wiki/.attachments/${encodeURIComponent(name)}">`;
  };
  // The extension of the second name runs to its end, quotes included, so it matches no known
  // picture type.
  const html = [image("Ein Bild.SVG"), image('a.png" onerror="b')].join("");
  const path = join(projectPath, "Export.html");
  writeHtmlExportFile(path, html, { fontsFolder: "", projectPath });
  expect(readFileSync(path, "utf8")).toBe(
    '<img alt="" src="data:image/svg+xml;base64,eA=="><img alt="">',
  );
});
