// Takes the Markdown formatting away from a stretch of text and leaves what a reader sees.

/**
 * In this order; each pattern sees what the ones before have left. A mark that doesn't hug its text is
 * a sign of its own: "2 * 3 * 4".
 */
const STEPS: [pattern: RegExp, replacement: string][] = [
  [/^(?:`{3,}|~{3,})[^\n]*\n([\s\S]*?)\n?^(?:`{3,}|~{3,})[ \t]*$/gm, "$1"],
  [/`([^`\n]+)`/g, "$1"],
  [/^#{1,6}\s+/gm, ""],
  [/\*\*\*(?!\s)([^*]+)(?<!\s)\*\*\*/g, "$1"],
  [/\*\*(?!\s)([^*]+)(?<!\s)\*\*/g, "$1"],
  [/\*(?!\s)([^*\n]+)(?<!\s)\*/g, "$1"],
  [/~~(?!\s)([^~\n]+)(?<!\s)~~/g, "$1"],
  [/==(?!\s)([^=\n]+)(?<!\s)==/g, "$1"],
  [/<\/?u>/gi, ""],
  [/\[\[[^\]|\n]+\|([^\]\n]+)\]\]/g, "$1"],
  [/\[\[([^\]\n]+)\]\]/g, "$1"],
  [/!\[([^\]]*)\]\([^)]*\)/g, "$1"],
  [/\[([^\]]+)\]\([^)]*\)/g, "$1"],
  [/^(?:>\s*)+(?:\[![^\]\n]+\]\s*)?/gm, ""],
  [/^([ \t]*)(?:[-*+]|\d+[.)])[ \t]+\[[ xX]\](?:[ \t]+|$)/gm, "$1"],
  [/^([ \t]*)(?:[-*+]|\d+[.)])[ \t]+/gm, "$1"],
];

export function stripEditorMarkdownFormatting(text: string): string {
  return STEPS.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text);
}
