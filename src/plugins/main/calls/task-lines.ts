// Finds the tasks in a note's text and the day by which each is due.

export interface TaskLine {
  /** Counted from 0 in the text after the front matter. */
  lineIndex: number;
  rawLine: string;
  text: string;
  completed: boolean;
  /** "YYYY-MM-DD" */
  due: string | null;
}

const FENCE = /^\s{0,3}(`{3,}|~{3,})(.*)$/;
/** Lists that the application draws as something to click; their tasks are real ones. */
const CHECKLIST = /^\s*(?:summen-checkliste|kanban)(?![\w-])/i;
const BOXES = ["[ ]", "[x]", "[X]"];
const TASK = /^\s*[-*+]\s+\[([ xX])\]\s+(.*)$/;
const ISO_DATE = "(\\d{4})-(\\d{2})-(\\d{2})";

const PREFIXED = new RegExp(
  `(?:📅\\s*|(?<![A-Za-z0-9_.@])@|\\bdue:\\s*)(?:${ISO_DATE}|(\\d{1,2})\\.(\\d{1,2})\\.(\\d{4}|\\d{2}))(?!\\d)`,
  "u",
);
const FULL = /(?<!\w)(?:(20\d{2})-(\d{2})-(\d{2})|(\d{1,2})\.(\d{1,2})\.(20\d{2}))(?!\d)/;
const LEADING = /^\s*()()()(\d{1,2})\.(\d{1,2})\.(\d{2})(?!\d)/;

export function extractTasks(body: string): TaskLine[] {
  // Most notes have none.
  if (!BOXES.some((box) => body.includes(box))) return [];
  const tasks: TaskLine[] = [];
  /** The runs of signs that opened what is open now. */
  let checklist = "";
  let code = "";
  for (const [lineIndex, rawLine] of body.split(/\r?\n/).entries()) {
    const [, mark = "", info = ""] = FENCE.exec(rawLine) ?? [];
    const closes = (opening: string) =>
      opening !== "" && mark.startsWith(opening) && info.trim() === "";
    if (closes(checklist)) {
      checklist = "";
      code = "";
      continue;
    }
    if (code) {
      if (closes(code)) code = "";
      continue;
    }
    if (mark) {
      if (!checklist && CHECKLIST.test(info)) checklist = mark;
      else code = mark;
      continue;
    }
    const [, box, content] = TASK.exec(rawLine) ?? [];
    if (box === undefined || content === undefined) continue;
    const { due, text } = findTaskDue(content);
    tasks.push({
      lineIndex,
      rawLine,
      text: text.replace(/\s{2,}/g, " ").trim(),
      completed: box !== " ",
      due,
    });
  }
  return tasks;
}

/** The text loses a date only together with the sign that marked it as one. */
function findTaskDue(text: string): { due: string | null; text: string } {
  const prefixed = PREFIXED.exec(text);
  const due = readDate(prefixed);
  if (prefixed && due) {
    const { 0: statement, index } = prefixed;
    return { due, text: `${text.slice(0, index)} ${text.slice(index + statement.length)}` };
  }
  return { due: readDate(FULL.exec(text)) ?? readDate(LEADING.exec(text)), text };
}

/** Null for a day that the calendar doesn't have. */
function readDate(match: RegExpExecArray | null): string | null {
  if (!match) return null;
  const [, isoYear, isoMonth, isoDay, day, month, year = ""] = match;
  const fullYear = isoYear || (year.length === 2 ? `20${year}` : year);
  const date = [
    fullYear,
    (isoMonth || month || "").padStart(2, "0"),
    (isoDay || day || "").padStart(2, "0"),
  ].join("-");
  const time = Date.parse(`${date}T00:00:00Z`);
  const isReal = !Number.isNaN(time) && new Date(time).toISOString().startsWith(date);
  return isReal && Number(fullYear) >= 100 ? date : null;
}
