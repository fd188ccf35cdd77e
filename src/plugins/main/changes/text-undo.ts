// What takes the change of a text back: the parts that were replaced, not the whole text before.

/** Of all texts that are kept for an undo. */
export const MAX_UNDO_BYTES = 5 * 1024 * 1024;

export interface TextUndo {
  kind: "text";
  /** In their order. */
  parts: ReplacedPart[];
  /** The versions of the whole text. */
  before: string;
  after: string;
}

/** At `at` of the text after the change, `length` signs stand for `before`. */
export interface ReplacedPart {
  at: number;
  length: number;
  before: string;
  /** For a link: the `index` of the rename that it follows. */
  rename?: number;
}

/** The one part in which two texts differ. */
export function changedPart(before: string, after: string): ReplacedPart {
  const shortest = Math.min(before.length, after.length);
  let at = 0;
  while (at < shortest && before[at] === after[at]) at += 1;
  let end = 0;
  while (end < shortest - at && before.at(-1 - end) === after.at(-1 - end)) end += 1;
  return { at, length: after.length - end - at, before: before.slice(at, before.length - end) };
}

/** Answers also the parts that stay replaced, where they stand then. */
export function withoutParts(
  text: string,
  parts: readonly ReplacedPart[],
  isBack: (part: ReplacedPart) => boolean,
): { text: string; rest: ReplacedPart[] } {
  const rest: ReplacedPart[] = [];
  let result = "";
  let position = 0;
  for (const part of parts) {
    const { at, length, before } = part;
    result += text.slice(position, at);
    position = at + length;
    if (!isBack(part)) rest.push({ ...part, at: result.length });
    result += isBack(part) ? before : text.slice(at, position);
  }
  return { text: result + text.slice(position), rest };
}

export function undoSize(undos: readonly { kind: string; parts?: ReplacedPart[] }[]): number {
  const parts = undos.flatMap((undo) => undo.parts ?? []);
  return parts.reduce((sum, { before }) => sum + Buffer.byteLength(before), 0);
}

export const fitsUndo = (undos: readonly TextUndo[]): boolean => undoSize(undos) <= MAX_UNDO_BYTES;
