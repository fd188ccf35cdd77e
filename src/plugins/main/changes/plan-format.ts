// A plan of changes as a plugin proposes it: checked whole before anything else looks at it. A plan
// holds no note's text but the pieces to change.

import { isRecord } from "../../../basics/common/objects";
import { tMain } from "../../../i18n/main/i18n-main";
import { withoutEnding } from "../../../wiki/common/notes";
import type { PlanActionType } from "../../common/records";
import { shownText } from "../../common/shown-text";
import { normalizePath } from "../calls/access-rules";
import { PluginGateError } from "../calls/plugin-services";

export const MAX_ACTIONS = 20;
export const MAX_PLAN_BYTES = 200 * 1024;
export const MAX_BODY_AFTER = 5 * 1024 * 1024;
export const MAX_DELETES = 5;
/** So many places may one change replace: a plan is short, what it makes of a text need not be. */
const MAX_PLACES = 200_000;
const MAX_CHANGES = 20;
const MAX_FIND = 2000;
const MAX_LINE = 1_000_000;
const MAX_PATH = 500;
const MAX_NAME = 100;

export interface TextEdit {
  find: string;
  replace: string;
  all: boolean;
  /** Counted from 0; then `find` is that whole line. */
  line?: number;
}

export type TextAction =
  | { type: "append"; path: string; text: string }
  | { type: "replace"; path: string; body: string }
  | { type: "edit"; path: string; changes: TextEdit[] };

export type StructureAction =
  | { type: "create-category"; path: string; parent: string; name: string }
  | { type: "move"; path: string; target: string }
  | { type: "delete"; path: string }
  | { type: "rename"; path: string; newName: string };

export type CommandAction =
  | { type: "pin" | "unpin" | "archive" | "unarchive"; path: string }
  | { type: "save-template"; path: string; name: string };

export type PlanAction = TextAction | StructureAction | CommandAction;

/** What each type of action changes: a note's text, where things lie and what they are called, or a mark. */
const CHANGED = {
  append: "text",
  edit: "text",
  replace: "text",
  "create-category": "structure",
  move: "structure",
  delete: "structure",
  rename: "structure",
  pin: "mark",
  unpin: "mark",
  archive: "mark",
  unarchive: "mark",
  "save-template": "mark",
} as const satisfies Record<PlanActionType, string>;
export const TYPES = Object.keys(CHANGED) as readonly PlanActionType[];

export const isStructureAction = (action: PlanAction): action is StructureAction =>
  CHANGED[action.type] === "structure";
export const isCommandAction = (action: PlanAction): action is CommandAction =>
  CHANGED[action.type] === "mark";

/** Raises the message of the first thing that is wrong. */
export function validatePlan(args: unknown): { actions: PlanAction[] } {
  if (!isRecord(args)) throw bad(tMain("err.pl.planBadRequest"));
  const raw = args.actions;
  if (!Array.isArray(raw) || raw.length === 0) throw bad(tMain("err.pl.planNoActions"));
  if (raw.length > MAX_ACTIONS) throw bad(tMain("err.pl.planTooManyActions", { max: MAX_ACTIONS }));
  const actions = raw.map((action: unknown, index) =>
    readAction(action, tMain("err.pl.planAction", { n: index + 1 })),
  );
  if (actions.reduce((sum, action) => sum + sizeOf(action), 0) > MAX_PLAN_BYTES) {
    throw new PluginGateError("TOO_LARGE", tMain("err.pl.planTooLarge"));
  }
  const keys = actions.map(({ path }) => fold(normalizePath(path) ?? `?${path}`));
  if (new Set(keys).size < keys.length) throw bad(tMain("err.pl.planNoteTwice"));
  if (actions.filter(({ type }) => type === "delete").length > MAX_DELETES) {
    throw bad(tMain("err.pl.planTooManyDeletes", { max: MAX_DELETES }));
  }
  checkStructureOverlaps(actions.filter(isStructureAction));
  return { actions };
}

