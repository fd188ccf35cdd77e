// Takes out of diagnostic texts what is private: paths, addresses, credentials, the texts of notes
// and the login name. Every text of a report passes here before it is written.
import { userInfo } from "node:os";
import { isStrictPlainObject } from "../../basics/common/objects";

/** Known folders of the installation. */
export interface SanitizationContext {
  appPath?: string | null;
  resourcesPath?: string | null;
  projectPath?: string | null;
  userDataPath?: string | null;
  tempPath?: string | null;
  homePath?: string | null;
}

const MAX_DETAIL_STRING_LENGTH = 4000;
const MAX_DEPTH = 4;
const MAX_ITEMS = 20;
const MAX_ENTRIES = 50;
const MAX_KEY_LENGTH = 120;

const CUT_MARK = "<gekürzt>";
/** What a cut text loses to make room for the mark. */
const CUT_ROOM = 18;

const CREDENTIAL =
  "password|passwort|token|secret|authorization|username|benutzername|cookie|api[-_ ]?key";
const CONTENT = "content|body|text|note|notiz|markdown|payload|document";
const PRIVATE_KEY = new RegExp(`${CREDENTIAL}|credential|${CONTENT}`, "i");

const PATH_RUN = `[^\\s)\\]}>"']+`;
const SEGMENTS = `(?:[\\\\/][^\\s)\\]}>"',;]+)+`;
/** "/home/eva/wiki" must not match the beginning of "/home/eva/wiki-backup". */
const END_OF_NAME = "(?!\\.*[^\\s./\\\\()[\\]{}<>\"'`,;:!?|*])";
/** Where a quoted text ends that was cut before its closing quote. */
const CUT_END = `(?=\\n${CUT_MARK}$)`;
const QUOTED_VALUE = ['"', "'", "`"]
  .map((quote) => `${quote}(?:\\\\[\\s\\S]|[^${quote}\\\\])*(?:${quote}|${CUT_END})`)
  .join("|");
const LONG_QUOTED_TEXT = ['"', "'", "`"]
  .map((quote) => `${quote}[^${quote}\\n]{48,}(?:${quote}|${CUT_END})`)
  .join("|");
/** The application names notes in these quotes, also such as have quotes in their titles. */
const NAMED_TEXT = [
  `„(?:[^„“”\\n]|“[^“”\\n]*”|„[^„“”\\n]*“)*(?:[“”]|${CUT_END})`,
  `“[^“”\\n]*(?:”|${CUT_END})`,
  `»[^»«\\n]*(?:«|${CUT_END})`,
  `«[^»«\\n]*(?:»|${CUT_END})`,
].join("|");
/** In JSON the key has quotes of its own. */
const SEPARATOR = "[\"'`]?\\s*[:=]\\s*";

const QUOTED_PATH = new RegExp(
  `(["'\`])(?:(<(?:PROJECT|APP_DATA|TEMP|HOME)>)(?!\\1)|/(?![<>])|[a-z]:[\\\\/])` +
    `[^\\n]*?(?:\\1(?![\\p{L}\\p{N}])|${CUT_END})`,
  "giu",
);

/** The order matters: each rule sees what the ones before it have left. */
const RULES: readonly [pattern: RegExp, replacement: string][] = [
  // The page's own address names the open note; stored files have addresses of their own.
  [
    new RegExp(`(\\bvrelka://app/(?:attachments/|[^\\s#?)\\]}>"']*[#?]))${PATH_RUN}`, "gi"),
    "$1<redacted>",
  ],
  [new RegExp(`\\b(?:https?|ftp|wss?)://${PATH_RUN}`, "gi"), "<URL>"],
  [new RegExp(`\\b(getaddrinfo \\w+ )${PATH_RUN}`, "g"), "$1<URL>"],
  [/\b(Bearer|Basic)\b\s+[\w.~+/=-]+/gi, "$1 <REDACTED>"],
  [
    new RegExp(`\\b(\\w*(?:${CREDENTIAL}))\\b${SEPARATOR}(?:${QUOTED_VALUE}|[^\\s,;]+)`, "gi"),
    "$1=<REDACTED>",
  ],
  [new RegExp(`\\b(${CONTENT})\\b${SEPARATOR}(?:${QUOTED_VALUE}|[^\\n]+)`, "gi"), "$1=<REDACTED>"],
  [new RegExp(`${LONG_QUOTED_TEXT}|${NAMED_TEXT}`, "g"), "<TEXT>"],
  [/(?<![a-z0-9._%+-])[a-z0-9._%+-]+@[a-z0-9.-]+\.[a-z]{2,}/gi, "<EMAIL>"],
  [/\b\d{1,3}(?:\.\d{1,3}){3}\b/g, "<IP>"],
  // Addresses of the newer kind, whole and shortened. Clock times and device addresses go with them.
  [/(?<!\w)(?=:*[0-9a-f])[0-9a-f]{0,4}(?::[0-9a-f]{0,4}){2,7}(?:%[\w.-]+)?(?!\w)/gi, "<IP>"],
];

