// Takes the Markdown formatting away from a stretch of text and leaves what a reader sees.
import { replaceWikiLinks } from "../../editor/common/wikilink-refs";

const FENCE = /^(?:`{3,}|~{3,})/;
const CLOSING_FENCE = /^(?:`{3,}|~{3,})[ \t]*$/;
/** "Bank_(Geld)" is part of one. */
const ADDRESS = "\\((?:[^()]|\\((?:[^()]|\\([^()]*\\))*\\))*\\)";

/**
 * In this order; each pattern sees what the ones before have left. A mark that doesn't hug its text is
 * a sign of its own: "2 * 3 * 4".
 */
const STEPS: [pattern: RegExp, replacement: string][] = [
  [/`([^`\n]+)`/g, "$1"],
  [/^#{1,6}\s+/gm, ""],
  [/\*\*\*(?!\s)([^*]+)(?<!\s)\*\*\*/g, "$1"],
  [/\*\*(?!\s)([^*]+)(?<!\s)\*\*/g, "$1"],
  [/\*(?!\s)([^*\n]+)(?<!\s)\*/g, "$1"],
  [/~~(?!\s)([^~\n]+)(?<!\s)~~/g, "$1"],
  [/==(?!\s)([^=\n]+)(?<!\s)==/g, "$1"],
  [/<\/?u>/gi, ""],
  [new RegExp(`!\\[([^[\\]]*)\\]${ADDRESS}`, "g"), "$1"],
  [new RegExp(`\\[([^[\\]]+)\\]${ADDRESS}`, "g"), "$1"],
  [/^(?:>\s*)+(?:\[![^\]\n]+\]\s*)?/gm, ""],
  [/^([ \t]*)(?:[-*+]|\d+[.)])[ \t]+\[[ xX]\](?:[ \t]+|$)/gm, "$1"],
  [/^([ \t]*)(?:[-*+]|\d+[.)])[ \t]+/gm, "$1"],
];

export function stripEditorMarkdownFormatting(text: string): string {
  const plain = replaceWikiLinks(withoutFences(text), ({ target, display }) => display ?? target);
  return STEPS.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), plain);
}

/** Keeps the lines between two fences, whatever stands in them. */
function withoutFences(text: string): string {
  const lines = text.split("\n");
  const lastFence = lines.findLastIndex((line) => CLOSING_FENCE.test(line));
  const kept: string[] = [];
  let isOpen = false;
  lines.forEach((line, index) => {
    const isFence = isOpen ? CLOSING_FENCE.test(line) : FENCE.test(line) && index < lastFence;
    if (isFence) isOpen = !isOpen;
    else kept.push(line);
  });
  return kept.join("\n");
}
