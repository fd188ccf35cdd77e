// @vitest-environment jsdom

import { beforeAll, describe, expect, it } from "vitest";
import { processorTime } from "../../../../tests/processor-time";
import { updateTaskCheckboxInMarkdown } from "../../common/installment-calc";
import { setNthImageWidthInMarkdown } from "../../common/markdown-images";
import { parseMarkdownTables, replaceNthTableInMarkdown } from "../../common/markdown-tables";
import { loadPreviewLibraries } from "./lazy-library";
import { type PreviewOptions, renderPreview } from "./render-preview";

// The tests look at colours and typeset formulas right after one call, so the libraries must be
// there before the first of them.
beforeAll(loadPreviewLibraries);

/**
 * Parses the markup as a page would and returns its outermost element, so selectors with `:scope
 * >` see the top level of the note.
 */
function show(markdown: string, options?: PreviewOptions): HTMLElement {
  const page = document.createElement("div");
  page.innerHTML = renderPreview(markdown, options);
  return page.firstElementChild as HTMLElement;
}

/**
 * The texts come in document order, which lets a test check content, count and order in one
 * comparison.
 */
function texts(root: Element, selector: string): (string | null)[] {
  return Array.from(root.querySelectorAll(selector), (element) => element.textContent);
}

describe("code in the preview", () => {
  // Each row gives a name, the source and the exact text of the code. Links, formulas and boards
  // are recognised outside of code only, and even text that looks like an internal placeholder
  // must come through unchanged.
  it.each([
    ["inline code", "``[[A]] ` $x$``", "[[A]] ` $x$"],
    ["code over two lines", "`[[A]]\n$x$`", "[[A]] $x$"],
    ["a block that is not closed", "```\n[[A]] $x$\n> [!tip] t\n> b", "[[A]] $x$\n> [!tip] t\n> b"],
    ["indented code", "    [[A]] $x$ @@VRELKAWIKI_0123", "[[A]] $x$ @@VRELKAWIKI_0123"],
    ["HTML code", "<code>[[A]]</code>", "[[A]]"],
    ["code in a callout", "> [!tip]\n> ```\n> [[A]]\n> ```", "[[A]]"],
    ["a block in another", "~~~\n```kanban\n- [ ] a\n```\n~~~", "```kanban\n- [ ] a\n```"],
  ])("shows %s as it was written", (_name, markdown, code) => {
    const preview = show(markdown);
    // The list has one entry, so a second code element fails the test as well as a wrong text.
    expect(texts(preview, "code")).toEqual([code]);
    expect(preview.querySelectorAll(".wiki-link, .katex, .kanban-board")).toHaveLength(0);
  });

  // Only the first word after the fence names the language: "js x" is labelled "js". The button
  // must directly follow that label, as the `+` in the selector demands.
  it("colours code and offers to copy it", () => {
    const block = show("```js x\nconst a = 1;\n```").querySelector(".code-block");
    expect(block?.querySelector(".hljs-keyword")?.textContent).toBe("const");
    expect(block?.querySelector(".lang + .copy-btn")?.ariaLabel).toBe("Code kopieren (js)");
  });
});

// Each text opens something that could swallow the rest of the note: an element, a comment, an
// attribute or a processing instruction.
it.each([
  "Das Tag <code> zeigt.",
  "Das Tag <title> zeigt.",
  "<code>",
  "Das Tag <pre> zeigt.",
  "<!-- offen",
  "<div>\nText <!-- offen\n</div>",
  "- <!-- offen\n- Punkt",
  "<div>\n<title>\n</div>",
  '<div title="',
  "<?php echo 1;",
])("goes on after %j, which is never closed", (text) => {
  // One plain task and one on a board follow the open markup. Both must still become checkboxes
  // with their own label and state.
  const preview = show(`${text}\n\n- [ ] a\n\n\`\`\`kanban\n- [x] b\n\`\`\``);
  const boxes = Array.from(preview.querySelectorAll("input"), (box) => [
    box.ariaLabel,
    box.checked,
  ]);
  expect(boxes).toEqual([
    ["a", false],
    ["b", true],
  ]);
  // Placeholders begin with these signs, so one that was never replaced would show up here.
  expect(preview.textContent).not.toContain("@@");
});

