// Writes a note as one HTML file that shows its formulas and pictures on every machine.
import { readFileSync } from "node:fs";
import { basename, extname, join } from "node:path";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { ATTACHMENT_EXTENSIONS, ATTACHMENTS_DIRNAME } from "../../wiki/main/attachments";
import { resolveSafe } from "../../wiki/main/wiki-paths";

/** In the rules of formulas, relative to their sheet; after it come older forms of the same font. */
const FONT_SOURCE = /url\("fonts\/(KaTeX_[\w-]+\.woff2)"\)[^;}]*/g;
/** In their tags only: code may show the same address. */
const ATTACHMENT = /(<img\b(?:[^">]|"[^"]*")*?) src="file:([^"]*)"/g;

export function writeHtmlExportFile(
  filePath: string,
  html: string,
  from: { fontsFolder: string; projectPath: string },
): void {
  const withPictures = embedAttachments(html, from.projectPath);
  atomicWriteFileSync(filePath, embedFonts(withPictures, from.fontsFolder));
}

/** One that is missing leaves its description. */
function embedAttachments(html: string, projectPath: string): string {
  return html.replace(ATTACHMENT, (_tag, before: string, address: string) => {
    try {
      const name = basename(decodeURIComponent(address));
      const extension = extname(name).toLowerCase();
      // Any other could end the attribute, since a server may have named the file.
      if (!ATTACHMENT_EXTENSIONS.has(extension)) return before;
      const path = resolveSafe(projectPath, `${ATTACHMENTS_DIRNAME}/${name}`);
      const type = extension.slice(1).replace("svg", "svg+xml");
      return `${before} src="data:image/${type};base64,${readFileSync(path).toString("base64")}"`;
    } catch (error) {
      console.error("[Vrelka Wiki] Bild im Export:", error);
      return before;
    }
  });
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
