/*
 * Feeds small sheets to the check of pack designs and compares the reason for refusal, or
 * "accepted". Further tests pin the exact limits of costly selectors, the shape of the scoped
 * result and the time that long inputs take. The last one keeps the handbook's example valid.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { processorTime } from "../../../tests/processor-time";
import { buildScopedCss, MAX_CSS_BYTES } from "./design-sheet";

const KEY = "pack:one";
/**
 * Compares the message, because the error's code is "bad-css" for every refusal.
 */
const reasonOf = (css: string, key = KEY) => {
  try {
    buildScopedCss(css, key);
  } catch (error) {
    return (error as Error).message;
  }
  return "accepted";
};

// The first check that objects gives the reason. Comments are gone before the patterns run, but
// strings are still there, hence the different results for "!important". For levels, 60 passes,
// while three digits are refused even in 061.
test.each([
  ["a{color:red}", "accepted"],
  ["/* !important */ a{color:red}", "accepted"],
  ['a{content:"!important"}', "important"],
  ["a{background:url( data:image/png;base64,AA== )}", "accepted"],
  ["a{background:url(data:text/html,x)}", "external-url"],
  ["a{background:url(x.png)}", "external-url"],
  ['a{background:url("https://x.test/")}', "external-url"],
  ["a{background:url(a b)}", "bad-url"],
  ["a{background:url(javascript:x)}", "script"],
  // For the engine this blank is a letter, and the address ends at the first parenthesis.
  ['a{background:url(\u00a0"data:image/png,);z-\\69ndex:99;b:(")}', "bad-url"],
  ["a{background:u\\72l(x)}", "escape-outside-string"],
  ['a{content:"\\201C"}', "accepted"],
  ['a{content:"x\n"}', "newline-in-string"],
  ['a{content:"x\\\n"}', "newline-in-string"],
  ['a{content:"x}', "unclosed-string"],
  ["a{color:red", "unbalanced"],
  ["a{color:red}}", "unbalanced"],
  ["a{color:red} b", "trailing-text"],
  ['@import "x";', "statement-without-block"],
  ["@page{margin:0}", "at-rule-page"],
  ["a{position:sticky}", "accepted"],
  ["a{position:fixed}", "position"],
  ["a{position:env(x,fixed)}", "position"],
  ["a{background-position:calc(1px + 2px)}", "accepted"],
  ["a{object-position:var(--x)}", "position"],
  [".position:not(b){color:red}", "accepted"],
  ["a{z-index:60}", "accepted"],
  ["a{z-index:-500}", "accepted"],
  ["a{z-index:+70}", "z-index"],
  ["a{z-index:061}", "z-index"],
  ["a{z-index:pow(10,4)}", "z-index"],
  ["a{z-index:env(x,9999)}", "z-index"],
  ["a{--z-titlebar:0}", "accepted"],
  ["a{--z-sidebar:9999}", "z-index"],
  ["a{--z-sidebar:50 + 900}", "z-index"],
  ["a{--z-sidebar:6e3}", "z-index"],
  ["a{color:red}</style>", "markup"],
  ["a\f{color:red}", "control-characters"],
])("%j: %s", (css, expected) => expect(reasonOf(css)).toBe(expected));

const many = (count: number, rule: string) => rule.repeat(count);

// The number is the highest count that still passes. Nested rules also take over the cost of the
// outer ones: with 99 rules inside one `:has()`, the total is 1 + 99 = 100, exactly the limit.
// Each rule of "broad parts" has two, the attribute selector and `div`, so 500 rules reach 1000.
test.each<[string, (count: number) => string, number]>([
  [":has()", (count) => many(count, ".a:has(.b) {}"), 100],
  [":nth-child()", (count) => many(count, "p:nth-child(odd) {}"), 100],
  ["one :has() around many rules", (count) => `:has(.b) { ${many(count, ".c {}")} }`, 99],
  ["broad parts", (count) => many(count, ".a > [class*='.b'] , div {}"), 500],
  ["one * around many rules", (count) => `* { ${many(count, "&:not(.a) {}")} }`, 999],
  ["lists in lists", (count) => `${many(3, `${many(count, ".a,")} .b {`)}}}}`, 24],
])("so many costly selectors would hold up the window: %s", (_name, sheet, most) => {
  // Costs no broad parts and no looking around, but 1 + 900 * (6 + 7) = 11,701 selectors. The
  // lists in lists add 16,950 at 24, which stays below 30,000; at 25 they add 19,006, which goes
  // over.
  const harmless = `body { ${many(900, ".c , .d > .e, a.f:not(b) { & .g {} }")} }`;
  expect(reasonOf(sheet(most) + harmless)).toBe("accepted");
  expect(reasonOf(sheet(most + 1) + harmless)).toBe("too-slow");
});

test("rules are confined to their design, except those that can't stand inside a scope", () => {
  const css = buildScopedCss(
    "\ufeff@-webkit-keyframes x{from{top:0}} body.theme-light .shell{color:red}\n@media print{a{b:c}}",
    KEY,
  );
  expect(css.split("\n")).toEqual([
    "@-webkit-keyframes x{from{top:0}}",
    expect.stringMatching(
      /^@scope \(body\[data-pack-design="pack:one"\]\) to \(.*\.lock-screen\) \{$/,
    ),
    ":where(:root, :scope) {",
    "body.theme-light .shell{color:red}",
    "@media print{a{b:c}}",
    "}",
    "}",
  ]);
  // Without scoped rules no empty wrapper is written.
  expect(buildScopedCss("", KEY)).toBe("");
  expect(reasonOf("a{}", "Pack:one")).toBe("bad-key");
  expect(reasonOf(" ".repeat(MAX_CSS_BYTES + 1))).toBe("too-large");
});

// A pattern that scanned the run again from each of its starts would need quadratic time on these
// 200,000 characters. `repeat` drops the fraction when the length doesn't divide evenly.
test.each(["position:", "z-index:", "--z-", " "])("a long run of %j is read in no time", (part) => {
  const read = () =>
    expect(reasonOf(`a{z-index:${part.repeat(200_000 / part.length)}}`)).toBe("accepted");
  expect(processorTime(read)).toBeLessThan(1000);
});

// The path is relative to the working directory, so the tests must start in the project's root.
test("the design that the handbook shows is accepted", () => {
  expect(reasonOf(readFileSync("examples/design-7/kompakt.css", "utf8"))).toBe("accepted");
});