// Every case repeats one construct very often, such as 120,000 opening brackets or a log of
// 300,000 characters. The last word must still arrive, which shows that the time wasn't saved by
// dropping text.
it.each([
  ["brackets", "[[".repeat(60_000)],
  ["comments", `a ${"<!-- ".repeat(40_000)}`],
  ["quotes", `${"> ".repeat(5000)}a`],
  ["a log", `\`\`\`\n${"let x = a + 1;\n".repeat(20_000)}\`\`\``],
])("draws %s at once, however many a note holds", (_name, markdown) => {
  const draw = () => expect(renderPreview(`${markdown}\n\nEnde`)).toContain("Ende");
  expect(processorTime(draw)).toBeLessThan(4000);
});

// The address has 400,000 characters of data. As code it stays whole, as a picture it loses its
// `src`, and the edit of the width must still find its end in the source.
it("leaves a picture that is written as text out of the way, and its source whole", () => {
  const address = `data:image/png;base64,${"iVBORw0K".repeat(50_000)}`;
  const preview = show(`a ![b](${address}) \`${address}\``);
  // Comparing first and expecting `true` keeps a failure from printing both long texts.
  expect(preview.querySelector("code")?.textContent === address).toBe(true);
  expect(preview.querySelector("img")?.hasAttribute("src")).toBe(false);
  const sized = setNthImageWidthInMarkdown(`![b](${address})`, 0, 50);
  expect(sized === `![b](${address} "width:50%")`).toBe(true);
});

it("lets an endless word end its lines, and shows it whole", () => {
  // A rose and a letter are two code points but three UTF-16 units. The 4000 code points get a
  // break after 1000, 2000 and 3000, and none at the end, where nothing follows. Counting units
  // would give more breaks and could cut a rose in half.
  const word = "🌹a".repeat(2000);
  const preview = show(`Vor ${word} nach`);
  expect(preview.querySelectorAll("wbr")).toHaveLength(3);
  expect(preview.textContent.trim() === `Vor ${word} nach`).toBe(true);
});

describe("links, formulas and marks", () => {
  // Case and outer spaces don't matter for a title. Both notes of the index fold to the same one,
  // and the first wins.
  it("resolves links between notes by their folded title", () => {
    const noteIndex = [
      { title: "Über uns", relPath: "a/b/one.md" },
      { title: "über uns ", relPath: "a/b/two.md" },
    ];
    // The bar inside the link must not split the table cell. The second link stands in a
    // highlight, so its anchor has to end up inside the `mark` element.
    const preview = show("| x |\n| - |\n| [[ ÜBER uns | wir ]] |\n\n==[[Neu]]==", { noteIndex });
    const [known, missing] = preview.querySelectorAll<HTMLElement>("a.wiki-link");
    expect(known?.dataset.wikilinkTarget).toBe("a/b/one.md");
    expect(known?.textContent).toBe("wir");
    expect(missing?.dataset.wikilinkCreate).toBe("Neu");
    expect(missing?.parentElement?.tagName).toBe("MARK");
  });

  // A footnote has the form of a link definition, and as such its line would vanish. It stays as
  // text, while the true definition of "b" still makes a link.
  it("shows footnotes, also those of one word", () => {
    const preview = show("Satz.[^1] [a][b]\n\n[^1]: Ebd.\n[b]: https://a.de");
    expect(texts(preview, "p")).toEqual(["Satz.[^1] a", "[^1]: Ebd."]);
    expect(texts(preview, "a")).toEqual(["a"]);
  });

  it("keeps dollar signs that are money or replacement patterns", () => {
    // "$&", "$1" and "$$" have a meaning in the replacement string of `String.replace`. Text that
    // is put back in that way would change, so it must be inserted literally.
    expect(texts(show("5 $ und 10 $\n\n$5 und $6\n\n$5 \\$a\n\n\\$a$, $& $1 $$"), "p")).toEqual([
      "5 $ und 10 $",
      "$5 und $6",
      "$5 $a",
      "$a$, $& $1 $$",
    ]);
    const preview = show("```kanban $&\n- [ ] $1 $`\n```\n\n> $$\n> a > b\n> $$");
    expect(texts(preview, ".diagramm-title, .kanban-card-text")).toEqual(["$&", "$1 $`"]);
    // The marks of the quote are taken off each line of the formula, but the ">" within it belongs
    // to it.
    expect(preview.querySelector(".math-a11y")?.ariaLabel).toBe("a > b");
    // The double dollar signs before and after these 500 paragraphs must not pair up; the count of
    // `em` elements shows that the paragraphs were read as text.
    const text = "Ein *Satz*.\n\n".repeat(500);
    // This gap marks the limit of a formula: with "c" there are 5000 characters between the dollar
    // signs, which still works, with "b" there are 5001, which stays text.
    const gap = " ".repeat(4998);
    const long = show(`5 $$\n\n${text}7 $$, $$a$$, $b ${gap}b$, $c${gap}c$`);
    expect(long.querySelectorAll("em")).toHaveLength(500);
    // The first letter is enough to tell which formulas were recognised.
    const formulas = Array.from(long.querySelectorAll(".math-a11y"), (one) => one.ariaLabel?.[0]);
    expect(formulas).toEqual(["a", "c"]);
  });

  it("tells formulas from the dollar signs of a link and from the rows of a table", () => {
    // One dollar sign is in the text of the link and one in its address, so pairing them would
    // destroy the link. The block formula follows the table without an empty line and must end it,
    // and the last formula has the form of a link.
    const preview = show("[5 $a](https://a.de/$b)\n\n| a |\n|-|\n| 1 |\n$$\nx\n$$\nText $f[1](y)$");
    expect(preview.querySelector("a")?.getAttribute("href")).toBe("https://a.de/$b");
    expect(texts(preview, "td")).toEqual(["1"]);
    const formulas = Array.from(
      preview.querySelectorAll(".math-a11y"),
      (formula) => formula.ariaLabel,
    );
    expect(formulas).toEqual(["x", "f[1](y)"]);
  });

  // The sanitiser drops the whole class attribute if one name in it is foreign, so "callout
  // overlay" loses both. Callouts and boards drawn from Markdown keep theirs.
  it("lets no markup dress up as the application", () => {
    const preview = show(
      '<div class="lock-screen">a</div>\n\n<p class="callout overlay">b</p>\n\n> [!tip] c\n\n```kanban\n- [x] d\n```',
    );
    expect(preview.querySelector(".lock-screen, .overlay")).toBeNull();
    expect(texts(preview, ".callout.tip, .kanban-card.checked")).toEqual(["c", "d"]);
  });

  it("lets through no markup that acts", () => {
    const preview = show(
      '<p style="x" onclick="x" data-task-index="1" id="a">t</p><script>x</script>\n\n[m](mailto:a@b.de) [j](javascript:x) <ol start="3"><li>i</li></ol> [w](https://a.de)',
    );
    // Not one of the four attributes may survive, neither the handler nor the number that would
    // pass for a real task.
    expect(preview.querySelector("p")?.attributes).toHaveLength(0);
    expect(preview.querySelector("script")).toBeNull();
    expect(preview.querySelector("ol")?.getAttribute("start")).toBe("3");
    // A link that isn't to a web address keeps its text and its element but loses `href`, hence
    // the two nulls.
    const links = Array.from(preview.querySelectorAll("a"), (link) => link.getAttribute("href"));
    expect(links).toEqual([null, null, "https://a.de"]);
  });
});

