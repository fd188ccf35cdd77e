// Sets the width of an image in a Markdown source.
import { iconAddress } from "./preview/icon-address";
import { findSourceElements, htmlAttribute, type SourceInline } from "./source-elements";

const TITLE = "\"[^\"]*\"|'[^']*'|\\([^)]*\\)";
const INLINE_IMAGE = new RegExp(
  `^!\\[((?:\\\\.|(?!\\]\\()[^\\\\])*)\\]\\(\\s*(<[^<>\\n]*>|(?:\\\\.|[^\\s()\\\\]|\\([^\\s()]*\\))+)(?:\\s+(?:${TITLE}))?\\s*\\)$`,
  "s",
);

/** The index is that of the preview. An image that can't carry a width stays as it is. */
export function setNthImageWidthInMarkdown(
  text: string,
  targetIndex: number,
  widthPercent: number,
): string {
  const { inline } = findSourceElements(text);
  const images = inline.filter(({ image }) => image && !iconAddress(image.address));
  const target = images[targetIndex];
  const image = target && withWidth(target, `width:${widthPercent}%`);
  const start = image ? positionOf(target, inline, text) : -1;
  if (!image || start < 0) return text;
  return text.slice(0, start) + image + text.slice(start + target.raw.length);
}

/** Passes everything before the target too, since the same text may stand there several times. */
function positionOf(target: SourceInline, inline: SourceInline[], text: string): number {
  const lineStarts = [0, ...Array.from(text.matchAll(/\n/g), (match) => match.index + 1)];
  let end = 0;
  for (const piece of inline) {
    const start = text.indexOf(piece.raw, Math.max(end, lineStarts[piece.line] ?? 0));
    if (piece === target) return start;
    if (start >= 0) end = start + piece.raw.length;
  }
  return -1;
}

function withWidth({ raw, image }: SourceInline, title: string): string | undefined {
  if (!raw.startsWith("<")) {
    const [, alt = "", destination] = INLINE_IMAGE.exec(raw) ?? [];
    return destination && `![${alt}](${destination} "${title}")`;
  }
  if (!image?.address) return undefined;
  if (image.amidHtml) {
    const untitled = raw.replace(/\stitle\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+)/i, "");
    return untitled.replace(/^<img/i, (tag) => `${tag} title="${title}"`);
  }
  const alt = htmlAttribute(raw, "alt").replace(/[[\]]/g, "\\$&");
  const destination = /[\s()]/.test(image.address) ? `<${image.address}>` : image.address;
  return `![${alt}](${destination} "${title}")`;
}
