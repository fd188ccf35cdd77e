// Checks the style sheet of a design pack and confines it to its design. It must read the text exactly
// as the pages' engine will: whatever could be read in two ways is refused or written unambiguously.
import { DESIGN_KEY_PATTERN } from "../common/packs";

export const MAX_CSS_BYTES = 1536 * 1024;
/** What no design may touch: from here on its rules end. */
export const SCOPE_LIMITS =
  ".vks-scrim[data-pack-safe], .pd-hover, dialog.design-keep, dialog.design-gallery, .plugin-plan-overlay, .plugin-plan-overlay ~ .context-menu, .lock-screen";

const ALLOWED_AT_RULES = ["media", "supports", "container", "layer", "keyframes", "font-face"];
/** They may not stand inside a scope. */
const HOISTED_AT_RULES = ["keyframes", "font-face"];
const DATA_URL =
  /^data:(?:image\/(?:png|jpeg|webp|gif|svg\+xml)|font\/woff2?|application\/font-woff2?)[;,]/i;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const CONTROL = /[\x00-\x08\x0b\x0c\x0e-\x1f\x7f]/;

/**
 * Searched in the whole text, strings included; the first match gives the reason. None may look at the same
 * stretch again and again: a long sheet made for it would hold up the application for minutes.
 */