describe("pictures", () => {
  // The space and the final slash are intended: the first must be encoded in addresses, the second
  // must not be doubled.
  const options = { projectPath: "/home/u/mein wiki/" };

  // A null means that the picture is left without `src`. The name with "../" fails for its slash,
  // and the `file:` address with ".." lies outside the folder once it is resolved.
  it.each([
    ["attachment:m%C3%BCll.png", "attachments/m%C3%BCll.png"],
    ["attachment:../x.png", null],
    ["file:///home/u/mein%20wiki/.attachments/a.png", "attachments/a.png"],
    ["file:///home/u/mein%20wiki/.attachments/../../a.png", null],
    ["data:image/png;base64,AA", null],
    ["https://a.de/b.png", "https://a.de/b.png"],
  ])("gives the source %j the address %j", (source, address) => {
    const image = show(`<img src="${source}">`, options).querySelector(".img-size-wrap > img");
    expect(image?.getAttribute("src")).toBe(address);
  });

  // The icon takes no number, so the inbox picture is 0 and the sized one is 1.
  it("shows icons, inbox images and widths", () => {
    const preview = show(
      '![i](icon:docs/file) ![n](incoming-image:7) ![w](https://a.de/b.png "width:50%")',
    );
    const [icon, inbox, sized] = preview.querySelectorAll("img");
    expect(icon?.getAttribute("src")).toBe("assets/icon-library/docs/file.svg");
    expect(inbox?.dataset.incomingImageMarker).toBe("incoming-image:7");
    expect(sized?.style.width).toBe("50%");
    expect(sized?.parentElement?.dataset.imgIndex).toBe("1");
  });

  // The first picture gets no buttons, yet it counts, and the second must not slip into its
  // number.
  it("offers no widths for a picture whose address stands elsewhere", () => {
    const preview = show("![a][1] ![b](https://a.de/b.png)\n\n[1]: https://a.de/a.png");
    const wrappers = Array.from(preview.querySelectorAll("[data-img-index]"), (wrapper) =>
      texts(wrapper, "button").join(),
    );
    expect(wrappers).toEqual(["", "25%,50%,75%,100%"]);
  });

  it("names the files themselves in markup for a file of its own", () => {
    // The markup itself is searched, since this is what gets written to the file.
    const html = renderPreview("![a](attachment:a.png)", { ...options, standalone: true });
    expect(html).toContain('src="file:///home/u/mein%20wiki/.attachments/a.png"');
  });
});

