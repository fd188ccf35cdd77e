// An answer as it is shown: the usual simple formatting, built from text alone. Markup in it stays text.

const FENCE = /^\s*(`{3,}|~{3,})/;
/**
 * Closing hashes fall away: `## Plan ##` gives `Plan`. The level isn't captured, so `DRAWINGS`
 * makes an `h3` of each heading.
 */
const HEADING = /^\s{0,3}#{1,6}\s+(.*?)\s*#*$/;
/**
 * Gives indent, number and text. The `s` flag matters: `readBlocks` joins continued lines into an
 * entry with a line break, and without the flag `drawEntry` would get null for such an entry.
 */
const ENTRY = /^(\s*)(?:[-*+]|(\d{1,9})[.)])\s+(.*)$/s;
const ROW = /^\s*\|(.*)\|\s*$/;
const ROW_LINE = /^[\s|:-]+$/;
/**
 * The back reference asks for the same mark three times. `- - -` also fits `ENTRY`, so
 * `readBlocks` has to test for a rule first.
 */
const RULE = /^\s*([-*_])(?:\s*\1){2,}\s*$/;
/**
 * The groups are code, strong, emphasis, label and address, in the order in which `drawInline`
 * unpacks them. A star right after a letter or digit opens no emphasis, so `2*3*4` stays as it is.
 */
const INLINE =
  /`([^`]+)`|\*\*(?=\S)(.+?)(?<=\S)\*\*|(?<![\w*])\*(?=[^\s*])([^*]+)(?<=\S)\*(?!\w)|\[([^[\]]+)\]\((https?:[^()\s]+)\)/g;

/** The blocks of a text: code, rows of a table, entries of a list, headings, rules and paragraphs. */
function readBlocks(markdown) {
  const blocks = [];
  // The mark that opened the code block, empty outside of one. Without a closing mark the rest of
  // the text counts as code, as happens while an answer is still arriving.
  let fence = "";
  // Whether a following line of the same kind may still join the last block.
  let isOpen = false;
  const add = (kind, line) => {
    const last = blocks.at(-1);
    if (isOpen && last.kind === kind) last.lines.push(line);
    else blocks.push({ kind, lines: [line] });
    isOpen = true;
  };
  for (const line of markdown.split(/\r?\n/)) {
    const [, mark = ""] = FENCE.exec(line) ?? [];
    if (fence) {
      // A closing mark is at least as long as the opening one and stands alone: after three
      // backticks, four close the block, but three followed by `js` are a line of code.
      if (mark.startsWith(fence) && line.trim() === mark) fence = "";
      else blocks.at(-1).lines.push(line);
    } else if (mark) {
      fence = mark;
      isOpen = false;
      blocks.push({ kind: "code", lines: [] });
    } else if (line.trim() === "") {
      // Entries of a list may stand apart.
      isOpen = blocks.at(-1)?.kind === "list";
    } else if (RULE.test(line)) {
      isOpen = false;
      blocks.push({ kind: "rule", lines: [] });
    } else if (HEADING.test(line)) {
      isOpen = false;
      add("heading", HEADING.exec(line)[1]);
      isOpen = false;
    } else if (ROW.test(line)) add("table", line);
    else if (ENTRY.test(line)) add("list", line);
    else if (isOpen && blocks.at(-1).kind === "list" && /^\s/.test(line)) {
      // An indented line belongs to the entry before it. It is joined to that string, so that
      // `lines` keeps one item for each entry.
      const { lines } = blocks.at(-1);
      lines.push(`${lines.pop()}\n${line.trim()}`);
    } else add("text", line);
  }
  return blocks;
}

const DRAWINGS = {
  code: (lines) => make("pre", { tabIndex: 0 }, lines.join("\n")),
  rule: () => make("hr"),
  heading: (lines) => make("h3", {}, ...drawInline(lines[0])),
  text: (lines) => make("p", {}, ...drawInline(lines.join("\n"))),
  list: (lines) => make("ol", {}, ...lines.map(drawEntry)),
  table(lines) {
    // Without the line of dashes, the first row left is index 0 and becomes the head.
    const rows = lines.filter((line) => !ROW_LINE.test(line));
    const drawRow = (line, index) =>
      make(
        "tr",
        {},
        ...ROW.exec(line)[1]
          .split("|")
          .map((cell) => make(index === 0 ? "th" : "td", {}, ...drawInline(cell.trim()))),
      );
    return make(
      "div",
      { className: "table", tabIndex: 0 },
      make("table", {}, ...rows.map(drawRow)),
    );
  },
};

function drawEntry(line) {
  const [, space, number, text] = ENTRY.exec(line);
  const entry = make("li", { className: number ? "" : "point" }, ...drawInline(text));
  // Keeps the written number, so a list that goes on with `3.` after a paragraph doesn't start at
  // 1 again.
  if (number) entry.value = Number(number);
  // Nesting is shown by margin alone: 4 spaces give 24px, and from 12 on it stays at 72px.
  entry.style.marginInlineStart = `${Math.min(space.length, 12) * 6}px`;
  return entry;
}

function drawInline(text) {
  const parts = [];
  let end = 0;
  for (const match of text.matchAll(INLINE)) {
    const [whole, code, strong, emphasis, label, address] = match;
    parts.push(text.slice(end, match.index));
    end = match.index + whole.length;
    if (code) parts.push(make("code", {}, code));
    else if (strong) parts.push(make("strong", {}, ...drawInline(strong)));
    else if (emphasis) parts.push(make("em", {}, ...drawInline(emphasis)));
    else parts.push(label === address ? address : `${label} (${address})`);
  }
  return [...parts, text.slice(end)];
}

/** Only blocks that changed are drawn anew, so that text can be selected while more arrives. */
function drawAnswer(element, markdown) {
  const blocks = readBlocks(markdown);
  for (const [index, { kind, lines }] of blocks.entries()) {
    // Kept as a property on the drawn element and compared on the next call. An element without
    // it, such as the waiting text that `drawMessage` appends, is replaced by the block of its
    // index.
    const source = JSON.stringify([kind, lines]);
    const drawn = element.children[index];
    if (drawn?.source === source) continue;
    const block = Object.assign(DRAWINGS[kind](lines), { source });
    if (drawn) drawn.replaceWith(block);
    else element.append(block);
  }
  while (element.children.length > blocks.length) element.lastChild.remove();
}
