// Finds the fenced blocks that the preview draws itself.
import { hide, type PassResult, type PlaceholderKind, type Placeholders } from "./placeholders";

export interface FencedBlock {
  /** The rest of the opening line. */
  header: string;
  lines: string[];
  source: string;
}

/** A card of a board or an item of a sum checklist. */
export const BLOCK_TASK_LINE = /^\s*[-*+]\s+\[([ xX])\](.*)$/;

const FENCE = /^ {0,3}(`{3,}|~{3,})(.*)$/s;
const CLOSING_LINE = /^```\s*$/;

/**
 * Replaces every closed block whose fence word matches the pattern. A block within another fence
 * stays, and one that is never closed is ordinary code.
 */
export function replaceFencedBlocks(
  text: string,
  fenceWord: string,
  replace: (block: FencedBlock) => string,
): string {
  if (!text.includes("```")) return text;
  const opening = new RegExp(`^\`\`\`(?:${fenceWord})\\b(.*)$`, "s");
  const lines = text.split("\n");
  const result: string[] = [];
  let openRun = "";
  for (let index = 0; index < lines.length; index++) {
    const line = lines[index] ?? "";
    const [, run = "", rest = ""] = FENCE.exec(line) ?? [];
    if (openRun) {
      if (run.startsWith(openRun) && !rest.trim()) openRun = "";
      result.push(line);
      continue;
    }
    const header = opening.exec(line)?.[1];
    const end = header === undefined ? -1 : closingLine(lines, index + 1);
    if (header !== undefined && end > 0) {
      const source = lines.slice(index, end + 1);
      result.push(replace({ header, lines: source.slice(1, -1), source: source.join("\n") }));
      index = end;
      continue;
    }
    if (run && !(run.startsWith("`") && rest.includes("`"))) openRun = run;
    result.push(line);
  }
  return result.join("\n");
}

/** The pass of one kind of block: each gives its place to a token and its markup to the store. */
export function renderBlocksToPlaceholders(
  text: string,
  placeholders: Placeholders,
  kind: PlaceholderKind,
  fenceWord: string,
  draw: (block: FencedBlock, index: number) => string,
): PassResult<string> {
  const store: string[] = [];
  const result = replaceFencedBlocks(text, fenceWord, (block) => {
    store.push(draw(block, store.length));
    return hide(placeholders, kind, block.source);
  });
  return { text: result, store };
}

function closingLine(lines: string[], from: number): number {
  for (let index = from; index < lines.length; index++) {
    if (CLOSING_LINE.test(lines[index] ?? "")) return index;
  }
  return -1;
}