describe("blocks", () => {
  it("holds a long note together although it is converted in pieces", () => {
    // Nine paragraphs of 2000 characters each, used twice, make a note long enough to be cut.
    const paragraphs = `${"Wort ".repeat(400)}\n\n`.repeat(9);
    const section = `<details><summary>A</summary>\n\n${paragraphs}</details>`;
    const preview = show(`${paragraphs}${section}\n\n[Ende][1]\n\n[1]: https://example.org`);
    // Nine paragraphs must lie in the `details` element, although it is opened and closed far
    // apart, and the tenth at the top level is the one with the link, whose definition comes last.
    expect(preview.querySelectorAll("details > p")).toHaveLength(9);
    expect(preview.querySelectorAll(":scope > p")).toHaveLength(10);
    expect(preview.querySelector("a")?.href).toBe("https://example.org/");
  });

  // The sums come from the items, not from the line "Gesamt: 1 €": 100 paid and 300 open give 400,
  // so 25% is paid.
  it("draws a sum checklist", () => {
    const preview = show(
      "text\n```summen-checkliste\n**Reise**\n- [x] Miete (100,00 €)\n- [ ] Rate 300 €\nGesamt: 1 €\n```",
    );
    expect(texts(preview, ".sum-card-title, .sum-card-badge, .sum-kpi-val")).toEqual([
      "ΣReise",
      "25% bezahlt",
      "100,00 €",
      "300,00 €",
      "400,00 €",
    ]);
    // A price in brackets is taken out of the description, one without brackets stays in it.
    expect(texts(preview, ".sum-item-desc, .sum-item-price")).toEqual([
      "Miete",
      "100,00 €",
      "Rate 300 €",
      "300,00 €",
    ]);
    expect(preview.querySelector<HTMLElement>(".sum-progress-fill")?.style.width).toBe("25%");
  });

  // Cards before the first heading get a column of their own, and headings of both levels start a
  // new one. The numbered item isn't a card, or a fourth entry would appear among the buttons.
  it("draws boards with buttons to the neighbouring columns", () => {
    const preview = show("```kanban\n- [ ] a\n## B\n- [x] b\n# C\n- [ ] c\n1. [ ] d\n```");
    expect(texts(preview, ".kanban-column-title")).toEqual(["Aufgaben", "B", "C"]);
    const buttons = Array.from(preview.querySelectorAll(".kanban-card"), (card) =>
      texts(card, "button").join(""),
    );
    expect(buttons).toEqual(["▶", "◀▶", "◀"]);
  });

  // Sizes are shares of the maximum: 30 of 90 gives 33, and 1250.50 of 1800 gives 69. With a
  // maximum of 50, the 80 is cut to 100 and -3 is raised to 0. Percentages are measured against
  // 100, so 4.5 is drawn as 5.
  it.each([
    ["balkendiagramm", "a: 30\nb: 60\nc: 90", "33 yellow, 67 orange, 100 red", "Max: 90"],
    ["balkendiagramm max: 50", "Team A: 80 Std (blau)\nb: -3", "100 blue, 0 green", "Max: 50 Std"],
    [
      "saeulen",
      "a: 900 €\nb: 1.250,50 €\nc: 1 800 €",
      "50 yellow, 69 orange, 100 red",
      "Max: 1800 €",
    ],
    ["saeulen T", "sort: absteigend\na: 4,5%\nb: 40 %", "40 yellow, 5 green", "Max: 100%"],
  ])("draws the chart %j", (fence, lines, bars, maximum) => {
    const preview = show(`\`\`\`${fence}\n${lines}\n\`\`\``);
    const drawn = Array.from(preview.querySelectorAll<HTMLElement>("[class*=color-]"), (bar) => {
      // Horizontal bars carry their size as width, columns as height; the other one is empty.
      const size = Number.parseInt(bar.style.width || bar.style.height, 10);
      return `${size} ${/color-(\w+)/.exec(bar.className)?.[1]}`;
    });
    expect(drawn.join(", ")).toBe(bars);
    expect(texts(preview, ".diagramm-badge")).toEqual([maximum]);
  });

  // Both kinds of arrow separate nodes, and the square brackets around a name are not shown.
  it("draws flow diagrams", () => {
    const preview = show("```diagramm\nTitel: T\nA -> [B] → C\n```");
    expect(texts(preview, ".diagramm-title, .diagramm-node")).toEqual(["T", "A", "B", "C"]);
  });
});

