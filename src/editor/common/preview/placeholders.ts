// Tokens that travel through the conversion in place of what the converter must not see.

export type PlaceholderKind =
  | "SUMMENCHECKLISTE"
  | "KANBAN"
  | "DIAGRAMM"
  | "BALKENDIAGRAMM"
  | "SAEULENDIAGRAMM"
  | "CALLOUT"
  | "CODE"
  | "WIKILINK"
  | "MATH"
  | "FORMULA"
  | "LINE"
  | "STRETCH";

/** The tokens of one render. */
export interface Placeholders {
  prefix: string;
  /** What stood in the text, by token. */
  sources: Map<string, string>;
  counts: Map<PlaceholderKind, number>;
}

/** A pass takes its constructs out of the text; the store is indexed by the tokens' numbers. */
export interface PassResult<Entry> {
  text: string;
  store: Entry[];
}

const BLOCK_KINDS =
  /^(?:SUMMENCHECKLISTE|KANBAN|DIAGRAMM|BALKENDIAGRAMM|SAEULENDIAGRAMM|CALLOUT|FORMULA|LINE)$/;

export function createPlaceholders(text: string): Placeholders {
  return { prefix: createPreviewPlaceholderPrefix(text), sources: new Map(), counts: new Map() };
}

/** A prefix that does not occur in the text, so that no text of a note can pass for a token. */
export function createPreviewPlaceholderPrefix(text: string): string {
  for (;;) {
    const prefix = `@@VRELKAWIKI_${randomPart()}_`;
    if (!text.includes(prefix)) return prefix;
  }
}

/** The token that takes the place of `source`. */
export function hide(placeholders: Placeholders, kind: PlaceholderKind, source: string): string {
  const index = placeholders.counts.get(kind) ?? 0;
  placeholders.counts.set(kind, index + 1);
  const name = `${placeholders.prefix}${kind}${index}@@`;
  // As an element of its own, a block ends the paragraph, list or table before it as a fence does.
  const token = BLOCK_KINDS.test(kind) ? `<pre>${name}</pre>` : name;
  placeholders.sources.set(token, source);
  return token;
}

/** Puts the source text back in place of every token, also of tokens within it. */
export function restoreSource(text: string, placeholders: Placeholders): string {
  const { prefix, sources } = placeholders;
  if (!text.includes(prefix)) return text;
  const tokens = new RegExp(`<pre>${prefix}[A-Z]+\\d+@@</pre>|${prefix}[A-Z]+\\d+@@`, "g");
  const restored = text.replace(tokens, (token) => sources.get(token) ?? token);
  return restored === text ? text : restoreSource(restored, placeholders);
}

/** Replaces the tokens of one kind. */
export function replacePlaceholders(
  text: string,
  { prefix }: Placeholders,
  kind: PlaceholderKind,
  replace: (index: number) => string,
): string {
  const token = `${prefix}${kind}(\\d+)@@`;
  const pattern = new RegExp(BLOCK_KINDS.test(kind) ? `<pre>${token}</pre>` : token, "g");
  return text.replace(pattern, (_token, index: string) => replace(Number(index)));
}

function randomPart(): string {
  try {
    const bytes = crypto.getRandomValues(new Uint8Array(8));
    return Array.from(bytes, (byte) => byte.toString(16).padStart(2, "0")).join("");
  } catch {
    return Date.now().toString(36) + Math.random().toString(36).slice(2, 10);
  }
}