function readAction(action: unknown, label: string): PlanAction {
  if (!isRecord(action)) throw bad(tMain("err.pl.planNotObject", { label }));
  const { summary } = action;
  const type = TYPES.find((one) => one === action.type);
  if (!type) {
    throw bad(tMain("err.pl.planBadType", { label, types: TYPES.join(", ") }));
  }
  if (summary !== undefined && !(typeof summary === "string" && summary.length <= 300)) {
    throw bad(tMain("err.pl.planBadSummary", { label }));
  }
  const read = { text: readTextAction, structure: readStructureAction, mark: readCommandAction };
  return read[CHANGED[type]](action, type, label);
}

function readTextAction(action: RawRecord, type: string, label: string): TextAction {
  const { path, text, body } = action;
  if (!isTextUpTo(path, MAX_PATH) || path === "") {
    throw bad(tMain("err.pl.planPathInvalid", { label }));
  }
  let result: TextAction;
  if (type === "append") {
    if (typeof text !== "string" || text.trim() === "") {
      throw bad(tMain("err.pl.planTextMissing", { label }));
    }
    result = { type, path, text };
  } else if (type === "replace") {
    if (typeof body !== "string") throw bad(tMain("err.pl.planBodyText", { label }));
    result = { type, path, body };
  } else {
    result = { type: "edit", path, changes: readChanges(action, label) };
  }
  if (textsOf(result).some((part) => part.includes("\0"))) {
    throw bad(tMain("err.pl.planBadChars", { label }));
  }
  return result;
}

/** One change may stand on the action itself. */
function readChanges({ changes, find, replace, all }: RawRecord, label: string): TextEdit[] {
  const short =
    find === undefined ? undefined : [{ find, replace, ...(all !== undefined && { all }) }];
  const list: unknown[] | undefined = Array.isArray(changes) ? changes : short;
  if (!list || list.length === 0 || list.length > MAX_CHANGES) {
    throw bad(tMain("err.pl.planChangesCount", { label, max: MAX_CHANGES }));
  }
  return list.map((change, index) =>
    readChange(change, tMain("err.pl.planChange", { label, n: index + 1 })),
  );
}

function readChange(change: unknown, label: string): TextEdit {
  const { find, replace, all, line } = isRecord(change) ? change : {};
  if (!isTextUpTo(find, MAX_FIND) || find === "") {
    throw bad(tMain("err.pl.planFindInvalid", { label }));
  }
  if (typeof replace !== "string") throw bad(tMain("err.pl.planReplaceText", { label }));
  if (all !== undefined && typeof all !== "boolean") {
    throw bad(tMain("err.pl.planAllBool", { label }));
  }
  const edit = { find, replace, all: all === true };
  if (line === undefined) return edit;
  if (!Number.isInteger(line) || Number(line) < 0 || Number(line) > MAX_LINE) {
    throw bad(tMain("err.pl.planLineInt", { label }));
  }
  if (edit.all) throw bad(tMain("err.pl.planLineAll", { label }));
  if (/[\r\n]/.test(find + replace)) throw bad(tMain("err.pl.planLineSingle", { label }));
  return { ...edit, line: Number(line) };
}

function readStructureAction(action: RawRecord, type: string, label: string): StructureAction {
  const readPath = (value: unknown, what: string): string => {
    const path = isTextUpTo(value, MAX_PATH) ? normalizePath(value) : null;
    if (path === null) throw bad(tMain("err.pl.planWhatInvalid", { label, what }));
    return path;
  };
  if (type === "create-category") return readNewCategory(action, label, readPath);
  const path = readPath(action.path, tMain("err.pl.planWhatPath"));
  const kind = entryKindOf(path);
  if (type === "move") {
    if (kind !== "note" && kind !== "sub") throw bad(tMain("err.pl.planMoveKinds", { label }));
    const target = readPath(action.target, tMain("err.pl.planWhatTarget"));
    if (kind === "note" && entryKindOf(target) !== "sub") {
      throw bad(tMain("err.pl.planMoveNoteTarget", { label }));
    }
    if (kind === "sub" && entryKindOf(target) !== "main") {
      throw bad(tMain("err.pl.planMoveSubTarget", { label }));
    }
    return { type, path, target };
  }
  if (!kind) throw bad(tMain("err.pl.planPathEntry", { label }));
  if (type === "delete") return { type, path };
  const newName = cleanEntryName(action.newName, kind === "note");
  if (!newName) throw bad(tMain("err.pl.planNewName", { label }));
  return { type: "rename", path, newName };
}

