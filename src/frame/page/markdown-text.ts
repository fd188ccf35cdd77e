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

export function stripMarkdownSyntax(text: string | null | undefined): string {
  return REPLACEMENTS.reduce(
    (rest, [pattern, replacement]) => rest.replace(pattern, replacement),
    text ?? "",
  ).trim();
}
