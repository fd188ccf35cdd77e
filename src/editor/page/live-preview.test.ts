// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import {
  clearPreviewSearch,
  closePreview,
  finishPreviewDrawing,
  openPreview,
  previewBlocks,
  refreshPreview,
  showSearchInPreview,
} from "./live-preview";

/**
 * The preview reads this variable anew for each drawing, so a test changes the note by assigning
 * it and then refreshing.
 */
let text: string;
let pane: HTMLElement;

beforeEach(() => {
  pane = document.createElement("div");
  // Also sweeps out what an earlier test has added to the body, such as its view toggle.
  document.body.replaceChildren(pane);
});

afterEach(() => {
  closePreview();
  vi.useRealTimers();
});

/**
 * Finishes the drawing before it returns, so that a test can look at the pane without waiting.
 */
function show(markdown: string): void {
  text = markdown;
  const source = { readText: () => text, getNoteIndex: () => [], projectPath: null };
  openPreview(pane, { ...source, onRendered: () => {} });
  finishPreviewDrawing();
}

function refresh(): void {
  refreshPreview();
  finishPreviewDrawing();
}

const marked = () => Array.from(pane.querySelectorAll("mark"), (mark) => mark.textContent);

/**
 * Needs a preview that is already drawn. The fake clock is moved on by 200 ms so that marking
 * which waits for a timer has run; real timers come back only after the test.
 */
function search(pattern: string, options = {}): string[] {
  vi.useFakeTimers();
  const spec = { search: pattern, caseSensitive: false, regexp: false, wholeWord: false };
  showSearchInPreview({ ...spec, ...options });
  vi.advanceTimersByTime(200);
  return marked().map(String);
}

it("draws a short note at once on a busy machine, and once more for all libraries", async () => {
  let time = 0;
  // Every look at the clock costs a second, so any time limit for drawing seems used up at once.
  // The text must be there even so.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => (time += 1000));
  const onRendered = vi.fn();
  const readText = () => "Text $x$\n\n```js\nlet a;\n```";
  openPreview(pane, { readText, getNoteIndex: () => [], projectPath: null, onRendered });
  expect(pane.textContent).toContain("Text x");
  clock.mockRestore();
  await vi.waitFor(() => expect(pane.querySelector(".katex")).not.toBeNull());
  finishPreviewDrawing();
  expect(pane.querySelector(".hljs-keyword")).not.toBeNull();
  // One call for the first drawing and one with the libraries; a drawing each for formulas and
  // code would make three.
  expect(onRendered).toHaveBeenCalledTimes(2);
});

it("offers to start writing in an empty note", () => {
  show(" \n");
  const toggle = document.createElement("div");
  toggle.id = "viewToggle";
  toggle.innerHTML = `<button data-mode="editor"></button>`;
  // The toggle joins the page after the drawing, so the click has to find it by then.
  document.body.append(toggle);
  const opened = vi.fn();
  toggle.firstElementChild?.addEventListener("click", opened);
  pane.querySelector<HTMLElement>("#btnPreviewEmptyEdit")?.click();
  expect(opened).toHaveBeenCalledOnce();
});

// The cases change and lengthen the end, insert at the front, and cut off the end. "Eins" stays in
// all of them, so its element must survive.
it.each([
  ["Eins\n\n- [ ] Aufgabe\n\nVier\n\nFünf"],
  ["Null\n\nEins\n\n- [ ] Aufgabe\n\nDrei"],
  ["Eins"],
])("shows %j as if drawn anew, but leaves equal blocks alone", (changed) => {
  show("Eins\n\n- [ ] Aufgabe\n\nDrei");
  const kept = Array.from(pane.querySelectorAll("p")).find((p) => p.textContent === "Eins");
  const box = pane.querySelector("input");
  // Ticks only the element, while the text still says "[ ]". The refresh has to undo this although
  // the task itself hasn't changed.
  if (box) box.checked = true;
  text = changed;
  refresh();
  expect(kept && pane.contains(kept)).toBe(true);
  expect(pane.querySelector("input:checked")).toBeNull();
  const patched = pane.innerHTML;
  // With an empty pane the next refresh has nothing to keep, and so gives the HTML that the
  // patched one must equal. A ticked box wouldn't show in it, hence the separate check above.
  pane.replaceChildren();
  refresh();
  expect(patched).toBe(pane.innerHTML);
});