function readNewCategory(
  action: RawRecord,
  label: string,
  readPath: (value: unknown, what: string) => string,
): StructureAction {
  const isGiven = ![undefined, null, ""].includes(action.parent as undefined);
  let parent = isGiven ? readPath(action.parent, tMain("err.pl.planWhatParent")) : "";
  if (parent && entryKindOf(parent) !== "main") throw bad(tMain("err.pl.planSubInMain", { label }));
  let rawName = action.name;
  if (rawName === undefined && typeof action.path === "string") {
    const segments = readPath(action.path, tMain("err.pl.planWhatPath")).split("/");
    rawName = segments.pop();
    const above = segments.join("/");
    if (segments.length > 1 || (above && parent && above !== parent)) {
      throw bad(tMain("err.pl.planPathInvalid", { label }));
    }
    parent ||= above;
  }
  const name = cleanEntryName(rawName, false);
  if (!name) throw bad(tMain("err.pl.planCategoryName", { label }));
  return { type: "create-category", path: parent ? `${parent}/${name}` : name, parent, name };
}

function readCommandAction(action: RawRecord, type: string, label: string): CommandAction {
  const path = isTextUpTo(action.path, MAX_PATH) ? normalizePath(action.path) : null;
  if (path === null || entryKindOf(path) !== "note") {
    throw bad(tMain("err.pl.planPathNote", { label }));
  }
  if (type !== "save-template") return { type: type as "pin", path };
  const name = shownText(action.name).normalize("NFC");
  if (!name || name.length > MAX_NAME || CONTROL.test(name)) {
    throw bad(tMain("err.pl.planTemplateName", { label }));
  }
  return { type, path, name };
}

/** Changes to paths that hang on each other could not be shown as they will happen. */
function checkStructureOverlaps(actions: StructureAction[]): void {
  const isWithin = (path: string, folder: string) =>
    path === folder || path.startsWith(`${folder}/`);
  const entries = actions.map((action) => ({
    type: action.type,
    path: fold(action.path),
    needed: fold(
      action.type === "move"
        ? action.target
        : action.type === "create-category"
          ? action.parent
          : "",
    ),
  }));
  for (const one of entries) {
    const others = entries.filter((other) => other !== one);
    const isNested = others.some(({ type, path }) => {
      const bothGo = one.type === "delete" && type === "delete";
      return !bothGo && (isWithin(one.path, path) || isWithin(path, one.path));
    });
    if (isNested) throw bad(tMain("err.pl.planNested"));
    if (others.some(({ needed }) => needed && isWithin(needed, one.path))) {
      throw bad(tMain("err.pl.planTargetChanged"));
    }
  }
}

export type Applied =
  | { ok: true; after: string }
  | { ok: false; code: "TEXT_NOT_FOUND" | "AMBIGUOUS" | "TOO_LARGE" | "BAD_BODY" | "NO_CHANGE" };

export function applyAction(action: TextAction, body: string): Applied {
  let after = body;
  if (action.type === "replace") {
    after = action.body;
  } else if (action.type === "append") {
    after = appendParagraph(body, action.text);
  } else {
    for (const change of action.changes) {
      const applied = applyChange(change, after);
      if (!applied.ok) return applied;
      after = applied.after;
    }
  }
  if (Buffer.byteLength(after) > MAX_BODY_AFTER) return { ok: false, code: "TOO_LARGE" };
  // It would be read as the head of the file.
  if (FENCE.test(after) && !FENCE.test(body)) return { ok: false, code: "BAD_BODY" };
  return after === body ? { ok: false, code: "NO_CHANGE" } : { ok: true, after };
}

