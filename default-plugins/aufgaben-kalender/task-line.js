// What a change of a task makes of its line. Everything else in the line stays as it was written, so
// the application can see that nothing but the box or the date changes.

const MARK = "(?:📅\\s*|@|due:\\s*)";

function withBox(line, isDone) {
  return line.replace(/\[[ xX]\]/, isDone ? "[x]" : "[ ]");
}

/** `due` is the date that the line has now, `day` the new one; both may be null. */
function withDate(line, due, day) {
  const written = due && findDate(line, due);
  if (!written) return day ? `${line} 📅 ${day}` : line;
  const { index, mark, date } = written;
  const after = line.slice(index + mark.length + date.length);
  if (day) return line.slice(0, index) + mark + writeLike(date, day) + after;
  return line.slice(0, index).replace(/\s$/, "") + after;
}

/** A marked date counts before one that merely stands in the text. */
function findDate(line, due) {
  const [year, month, dayOfMonth] = due.split("-");
  const short = (part) => part.replace(/^0/, "0?");
  const date = `(${due}|${short(dayOfMonth)}\\.${short(month)}\\.(?:${year}|${year.slice(2)}))(?!\\d)`;
  const match =
    new RegExp(`(${MARK})${date}`, "u").exec(line) ?? new RegExp(`()(?<!\\w)${date}`).exec(line);
  return match && { index: match.index, mark: match[1], date: match[2] };
}

/** In the form of the old date: 2026-05-01, 01.05.2026, 1.5.2026 or 1.5.26. */
function writeLike(date, day) {
  if (date.includes("-")) return day;
  const [year, month, dayOfMonth] = day.split("-");
  const isPadded = /^\d\d\.\d\d\./.test(date);
  const part = (text) => (isPadded ? text : String(Number(text)));
  const isShort = /\.\d\d$/.test(date);
  return `${part(dayOfMonth)}.${part(month)}.${isShort ? year.slice(2) : year}`;
}

/** A task's text as it reads, without the signs of its markup. */
function readable(text) {
  return text
    .replace(/!?\[\[(?:[^\]|]*\|)?([^\]]*)\]\]/g, "$1")
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, "$1")
    .replace(/(\*\*|__|~~|==|`)(.+?)\1/g, "$2");
}

/**
 * The change that adds a task to a note: right behind the last line when that is a task too, otherwise
 * as a paragraph of its own.
 */
function additionTo({ path, body, truncated }, line) {
  const append = { type: "append", path, text: line };
  const lines = body.trimEnd();
  const lastLine = lines.slice(lines.lastIndexOf("\n") + 1);
  if (truncated || !/^\s*[-*+]\s+\[[ xX]\]\s/.test(lastLine)) return append;
  // As many of the last lines as occur only there.
  let start = lines.length + 1;
  do {
    start = lines.lastIndexOf("\n", start - 2) + 1;
  } while (start > 0 && body.indexOf(body.slice(start)) !== start);
  const find = body.slice(start);
  if (find.length > 2000) return append;
  const lineEnd = body.includes("\r\n") ? "\r\n" : "\n";
  return {
    type: "edit",
    path,
    changes: [{ find, replace: find.trimEnd() + lineEnd + line + lineEnd }],
  };
}
