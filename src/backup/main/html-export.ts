// Writes a note as one HTML file that shows its formulas on every machine.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";

/** In the rules of formulas, relative to their sheet; after it come older forms of the same font. */
const FONT_SOURCE = /url\("fonts\/(KaTeX_[\w-]+\.woff2)"\)[^;}]*/g;

export function writeHtmlExportFile(filePath: string, html: string, fontsFolder: string): void {
  atomicWriteFileSync(filePath, embedFonts(html, fontsFolder));
}

/** A note without formulas needs none of them. */
function embedFonts(html: string, fontsFolder: string): string {
  if (!html.includes('class="katex"')) return html;
  const endOfRules = html.indexOf("</style>");
  const rules = html.slice(0, endOfRules).replace(FONT_SOURCE, (_source, name: string) => {
    const font = readFileSync(join(fontsFolder, name)).toString("base64");
    return `url(data:font/woff2;base64,${font}) format("woff2")`;
  });
  return rules + html.slice(endOfRules);
}