/** Behind one empty line. The note keeps its line breaks. */
function appendParagraph(body: string, text: string): string {
  let end = body.length;
  while (/[\r\n]/.test(body[end - 1] ?? "")) end -= 1;
  const lineBreak = body.startsWith("\r\n", body.indexOf("\n") - 1) ? "\r\n" : "\n";
  const added = `${text.trimEnd()}\n`.replace(/\r?\n/g, lineBreak);
  return `${body && body.slice(0, end) + lineBreak + lineBreak}${added}`;
}

function applyChange({ find, replace, all, line }: TextEdit, text: string): Applied {
  if (line !== undefined) {
    const lines = text.split("\n");
    const old = lines[line];
    const ending = old?.endsWith("\r") ? "\r" : "";
    if (old !== find + ending) return { ok: false, code: "TEXT_NOT_FOUND" };
    lines[line] = replace + ending;
    return { ok: true, after: lines.join("\n") };
  }
  let count = 0;
  for (let at = text.indexOf(find); at !== -1; at = text.indexOf(find, at + find.length))
    count += 1;
  if (count === 0) return { ok: false, code: "TEXT_NOT_FOUND" };
  if (count > 1 && !all) return { ok: false, code: "AMBIGUOUS" };
  // A few signs that become many, twenty times over, would fill the memory.
  const length = text.length + count * (replace.length - find.length);
  if (count > MAX_PLACES || length > MAX_BODY_AFTER) {
    return { ok: false, code: "TOO_LARGE" };
  }
  return { ok: true, after: text.split(find).join(replace) };
}

/** By the three levels of a wiki; nothing for a path that fits none of them. */
export function entryKindOf(path: string): "note" | "sub" | "main" | undefined {
  const segments = path.split("/");
  if (segments.some((segment) => segment === "" || segment.startsWith("."))) return undefined;
  const isNote = /\.md$/i.test(path);
  if (isNote) return segments.length === 3 ? "note" : undefined;
  return segments.length === 1 ? "main" : segments.length === 2 ? "sub" : undefined;
}

/** Nothing for a name that some system or the wiki would refuse or change. */
export function cleanEntryName(value: unknown, isNote: boolean): string | undefined {
  let name = shownText(value).normalize("NFC");
  if (isNote) name = withoutEnding(name).trim();
  const isFine =
    name !== "" &&
    name.length <= MAX_NAME &&
    !FORBIDDEN_IN_NAMES.test(name) &&
    !DEVICE_NAME.test(name);
  return isFine ? name : undefined;
}

/** How paths are compared. */
export function fold(value: string): string {
  return value.normalize("NFC").toLowerCase();
}

type RawRecord = Record<string, unknown>;

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const CONTROL = /[\x00-\x1f]/;
const FORBIDDEN_IN_NAMES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
  /[\x00-\x1f\x7f/\\:*?"<>|]|[^\S ]|\.\.|^\.|\.$| {2}/;
const DEVICE_NAME = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\..*)?$/i;
const FENCE = /^\s*---[ \t]*\r?\n/;

function textsOf(action: TextAction): string[] {
  if (action.type === "append") return [action.text];
  if (action.type === "replace") return [action.body];
  return action.changes.flatMap(({ find, replace }) => [find, replace]);
}

function sizeOf(action: PlanAction): number {
  const texts =
    isStructureAction(action) || isCommandAction(action)
      ? [JSON.stringify(action)]
      : textsOf(action);
  return texts.reduce((sum, text) => sum + Buffer.byteLength(text), 0);
}

function isTextUpTo(value: unknown, max: number): value is string {
  return typeof value === "string" && value.length <= max;
}

function bad(message: string): PluginGateError {
  return new PluginGateError("BAD_REQUEST", message);
}