// Each document holds places where a reader of single lines would count other elements.
const DOCUMENTS = [
  "- [ ] a\n```kanban\n- [ ] b\n## C\n- [x] c\n```\n```summen-checkliste\n- [ ] d 5 €\n1. [ ] no\n```\n- [x] e",
  "<!--\n```kanban\n- [ ] no\n```\n- [ ] no\n-->\n\n<div>\n- [ ] no\n</div>\n\n- [ ] a\n  1. [x] b\n\n      - [ ] code",
  "> - [ ] a\nlazy\n> > - [x] b\n\n> [!tip] t\n> text\n> - [ ] c\n> ```\n> - [ ] no\n> ```\n\n- [ ] d",
  "text\n2. [ ] no\n- [ ]\n- [x]no\n- [x] a $$x\ny$$\n- [ ] b\n```kanban\n- [ ] no",
  '![a](b.png) `![a](b.png)` \\![a](b.png) ![a](b.png "t")\n> <!-- ![a](b.png) --> ![a](b.png)\n\n![no][ref] ![a](<b c.png>)',
  '<p align="center"><img src="a.png" title=\'t\'></p>\n\n<img src="b.png" alt="B"> ![i](icon:docs/x) ![c](c.png)',
  "| a | b |\n|-|-|\n| [[x|y]] | ![p](q.png) |\nno bar\n```\n| no |\n|-|\n```\n- c | d\n  -|-\n\n<table></table>\n\n| e |\n|-|",
  "- a \n\n# b\n\n- [ ] c\n- [ ] d\n- e \n\n| f | g |\n|-|-|\n| h | i |\n\nno row",
  "| a | b |\n|-|-|\n| 1 | 2 |\n$$\nx\n$$\n\n> | c |\n> |-|\n> | 3 |\n> $$y$$\n> - [ ] d",
  '<div>\n<!-- <img src="a.png">\n<table></table>\n</div>\n\n- [ ]\n- [ ] a\n\n<!-- ![b](b.png)\n\n| c |\n|-|\n\n- [ ] d',
];

describe("elements of the preview in the source", () => {
  it.each(DOCUMENTS)("are the ones that a reader meant in %j", (markdown) => {
    // Reduces a preview to what edits refer to by number: the state of each checkbox, the width of
    // each numbered picture and the first header of each table. A table without header cells is
    // listed as "html".
    const read = (text: string) => {
      const preview = show(text);
      return {
        tasks: Array.from(preview.querySelectorAll("input"), (box) => String(box.checked)),
        widths: Array.from(
          preview.querySelectorAll<HTMLElement>("[data-img-index] img"),
          (image) => image.style.width,
        ),
        tables: Array.from(
          preview.querySelectorAll("table"),
          (table) => table.querySelector("th")?.textContent ?? "html",
        ),
      };
    };
    const before = read(markdown);
    // Ticks each box in the source by its number in the preview and draws the result anew.
    // Comparing everything shows that the right box changed and that no other element changed,
    // appeared or vanished.
    before.tasks.forEach((checked, index) => {
      const text = updateTaskCheckboxInMarkdown(markdown, index, checked === "false");
      const opposite = String(checked === "false");
      expect(read(text)).toEqual({ ...before, tasks: before.tasks.with(index, opposite) });
    });
    before.widths.forEach((_width, index) => {
      const text = setNthImageWidthInMarkdown(markdown, index, 50);
      expect(read(text)).toEqual({ ...before, widths: before.widths.with(index, "50%") });
    });
    const tables = parseMarkdownTables(markdown);
    // The parser must also count the tables written in HTML, or every table after one would be
    // addressed by a wrong number.
    expect(tables).toHaveLength(before.tables.length);
    tables.forEach((table, index) => {
      // An HTML table keeps its place in the count but isn't rewritten here.
      if (table.html) return;
      const headers = table.headers.with(0, "new");
      const text = replaceNthTableInMarkdown(markdown, index, { ...table, headers });
      expect(read(text)).toEqual({ ...before, tables: before.tables.with(index, "new") });
    });
  });
});