const FORBIDDEN_PATTERNS: readonly (readonly [RegExp, string])[] = [
  [/expression\s*\(/i, "script"],
  [/-moz-binding/i, "script"],
  [/(?<![\w-])behavior\s*:/i, "script"],
  [/@scope\b/i, "scope"],
  [/!\s*important/i, "important"],
  [/javascript\s*:/i, "script"],
  [/vbscript\s*:/i, "script"],
  [/<\/?style/i, "markup"],
  [/<!--|-->/, "markup"],
  [/(?:\b|-webkit-)image-set\s*\(/i, "external"],
  [/\bsrc\s*\(/i, "external"],
  [/(?:\b|-webkit-)cross-fade\s*\(/i, "external"],
  [/\bimage\s*\(/i, "external"],
  [/position\s*:\s*(?:fixed|var\s*\()/i, "position"],
  // Some function may always give a value that is not written here.
  [/(?<![\w.#-])position\s*:[^:;{}(]*\(/i, "position"],
  [/z-index\s*:[^:;{}(]*\(/i, "z-index"],
  // The application keeps its own levels under names that begin with "--z-", and calculates with them.
  [/(?<![\w-])--z-[\w-]*\s*:(?!\s*[+-]?\d+\s*[;}])/i, "z-index"],
  [/(?:z-index|(?<![\w-])--z-[\w-]*)\s*:\s*(?:\+\s*)?(?:[7-9]\d|6[1-9]|\d{3,})(?!\d)/i, "z-index"],
];

/**
 * What of all selectors together would hold up the engine. It tries parts without a class or ID on many
 * elements, and those that look around an element again at every change of the page. Whoever puts one rule
 * into another gives it a copy of the outer selectors.
 */
const MOST: Effort = { selectors: 30_000, broadParts: 1000, lookingAround: 100 };

interface Effort {
  selectors: number;
  broadParts: number;
  lookingAround: number;
}

export class DesignError extends Error {
  readonly code: string;

  constructor(code: string, message = code) {
    super(message);
    this.code = code;
  }
}

/** The text as it applies to this design alone. */
export function buildScopedCss(text: string, key: string): string {
  if (typeof text !== "string" || !DESIGN_KEY_PATTERN.test(key)) refuse("bad-key");
  if (Buffer.byteLength(text) > MAX_CSS_BYTES) refuse("too-large");
  if (CONTROL.test(text)) refuse("control-characters");
  const plain = stripComments(text.replace(/^\ufeff/, ""));
  for (const [pattern, reason] of FORBIDDEN_PATTERNS) if (pattern.test(plain)) refuse(reason);
  checkEscapesAndUrls(plain);
  checkEffort(plain);

  const hoisted: string[] = [];
  const scoped: string[] = [];
  for (const { head, text: statement } of splitTopLevel(plain)) {
    const name = head.startsWith("@")
      ? /^@([a-z-]+)/i
          .exec(head)?.[1]
          ?.toLowerCase()
          .replace(/^-(?:webkit|moz)-/, "")
      : "";
    if (name === undefined || (name !== "" && !ALLOWED_AT_RULES.includes(name))) {
      refuse(`at-rule-${name || "unknown"}`);
    }
    (HOISTED_AT_RULES.includes(name ?? "") ? hoisted : scoped).push(statement);
  }
  if (scoped.length === 0) return hoisted.join("\n");
  // Inside a scope a selector only finds what lies below the body, and a rule for the body itself or
  // for a class on it would match nothing. From the root it finds both, and the limits still hold.
  const start = `@scope (body[data-pack-design="${key}"]) to (${SCOPE_LIMITS}) {`;
  return [...hoisted, start, ":where(:root, :scope) {", ...scoped, "}", "}"].join("\n");
}

function refuse(reason: string): never {
  throw new DesignError("bad-css", reason);
}

/** Also puts unquoted addresses into quotes: the engine reads them up to the closing parenthesis. */
function stripComments(text: string): string {
  const parts: string[] = [];
  let position = 0;
  // Only these begin something that is read in its own way. For the engine no other sign is a blank:
  // behind one, a quote would begin no string.
  const special = /["']|\/\*|(?<![\w-])url\([ \t\r\n]*(?!["' \t\r\n])/gi;
  for (let match = special.exec(text); match; match = special.exec(text)) {
    parts.push(text.slice(position, match.index));
    const [sign] = match;
    const start = match.index + sign.length;
    if (sign === "/*") {
      const end = text.indexOf("*/", start);
      if (end === -1) refuse("unclosed-comment");
      parts.push(" ");
      position = end + 2;
    } else if (sign === '"' || sign === "'") {
      position = endOfString(text, match.index);
      parts.push(text.slice(match.index, position));
    } else {
      const end = text.indexOf(")", start);
      if (end === -1) refuse("unclosed-url");
      const value = text.slice(start, end).trim();
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
      if (value === "" || /[\s"'(\\\x00-\x1f\x7f]/.test(value)) refuse("bad-url");
      parts.push(`url("${value}")`);
      position = end + 1;
    }
    special.lastIndex = position;
  }
  return parts.join("") + text.slice(position);
}

/** The position behind the closing quote. */
function endOfString(text: string, start: number): number {
  const quote = text[start];
  for (let position = start + 1; position < text.length; position += 1) {
    const sign = text[position];
    if (sign === quote) return position + 1;
    if (sign === "\\") position += 1;
    if (/[\n\r]/.test(text[position] ?? "")) refuse("newline-in-string");
  }
  return refuse("unclosed-string");
}

function checkEscapesAndUrls(text: string): void {
  const special = /["'\\]|(?<![\w-])url\([ \t\r\n]*/gi;
  for (let match = special.exec(text); match; match = special.exec(text)) {
    const [sign] = match;
    // Outside of strings an escape could spell a function that nobody here would see.
    if (sign === "\\") refuse("escape-outside-string");
    if (sign === '"' || sign === "'") {
      special.lastIndex = endOfString(text, match.index);
      continue;
    }
    const start = match.index + sign.length;
    if (!/["']/.test(text[start] ?? "")) refuse("bad-url");
    const end = endOfString(text, start);
    if (!DATA_URL.test(text.slice(start + 1, end - 1))) refuse("external-url");
    special.lastIndex = end;
  }
}

function checkEffort(text: string): void {
  const total: Effort = { selectors: 0, broadParts: 0, lookingAround: 0 };
  const none = { ...total };
  const outer: Effort[] = [];
  for (const [, head = "", end] of text.replace(STRINGS, "").matchAll(/([^{};]*)([{};]|$)/g)) {
    if (end === "}") outer.pop();
    if (end !== "{") continue;
    const around = outer.at(-1) ?? none;
    const isRule = !head.trimStart().startsWith("@");
    const own = isRule ? effortOf(head, around) : around;
    outer.push(own);
    for (const kind of Object.keys(MOST) as (keyof Effort)[]) {
      if (isRule) total[kind] += own[kind];
      if (total[kind] > MOST[kind]) refuse("too-slow");
    }
  }
}

const STRINGS = /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'/g;

const NARROW = /[.#&]|^(?:html|body|:root)(?![\w-])/;

function effortOf(head: string, around: Effort): Effort {
  const selectors = withoutBrackets(head).split(",");
  const parts = selectors.flatMap((selector) => selector.split(/[\s>+~]+/));
  // A selector that doesn't say where the outer ones belong has them in front.
  const copies = count(head, /&/g) + selectors.filter((one) => !one.includes("&")).length;
  const broad = parts.filter((part) => part && !NARROW.test(part));
  return {
    selectors: selectors.length + copies * around.selectors,
    broadParts: broad.length + copies * around.broadParts,
    lookingAround: count(head, /:(?:has|nth-[a-z-]+)\(/gi) + copies * around.lookingAround,
  };
}

const count = (text: string, pattern: RegExp): number => text.match(pattern)?.length ?? 0;

/** Of each pair the first sign stays, and what stands between them goes. */
function withoutBrackets(selectors: string): string {
  let depth = 0;
  let plain = "";
  for (const sign of selectors) {
    if (depth === 0) plain += sign;
    if (/[([]/.test(sign)) depth += 1;
    else if (/[)\]]/.test(sign)) depth -= 1;
  }
  return plain;
}

function splitTopLevel(text: string): { head: string; text: string }[] {
  const statements: { head: string; text: string }[] = [];
  let depth = 0;
  let start = 0;
  let brace = 0;
  const special = /["'{};]/g;
  for (let match = special.exec(text); match; match = special.exec(text)) {
    const { index } = match;
    const [sign] = match;
    if (sign === '"' || sign === "'") {
      special.lastIndex = endOfString(text, index);
    } else if (sign === "{") {
      if (depth === 0) brace = index;
      depth += 1;
    } else if (sign === ";") {
      if (depth === 0) refuse("statement-without-block");
    } else {
      depth -= 1;
      if (depth < 0) refuse("unbalanced");
      if (depth > 0) continue;
      const head = text.slice(start, brace).trim();
      statements.push({ head, text: text.slice(start, index + 1).trim() });
      start = index + 1;
    }
  }
  if (depth !== 0) refuse("unbalanced");
  if (text.slice(start).trim() !== "") refuse("trailing-text");
  return statements;
}
