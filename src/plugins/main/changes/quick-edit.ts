// Decides whether a plan does nothing but tick tasks or change their dates. The user may let such
// plans pass without a question, so only the texts before and after count, not what the plugin says.
import { updateSumsOf } from "../../../editor/common/installment-calc";

const MAX_LINE_LENGTH = 1000;
const MAX_ITEMS = 20;
const CHECKBOX = /^(\s*(?:[-*+]|\d{1,4}[.)])\s+)\[([ xX])\]([^\u2028\u2029]*)$/;
const ISO = "\\d{4}-\\d{2}-\\d{2}";
const DATE_TOKEN = new RegExp(
  ` (?:(?:📅 +|@|due: ?)(?:${ISO}|\\d{1,2}\\.\\d{1,2}\\.(?:\\d{4}|\\d{2}))|${ISO}|\\d{1,2}\\.\\d{1,2}\\.\\d{4})(?=$|[ ,.;:!?])`,
  "gu",
);
const LEADING_SHORT_DATE = /^ \d{1,2}\.\d{1,2}\.\d{2}(?=$| )/;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is refused
const CONTROL = /[\x00-\x08\x0b-\x1f]/;

interface PlannedItem {
  type: string;
  before?: string;
  after?: string;
  warnings: readonly unknown[];
  structure?: boolean;
  command?: boolean;
}

export function isQuickEditPlan(items: readonly PlannedItem[], maxItems = MAX_ITEMS): boolean {
  return (
    items.length > 0 &&
    items.length <= maxItems &&
    items.every(
      (item) =>
        item.type === "edit" &&
        !item.structure &&
        !item.command &&
        item.warnings.length === 0 &&
        isTaskLineEdit(item.before, item.after),
    )
  );
}

export const isTaskLineEdit = (before: unknown, after: unknown): boolean =>
  findChangedTask(before, after) !== undefined;

interface ChangedTask {
  line: number;
  isTicked: boolean;
  text: string;
}

/** The one task whose box or date is all that changes, but for the sums of its checklist. */
export function findChangedTask(before: unknown, after: unknown): ChangedTask | undefined {
  if (typeof before !== "string" || typeof after !== "string") return undefined;
  const [oldLines, newLines] = [before.split("\n"), after.split("\n")];
  if (oldLines.length !== newLines.length) return undefined;
  const changed = oldLines.flatMap((line, index) => (line === newLines[index] ? [] : [index]));
  const [line, ...others] = changed.filter((index) => CHECKBOX.test(oldLines[index] ?? ""));
  if (line === undefined || others.length > 0) return undefined;
  const pair = [oldLines[line] ?? "", newLines[line] ?? ""];
  const hasReturn = pair.every((one) => one.endsWith("\r"));
  const [oldTask, newTask] = pair.map((one) => readTask(hasReturn ? one.slice(0, -1) : one));
  if (!oldTask || !newTask || oldTask.core !== newTask.core) return undefined;
  // A task without a date may get one; one that has a date may not get another.
  if (newTask.dates > Math.max(1, oldTask.dates)) return undefined;
  if (changed.length > 1) {
    oldLines[line] = pair[1] ?? "";
    updateSumsOf(oldLines, line);
    if (oldLines.join("\n") !== after) return undefined;
  }
  return { line, isTicked: oldTask.isDone !== newTask.isDone, text: newTask.text };
}

/** What the box in the preview does as well. */
export function withSumsOfTickedTask(before: string, after: string): string {
  const task = findChangedTask(before, after);
  if (!task?.isTicked) return after;
  const lines = after.split("\n");
  updateSumsOf(lines, task.line);
  return lines.join("\n");
}

/** What of a task must stay: everything but the state of its box and its dates. */
export function taskCore(line: unknown): string | undefined {
  return readTask(line)?.core;
}

function readTask(line: unknown) {
  if (typeof line !== "string" || line.length > MAX_LINE_LENGTH || CONTROL.test(line)) {
    return undefined;
  }
  const [, prefix, mark, rest] = CHECKBOX.exec(line) ?? [];
  if (prefix === undefined || rest === undefined) return undefined;
  const withoutDates = rest.replace(DATE_TOKEN, "");
  const text = withoutDates.replace(LEADING_SHORT_DATE, "");
  const dates = (rest.match(DATE_TOKEN)?.length ?? 0) + (text === withoutDates ? 0 : 1);
  return { core: prefix + text, dates, isDone: mark !== " ", text: text.trim() };
}
