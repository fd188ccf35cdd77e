/*
 * Builds one page per row with the same title and body while tags and category vary. The title
 * must be escaped in both places, and the body must follow the meta line directly, unchanged.
 */
import { expect, it } from "vitest";
import { buildStandaloneNoteHtml } from "./standalone-html";

it.each([
  [["a<b", "c"], "", '<span class="tag">#a&lt;b</span> <span class="tag">#c</span>'],
  [[], "Haus & Hof", "Haus &amp; Hof"],
  [["a"], "Haus", 'Haus · <span class="tag">#a</span>'],
  [[], "", ""],
])("names the tags %j and the category %j below the title", (tags, category, meta) => {
  const note = { title: "<A> & B", tags, category, sanitizedBodyHtml: "<p>Text</p>" };
  const html = buildStandaloneNoteHtml(note);
  expect(html).toContain("<title>&lt;A&gt; &amp; B</title>");
  expect(html).toContain("<h1>&lt;A&gt; &amp; B</h1>");
  expect(html).toContain(`<div class="meta">${meta}</div>\n<p>Text</p>`);
});