const OTHER_PATHS: typeof RULES = [
  [new RegExp(`(^|[\\s([{"'=])/(?![<>])${PATH_RUN}`, "gm"), "$1<PATH>"],
  [new RegExp(`\\b[a-z]:[\\\\/]${PATH_RUN}`, "gi"), "<PATH>"],
];

export function sanitizeText(
  value: unknown,
  context: SanitizationContext = {},
  maxLength = MAX_DETAIL_STRING_LENGTH,
): string {
  let text = cut(String(value ?? ""), maxLength);
  if (text === "") return "";
  text = text
    .replace(/file:\/\/\//gi, "/")
    .replace(new RegExp(`\\bfile://${PATH_RUN}`, "gi"), "<URL>");
  text = replaceKnownPaths(text, context).replace(
    QUOTED_PATH,
    (_path, quote: string, folder?: string) =>
      quote + (folder ? `${folder}/<redacted>` : "<PATH>") + quote,
  );
  text = applyRules(text, RULES);
  text = applyRules(replaceLoginName(text), OTHER_PATHS);
  // The placeholders can make a text longer.
  return cut(text, maxLength);
}

/** `depth` counts the levels above the value. */
export function sanitizeValue(
  value: unknown,
  context: SanitizationContext = {},
  depth = 0,
): unknown {
  if (depth > MAX_DEPTH) return CUT_MARK;
  if (value === null || value === undefined) return value;
  if (typeof value === "boolean" || typeof value === "number") return value;
  if (Array.isArray(value)) {
    return value.slice(0, MAX_ITEMS).map((item) => sanitizeValue(item, context, depth + 1));
  }
  if (!isStrictPlainObject(value)) return sanitizeText(value, context);
  const entries = Object.entries(value).slice(0, MAX_ENTRIES);
  return Object.fromEntries(
    entries.map(([name, item]) => {
      const key = name.slice(0, MAX_KEY_LENGTH);
      return [key, PRIVATE_KEY.test(key) ? "<REDACTED>" : sanitizeValue(item, context, depth + 1)];
    }),
  );
}

function cut(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  return `${text.slice(0, Math.max(0, maxLength - CUT_ROOM))}\n${CUT_MARK}`;
}

function applyRules(text: string, rules: typeof RULES): string {
  return rules.reduce((left, [pattern, replacement]) => left.replace(pattern, replacement), text);
}

/** Positions in the application's own files stay readable; of other folders only the name does. */
function replaceKnownPaths(text: string, context: SanitizationContext): string {
  const folders: [path: string, placeholder: string][] = [
    [trimPath(context.appPath), "<APP>"],
    [trimPath(context.resourcesPath), "<APP>"],
    [trimPath(context.projectPath), "<PROJECT>"],
    [trimPath(context.userDataPath), "<APP_DATA>"],
    [trimPath(context.tempPath), "<TEMP>"],
    [trimPath(context.homePath), "<HOME>"],
  ];
  let result = text;
  // A folder comes before the one that it lies in.
  for (const [path, placeholder] of folders.sort(([one], [other]) => other.length - one.length)) {
    if (path === "") continue;
    const forms = [path, path.replaceAll("\\", "/"), path.replaceAll("/", "\\")];
    const pattern = `(?:${forms.map(escapePattern).join("|")})${END_OF_NAME}`;
    result = result.replace(new RegExp(pattern, "gu"), placeholder);
    if (placeholder === "<APP>") continue;
    result = result.replace(new RegExp(placeholder + SEGMENTS, "g"), `${placeholder}/<redacted>`);
  }
  return result;
}

/** Nothing remains of the root folder, which is in every path. */
function trimPath(path: unknown): string {
  return typeof path === "string" ? path.replace(/[\\/]+$/, "") : "";
}

function replaceLoginName(text: string): string {
  let name: string;
  try {
    name = userInfo().username;
  } catch {
    return text;
  }
  if (name.length < 3) return text;
  return text.replace(new RegExp(`(?<!\\w)${escapePattern(name)}(?!\\w)`, "g"), "<USER>");
}

function escapePattern(text: string): string {
  return text.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");
}
