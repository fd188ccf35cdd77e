// Decides whether a plan does nothing but tick tasks or change their dates. The user may let such
// plans pass without a question, so only the texts before and after count, not what the plugin says.

const MAX_LINE_LENGTH = 1000;
const MAX_ITEMS = 20;
const CHECKBOX = /^(\s*(?:[-*+]|\d{1,4}[.)])\s+)\[[ xX]\]([^\u2028\u2029]*)$/;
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

export function isTaskLineEdit(before: unknown, after: unknown): boolean {
  if (typeof before !== "string" || typeof after !== "string") return false;
  const [oldLines, newLines] = [before.split("\n"), after.split("\n")];
  if (oldLines.length !== newLines.length) return false;
  const changed = oldLines.flatMap((line, index) =>
    line === newLines[index] ? [] : [[line, newLines[index] ?? ""] as const],
  );
  const [pair] = changed;
  if (!pair || changed.length !== 1) return false;
  const hasReturn = pair.every((line) => line.endsWith("\r"));
  const [oldTask, newTask] = pair.map((line) => readTask(hasReturn ? line.slice(0, -1) : line));
  if (!oldTask || !newTask || oldTask.core !== newTask.core) return false;
  // A task without a date may get one; one that has a date may not get another.
  return newTask.dates <= Math.max(1, oldTask.dates);
}

/** What of a task must stay: everything but the state of its box and its dates. */
export function taskCore(line: unknown): string | undefined {
  return readTask(line)?.core;
}

function readTask(line: unknown): { core: string; dates: number } | undefined {
  if (typeof line !== "string" || line.length > MAX_LINE_LENGTH || CONTROL.test(line)) {
    return undefined;
  }
  const [, prefix, rest] = CHECKBOX.exec(line) ?? [];
  if (prefix === undefined || rest === undefined) return undefined;
  const withoutDates = rest.replace(DATE_TOKEN, "");
  const text = withoutDates.replace(LEADING_SHORT_DATE, "");
  const dates = (rest.match(DATE_TOKEN)?.length ?? 0) + (text === withoutDates ? 0 : 1);
  return { core: prefix + text, dates };
}
