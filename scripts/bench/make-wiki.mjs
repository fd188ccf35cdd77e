// Makes a wiki of any size for measurements: the same call always gives the same notes.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const NOTES_IN_SUB_CATEGORY = 50;
const SUB_CATEGORIES_IN_MAIN_CATEGORY = 10;
const BODY_LENGTH = 1700;

const WORDS =
  "Garten Küche Übersicht Straße Projekt Rechnung Schlüssel Bücher Notiz Termin Planung Wärme Gemüse Reise Frühling Werkzeug Gespräch Idee Zahlung Ordnung größer über heute für prüfen schön wählen müssen öffnen und nicht aber später zuerst deutlich während".split(
    " ",
  );
const TAGS = ["Haus", "Büro", "Reise", "Familie", "wichtig", "später", "Geld", "Gesundheit"];

/** Writes `count` notes of about 2 KB in main and sub-categories below `folder`. */
export function makeBenchWiki(folder, count) {
  const random = randomNumbers(count + 1);
  const pick = (list) => list[random(list.length)];
  mkdirSync(folder, { recursive: true });
  const config = { schemaVersion: 1, wikiName: `Messung mit ${count} Notizen` };
  writeFileSync(join(folder, ".wiki-config.json"), JSON.stringify(config, null, 2));

  const titles = Array.from({ length: count }, (_, index) => `${pick(WORDS)} ${index + 1}`);
  for (const [index, title] of titles.entries()) {
    const subNumber = Math.floor(index / NOTES_IN_SUB_CATEGORY);
    const mainCategory = `Thema ${1 + Math.floor(subNumber / SUB_CATEGORIES_IN_MAIN_CATEGORY)}`;
    const category = `Bereich ${1 + (subNumber % SUB_CATEGORIES_IN_MAIN_CATEGORY)}`;
    const path = join(folder, mainCategory, category);
    if (index % NOTES_IN_SUB_CATEGORY === 0) mkdirSync(path, { recursive: true });
    const tags = [...new Set([pick(TAGS), pick(TAGS)])];
    const day = new Date(Date.UTC(2024, 0, 1) + random(500) * 86_400_000).toISOString();
    const frontmatter = [
      `title: ${title}`,
      "tags:",
      ...tags.map((tag) => `  - ${tag}`),
      `category: ${category}`,
      `mainCategory: ${mainCategory}`,
      `created: "${day}"`,
      `modified: "${day}"`,
    ];
    const text = `---\n${frontmatter.join("\n")}\n---\n# ${title}\n${body(pick, random, titles)}`;
    writeFileSync(join(path, `${title}.md`), text);
  }
}

function body(pick, random, titles) {
  let text = "";
  while (text.length < BODY_LENGTH) {
    if (random(4) === 0) text += `\n## ${pick(WORDS)} ${pick(WORDS)}\n`;
    const words = Array.from({ length: 12 + random(30) }, () => pick(WORDS));
    text += `\n${words.join(" ")}, siehe [[${pick(titles)}]].\n`;
  }
  return text;
}

/** A small generator of its own, since `Math.random` takes no seed. */
function randomNumbers(seed) {
  let state = seed;
  return (limit) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
}
