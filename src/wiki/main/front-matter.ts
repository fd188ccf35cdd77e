// The YAML of a note's front matter. Reading converts only what is unambiguous and keeps every other
// value as the text that it is; writing changes single entries and leaves all other lines alone.
import { isDeepStrictEqual } from "node:util";
import {
  type CST,
  isAlias,
  isCollection,
  isMap,
  isScalar,
  isSeq,
  Parser,
  parseDocument,
  Scalar,
  stringify,
} from "yaml";
import type { FrontMatter } from "../common/records";
import { plainValue, readSimpleFrontMatter } from "./simple-front-matter";

/** Far more than a person nests. Some thousands would end the process inside the parser. */
const MAX_DEPTH = 100;
/** In code units. The parser takes seconds for what is much longer, and all notes wait for it. */
const MAX_LENGTH = 200_000;
/** Aliases of aliases can make a few lines stand for billions of values. */
const MAX_REPEATED_VALUES = 10_000;

/** Raises an error for broken YAML, and answers nothing when it is no mapping. */
export function readFrontMatter(yaml: string): FrontMatter | undefined {
  if (yaml.length > MAX_LENGTH) throw new Error("The YAML is too long.");
  return readSimpleFrontMatter(yaml) ?? readAnyFrontMatter(yaml);
}

export function readAnyFrontMatter(yaml: string): FrontMatter | undefined {
  const { contents } = parse(yaml);
  const value = contents === null ? null : plainData(contents);
  if (value === null) return {};
  return isMap(contents) ? (value as FrontMatter) : undefined;
}

/** Texts that another YAML reader could take for something else are written quoted. */
export function writeFrontMatter(frontmatter: FrontMatter): string {
  return Object.keys(frontmatter).length === 0 ? "" : toYaml(frontmatter);
}

/** `yaml` reads as `before`, the answer as `after`, with unchanged entries byte for byte. */
export function changeFrontMatter(yaml: string, before: FrontMatter, after: FrontMatter): string {
  const anew = writeFrontMatter(after);
  const edited = changeEntries(yaml, before, after);
  // They differ when an anchor went that others need, or entries don't stand on lines of their own.
  return isDeepStrictEqual(tryRead(edited), tryRead(anew)) ? edited : anew;
}

function tryRead(yaml: string): FrontMatter | undefined {
  try {
    return readFrontMatter(yaml);
  } catch {
    return undefined;
  }
}

function changeEntries(yaml: string, before: FrontMatter, after: FrontMatter): string {
  const lineBreak = yaml.includes("\r\n") ? "\r\n" : "\n";
  const { contents } = parse(yaml);
  let result = "";
  let position = 0;
  for (const pair of isMap(contents) ? contents.items : []) {
    const key = keyText(pair.key);
    if (Object.hasOwn(after, key) && isDeepStrictEqual(before[key], after[key])) continue;
    const [keyStart, keyEnd] = rangeOf(pair.key);
    const valueEnd = pair.value ? rangeOf(pair.value)[1] : keyEnd;
    const lastBreak = yaml.indexOf("\n", valueEnd - 1);
    const end = lastBreak === -1 ? yaml.length : lastBreak + 1;
    result += yaml.slice(position, yaml.lastIndexOf("\n", keyStart) + 1);
    if (Object.hasOwn(after, key)) {
      const comment = yaml.slice(valueEnd, end).trim();
      const inline = isCollection(pair.value) && pair.value.flow === true;
      result += `${entryText(key, after[key], inline)}${comment && ` ${comment}`}${lineBreak}`;
    }
    position = end;
  }
  result += yaml.slice(position);
  for (const key of Object.keys(after)) {
    if (Object.hasOwn(before, key)) continue;
    if (result && !result.endsWith("\n")) result += lineBreak;
    result += entryText(key, after[key], false) + lineBreak;
  }
  return result;
}

function entryText(key: string, value: unknown, inline: boolean): string {
  if (inline) return `${toYaml(key)}: ${toYaml(value, "flow")}`.replaceAll("\n", "");
  return toYaml(Object.fromEntries([[key, value]])).trimEnd();
}

function toYaml(value: unknown, collectionStyle: "any" | "flow" = "any"): string {
  return stringify(value, {
    schema: "core",
    compat: "yaml-1.1",
    aliasDuplicateObjects: false,
    blockQuote: false,
    collectionStyle,
    flowCollectionPadding: false,
    lineWidth: 0,
  });
}

function parse(yaml: string) {
  if (isTooDeep([...new Parser().parse(yaml)])) throw new Error("The YAML is nested too deeply.");
  const document = parseDocument(yaml, {
    schema: "failsafe",
    resolveKnownTags: false,
    uniqueKeys: false,
    logLevel: "silent",
  });
  if (document.errors[0]) throw document.errors[0];
  return document;
}

function isTooDeep(tokens: CST.Token[]): boolean {
  let level: unknown[] = tokens;
  for (let depth = 0; depth < MAX_DEPTH; depth += 1) {
    if (level.length === 0) return false;
    level = level.flatMap(innerTokens);
  }
  return true;
}

function innerTokens(token: unknown): unknown[] {
  if (typeof token !== "object" || token === null) return [];
  const { items, value } = token as { items?: CST.CollectionItem[]; value?: unknown };
  return items ? items.flatMap((item) => [item.key, item.value]) : [value];
}

/** The nodes of the parser as plain values; an alias becomes a copy of what it names. */
function plainData(contents: unknown): unknown {
  const anchors = new Map<string, unknown>();
  const open = new Set<unknown>();
  let aliases = 0;
  let repeatedValues = 0;

  function read(node: unknown): unknown {
    if (aliases > 0) repeatedValues += 1;
    if (repeatedValues > MAX_REPEATED_VALUES) throw new Error("Too many repeated values.");
    if (isAlias(node)) {
      const target = anchors.get(node.source);
      if (!target) throw new Error(`Unresolved alias: ${node.source}`);
      if (open.has(target)) throw new Error(`Circular alias: ${node.source}`);
      aliases += 1;
      const value = read(target);
      aliases -= 1;
      return value;
    }
    if ((isScalar(node) || isCollection(node)) && node.anchor) anchors.set(node.anchor, node);
    if (isScalar(node)) {
      const isPlain = node.type === Scalar.PLAIN && !node.tag;
      return isPlain ? plainValue(String(node.value)) : node.value;
    }
    open.add(node);
    const value = isMap(node) ? readMap(node.items) : isSeq(node) ? node.items.map(read) : null;
    open.delete(node);
    return value;
  }

  function readMap(pairs: { key: unknown; value: unknown }[]): Record<string, unknown> {
    const entries = new Map<string, unknown>();
    for (const pair of pairs) {
      const key = keyText(pair.key);
      if (entries.has(key)) throw new Error(`Duplicate key: ${key}`);
      entries.set(key, read(pair.value));
    }
    return Object.fromEntries(entries);
  }

  return read(contents);
}

/** Keys are texts as written: a year as a key is no number. */
function keyText(key: unknown): string {
  return isScalar(key) ? String(key.value) : JSON.stringify(key);
}

function rangeOf(node: unknown): [number, number, number] {
  return (node as { range: [number, number, number] }).range;
}