it("keeps sections open or closed by their titles, else by their places", () => {
  const section = (title: string) =>
    `<details><summary>${title}</summary>\n\nText\n\n</details>\n\n`;
  show(section("A") + section("B") + section("C"));
  const states = () =>
    Array.from(pane.querySelectorAll("details"), ({ open, textContent }) => [
      textContent?.trim().charAt(0),
      open,
    ]);
  for (const details of pane.querySelectorAll("details")) details.open = true;
  const second = pane.querySelectorAll("details")[1];
  if (second) second.open = false;
  // B stays closed although it moves from second to first place. D is a new title and takes over
  // the open state of C, which was third before.
  text = section("B") + section("A") + section("D");
  refresh();
  expect(states()).toEqual([
    ["B", false],
    ["A", true],
    ["D", true],
  ]);
});

// An umlaut counts as a letter: "ufer" is no whole word inside "Käufer", but "Öl" before a hyphen
// is one. A broken pattern such as "(" marks nothing instead of throwing.
it.each([
  ["1.5", {}, ["1.5"]],
  ["1.5", { regexp: true }, ["1.5", "1x5"]],
  ["WORT", {}, ["Wort", "Wort"]],
  ["wort", { caseSensitive: true }, []],
  ["wort", { wholeWord: true }, ["Wort"]],
  ["öl", { wholeWord: true }, ["Öl"]],
  ["ufer", { wholeWord: true }, []],
  ["(", { regexp: true }, []],
])("marks %s with %j as the editor does", (pattern, options, expected) => {
  show("1.5 und 1x5, Wort und Worte, Öl-Käufer");
  const before = pane.innerHTML;
  expect(search(pattern, options)).toEqual(expected);
  // The answer is true even where nothing was marked.
  expect(clearPreviewSearch()).toBe(true);
  expect(pane.innerHTML).toBe(before);
});

it("stops marking once a preview is full of matches", () => {
  // Each paragraph holds 700 × 2 = 1400 matches, 5600 in all. The expected 2800 are as many as two
  // whole paragraphs hold.
  show(`${"aa ".repeat(700)}\n\n`.repeat(4));
  expect(search("a")).toHaveLength(2800);
});

it("lets other work through while it draws a long note, and shows the newest text in the end", async () => {
  const long = (word: string) => `${word} *und* [[mehr]]\n\n`.repeat(500);
  text = long("Alt");
  const source = { readText: () => text, getNoteIndex: () => [], projectPath: null };
  openPreview(pane, { ...source, onRendered: () => {} });
  // Nothing is drawn yet when the text changes, and no call forces the drawing to its end; it must
  // get there by itself.
  expect(pane.textContent).toBe("");
  text = long("Neu");
  refreshPreview();
  await vi.waitFor(() => expect(pane.textContent).toContain("Neu"));
  // Each paragraph has one link, so a remainder of the old text or a half-drawn new one would
  // change the count.
  expect(pane.querySelectorAll(".wiki-link")).toHaveLength(500);
});

it("knows where the text stands also while it is drawn anew", async () => {
  // The paragraph inside a cell and the "<p>" in an attribute are traps: neither may be taken for
  // a block of its own.
  const html = '<table>\n<tr><td><p>a</p></td></tr>\n<tr title="<p>"><td>b</td></tr>\n</table>\n\n';
  const rest = `${html}| a |\n|---|\n| b |\n| c |\n\n${"Eins\nzwei\n\n".repeat(10)}`;
  show(`Alt\n\n${rest}`);
  const known = () => previewBlocks().blocks.map(({ line, element }) => [line, element.localName]);
  // Lines count from 0. Of the HTML table only the rows are known, at 3 and 4. The Markdown table
  // stands at 7 and its header row at 8, the line of the dashes. A "br" stands for the second line
  // of a paragraph.
  expect(known().slice(0, 10)).toEqual([
    [0, "p"],
    [3, "tr"],
    [4, "tr"],
    [7, "table"],
    [8, "tr"],
    [9, "tr"],
    [10, "tr"],
    [12, "p"],
    [13, "br"],
    [15, "p"],
  ]);
  const counts: number[] = [];
  // The observer runs between the steps of the drawing, so it sees the blocks while the pane is
  // being changed.
  new MutationObserver(() => counts.push(known().length)).observe(pane, {
    childList: true,
    subtree: true,
  });
  let time = 0;
  // Each look at the clock takes 5 ms, so a drawing that watches its time soon has to pause.
  const clock = vi.spyOn(performance, "now").mockImplementation(() => (time += 5));
  text = `Neu\n\n${rest}`;
  refreshPreview();
  await vi.waitFor(() => expect(pane.textContent).toContain("Neu"));
  clock.mockRestore();
  // A finished drawing has 1 + 2 + 4 + 10 × 2 = 27 blocks. At the first change just one may be
  // missing, as only the first paragraph differs.
  expect(counts[0]).toBe(26);
});
