// Markdown as the text that a reader sees. Code stays as it is written.

const FENCE = /^\s*(`{3,}|~{3,})(.*)$/;
/** Blocks of text that only look like code. */
const TEXT_BLOCK = /^\s*(?:kanban|summen-checkliste)\b/i;

/** What a line begins with or consists of, in this order. */
const LINE_MARKUP = [
  [/^\s{0,3}(?:>\s?)+/, ""],
  [/^\[![\w-]+\][+-]?\s*/, ""],
  [/^\s{0,3}(?:={3,}|-{3,}|\*{3,}|_{3,})\s*$/, ""],
  [/^\s{0,3}#{1,6}\s+(.*?)(?:\s+#+)?\s*$/, "$1"],
  [/^(\s*)[-*+]\s+\[ \]\s/, "$1☐ "],
  [/^(\s*)[-*+]\s+\[[xX]\]\s/, "$1☑ "],
  [/^(\s*)[*+]\s/, "$1- "],
];

const INLINE_MARKUP = [
  [/<!--.*?-->/g, ""],
  [/<((?:https?:|mailto:)[^<>\s]+)>/g, "$1"],
  [/<\/?[a-z][^<>]*>/gi, ""],
  [/!?\[\[(?:[^[\]|]*\|)?([^[\]|]*)\]\]/g, "$1"],
  [/!\[([^[\]]*)\]\([^()]*\)/g, "$1"],
  [
    /\[([^[\]]*)\]\((https?:[^()\s]*)[^()]*\)/g,
    (_, text, url) => (text === url ? url : `${text} (${url})`),
  ],
  [/\[([^[\]]*)\]\([^()]*\)/g, "$1"],
  [/\[\^([^[\]]+)\]/g, "[$1]"],
  [/(\*\*|~~|==)(?=\S)(.+?)(?<=\S)\1/g, "$2"],
  [/\*(?=\S)([^*]+)(?<=\S)\*/g, "$1"],
  [/(?<!\w)(__?)(?=\S)(.+?)(?<=\S)\1(?!\w)/g, "$2"],
];

const ENTITIES = { amp: "&", lt: "<", gt: ">", quot: '"', nbsp: " " };

function plainText(markdown) {
  const lines = [];
  let fence = "";
  let isCode = false;
  for (const line of markdown.split(/\r?\n/)) {
    const [, mark = "", info = ""] = FENCE.exec(line) ?? [];
    const isEnd = fence !== "" && mark.startsWith(fence) && info.trim() === "";
    if (isEnd || (mark && !fence)) {
      fence = isEnd ? "" : mark;
      isCode = fence !== "" && !TEXT_BLOCK.test(info);
    } else if (isCode) lines.push(line);
    // Markup that leaves nothing behind leaves no gaps either.
    else lines.push(...plainLine(line).filter((plain) => plain.trim() || lines.at(-1)?.trim()));
  }
  return `${lines.join("\n").trimEnd()}\n`;
}

/** No line for one that only draws a table. */
function plainLine(line) {
  if (/^(?=.*\|)(?=.*-)[\s|:-]+$/.test(line)) return [];
  const row = /^\s*\|(.*)\|\s*$/.exec(line);
  if (row) {
    const cells = row[1].split(/(?<!\\)\|/);
    return [cells.map((cell) => plainInline(cell.trim().replaceAll("\\|", "|"))).join("\t")];
  }
  return [plainInline(replaceAll(line, LINE_MARKUP))];
}

function plainInline(text) {
  // What stands in code, and every sign behind a backslash, is no markup.
  const kept = [];
  const masked = text.replace(/(`+)(.+?)\1(?!`)|\\([!-/:-@[-`{-~])/g, (_, _ticks, code, sign) => {
    kept.push(code ?? sign);
    return `\uE000${kept.length - 1}\uE001`;
  });
  return replaceAll(masked, INLINE_MARKUP)
    .replace(/&(amp|lt|gt|quot|nbsp);/g, (_, name) => ENTITIES[name])
    .replace(/\uE000(\d+)\uE001/g, (_, index) => kept[index]);
}

const replaceAll = (text, replacements) =>
  replacements.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text);
