// Markdown as rough plain text, good enough for word counts and excerpts.

/** In this order; each pattern sees what the ones before have left. */
const REPLACEMENTS: [RegExp, string][] = [
  [/```[\s\S]*?```/g, " "],
  [/`[^`]*`/g, " "],
  [/^#{1,6}\s+/gm, ""],
  [/\*\*([^*]+)\*\*/g, "$1"],
  [/\*([^*]+)\*/g, "$1"],
  [/~~([^~]+)~~/g, "$1"],
  [/\[\[([^\]]+)\]\]/g, "$1"],
  [/\[([^\]]+)\]\([^)]*\)/g, "$1"],
  [/^> ?/gm, ""],
  [/^[^\S\r\n]*\[![^\]\r\n]+\]\s*/gm, ""],
  [/^[-*]\s+/gm, ""],
  [/\s+/g, " "],
];

const WORDS_PER_MINUTE = 200;

export interface TextCounts {
  lines: number;
  words: number;
  /** Whole minutes. Missing where no reading time is shown. */
  readMinutes?: number;
}

export function countText(markdown: string): Required<TextCounts> {
  const plain = stripMarkdownSyntax(markdown);
  const words = plain ? plain.split(" ").length : 0;
  const lines = markdown ? markdown.split("\n").length : 0;
  return { lines, words, readMinutes: Math.ceil(words / WORDS_PER_MINUTE) };
}

export function stripMarkdownSyntax(text: string | null | undefined): string {
  return REPLACEMENTS.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement),
    text ?? "",
  ).trim();
}
