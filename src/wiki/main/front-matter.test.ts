/*
 * Runs YAML texts through the front matter functions and compares the values or the exact text
 * that come back. Reading is checked value by value, with input that must be refused, and by
 * playing the quick reader against the full one on generated text. Written YAML is read again, and
 * changed YAML is compared as text or, where a complete rewrite is acceptable, by its values. The
 * tests share no state that changes, so their order doesn't matter.
 */
import { describe, expect, it } from "vitest";
import {
  changeFrontMatter,
  readAnyFrontMatter,
  readFrontMatter,
  writeFrontMatter,
} from "./front-matter";
import { readSimpleFrontMatter } from "./simple-front-matter";

describe("values", () => {
  // Spellings that a number would lose stay text: 1.10 would come back as 1.1 and 01067 as 1067.
  // The two long integers lie on either side of Number.MAX_SAFE_INTEGER, above which neighbouring
  // integers can become the same number.
  const cases: [string, unknown][] = [
    ["42", 42],
    ["-0017", "-0017"],
    ["+5", 5],
    ["1.5", 1.5],
    ["1.10", "1.10"],
    ["1.0", "1.0"],
    ["01067", "01067"],
    ["1e5", "1e5"],
    ["0x1F", "0x1F"],
    [".5", ".5"],
    ["2024-01-05", "2024-01-05"],
    ["9007199254740991", 9007199254740991],
    ["9007199254740992", "9007199254740992"],
    ["True", true],
    ["yes", "yes"],
    ["~", null],
    ["", null],
    ["'42'", "42"],
    ['"null"', "null"],
    ["!!int 5", "5"],
    ["!!timestamp 2024-01-05", "2024-01-05"],
    ["[a, 1, ~, 007]", ["a", 1, null, "007"]],
    ["{ a: 1, b: { c: 'x' } }", { a: 1, b: { c: "x" } }],
    ["|\n  one\n  two\n", "one\ntwo\n"],
  ];
  it.each(cases)("reads %j", (text, value) => {
    expect(readFrontMatter(`key: ${text}`)).toEqual({ key: value });
    expect(readAnyFrontMatter(`key: ${text}`)).toEqual({ key: value });
  });

  it("writes every value so that it reads the same again", () => {
    // Unquoted, each of these is a number, date, boolean or null to some YAML reader; 12:30, for
    // example, is a base-60 number in YAML 1.1.
    const texts = ["01067", "1.10", "2024-01-05", "yes", "no", "null", "~", "1e5", "12:30", "0o7"];
    const odd = [
      "",
      " a ",
      "a: b",
      "a #b",
      "- a",
      "#a",
      "'",
      '"',
      "@a",
      "*a",
      "a\nb\n",
      "\t",
      "{{x}}",
    ];
    const record = {
      texts: [...texts, ...odd, "x".repeat(300)],
      values: { number: 5, decimal: -1.5, yes: true, nothing: null, "007": [[{ a: [] }]] },
      __proto: "x",
    };
    const yaml = writeFrontMatter(record);
    expect(readFrontMatter(yaml)).toEqual(record);
    for (const text of texts) expect(yaml).toMatch(new RegExp(`- ["']${text}["']\n`));
  });

  it("keeps keys that other objects have by themselves", () => {
    // Plain assignment to `__proto__` would leave no entry behind. The result is sorted because
    // objects list integer-like keys such as 2024 first.
    const read = readFrontMatter("__proto__: 1\nconstructor: 2\n2024: x\n'': y") ?? {};
    expect(Object.entries(read).sort()).toEqual([
      ["", "y"],
      ["2024", "x"],
      ["__proto__", 1],
      ["constructor", 2],
    ]);
  });
});

describe("broken and hostile front matter", () => {
  const repeated = ["a: &a [x, x, x, x, x, x, x, x, x, x]"];
  for (const [index, name] of [..."bcdefghij"].entries()) {
    // Each list names the previous one ten times, so a holds 10 values, b 100 and j ten billion.
    // The reader gives up while expanding d, when its count passes 10,000.
    const inner = `*${"abcdefghi"[index]}, `;
    repeated.push(`${name}: &${name} [${inner.repeat(10)}]`);
  }
  // The nested texts stay below the length limit, so the depth check has to stop them. The last
  // text has 200,005 characters, just over the 200,000 allowed.
  it.each([
    ["a duplicate key", "a: 1\na: 2"],
    ["bad indentation", "a: 1\n  b: 2"],
    ["a circular alias", "a: &x\n  b: *x"],
    ["exploding aliases", repeated.join("\n")],
    ["endless nesting", `a: ${"[".repeat(20_000)}`],
    ["nested lists", "- ".repeat(20_000)],
    ["what would take seconds", `a: [${"b,".repeat(100_000)}]`],
  ])("refuses %s", (_name, yaml) => {
    expect(() => readFrontMatter(yaml)).toThrow();
  });

  it("copies what an alias names", () => {
    expect(readFrontMatter("a: &x [1]\nb: *x")).toEqual({ a: [1], b: [1] });
  });

  it.each(["just a sentence", "- a\n- b", "42"])("knows that %j is no mapping", (yaml) => {
    expect(readFrontMatter(yaml)).toBeUndefined();
  });
});

it("reads simple front matter exactly as the full reader does", () => {
  const pieces = [
    ..."a b1 ä 5 - : # , [ ] ' \" \\ & * ! | > % @ ~ ? . { } 📚".split(" "),
    " ",
    "  ",
    "\n",
    "\n",
    "\na: ",
    "\nkey: ",
    "\nkey:\n  b: ",
    "\n  c: ",
    "\n  - ",
    "\n- ",
    "-b",
    "<",
    "null",
    "true",
    "1.5",
    "007",
    "\u00a0",
    "\r\n",
    "\t",
    "[a, b]",
    "'x'",
    '"y"',
    "\u2028",
    "\ufeff",
    "\n\n",
    "---",
    "...",
  ];
  let seed = 7;
  const random = (limit: number) => {
    // The fixed start makes each run generate the same texts, so a failure can be repeated. The
    // first step gives 7 * 48271 = 337897, and products stay below 2^53, hence exact.
    seed = (seed * 48271) % 2147483647;
    return seed % limit;
  };
  let simple = 0;
  for (let round = 0; round < 6000; round += 1) {
    let yaml = "title: ";
    for (let count = random(7); count >= 0; count -= 1) yaml += pieces[random(pieces.length)];
    const fast = readSimpleFrontMatter(yaml);
    // The quick reader answers undefined for what it leaves to the full one, so there is nothing
    // to compare.
    if (fast === undefined) continue;
    simple += 1;
    expect({ yaml, value: fast }).toEqual({ yaml, value: readAnyFrontMatter(yaml) });
  }
  // Without this, a quick reader that gave up on everything would pass.
  expect(simple).toBeGreaterThan(500);
});

describe("changing entries", () => {
  const yaml = `# about
title:   "Plan"   # mine
plz: 01067
v: 1.10

"d": 2024-01-05
empty:
tags: [b,  a]
nested:
    deep:  {x: 1}   # inner
list:
- 007
text: |
  one

  two
last: yes
`;
  const read = (text: string) => readFrontMatter(text) ?? {};

  it("leaves all other lines alone", () => {
    const after = { ...read(yaml), title: "Neu: 2", tags: ["b", "a, c"], pinned: true };
    const changed = changeFrontMatter(yaml, read(yaml), after);
    expect(changed).toBe(
      yaml
        .replace('title:   "Plan"   # mine', 'title: "Neu: 2" # mine')
        .replace("[b,  a]", '[b, "a, c"]')
        .concat("pinned: true\n"),
    );
  });

  it("removes an entry with all its lines", () => {
    // The rest pattern drops three entries, among them a block text whose blank line has to go
    // with it.
    const { nested, text, last, ...after } = read(yaml);
    const changed = changeFrontMatter(yaml, read(yaml), after);
    expect(changed).toBe(`${yaml.slice(0, yaml.indexOf("nested"))}list:\n- 007\n`);
  });

  // Only values are compared, because line edits can fail here and the whole YAML is then written
  // anew. Removing a, for instance, would leave *x without its anchor.
  it.each([
    ["an anchor that another entry needs", "a: &x [1]\nb: *x\n", { b: [1], c: 2 }],
    ["entries on one line", "{a: 1, b: 2}\n", { b: 2, c: "yes" }],
    ["indented entries", "  a: 1\n  b: 2\n", { a: 1, b: 3, c: 4 }],
    ["no entry yet", "# only a comment", { a: 1 }],
    ["an end marker", "a: 1\n...\n", { a: 1, b: 2 }],
    ["an empty value with a comment", "a: # why\nb: 1", { a: 5, b: 1, c: null }],
  ])("gives the right values with %s", (_name, before, after) => {
    expect(read(changeFrontMatter(before, read(before), after))).toEqual(after);
  });

  it("keeps the line breaks of the file", () => {
    const changed = changeFrontMatter("a: 1\r\nb: 2\r\n", { a: 1, b: 2 }, { a: 3, b: 2, c: 4 });
    expect(changed).toBe("a: 3\r\nb: 2\r\nc: 4\r\n");
  });
});
