// Makes a wiki for measurements that looks like one of a lifetime: the same call gives the same notes.
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** One more topic holds most of the folders and half of the notes. */
const TOPICS = 25;
const FOLDERS_OF_TOPIC = 4;
const FOLDERS_OF_LARGE_TOPIC = 900;

const START =
  "Garten Küchen Bücher Straßen Projekt Schlüssel Reise Wärme Gemüse Frühlings Werkzeug Gesprächs Zahlungs Ordnungs Prüf Öl Übungs Haus Büro Löt Nähr Mühlen Brücken Holz Wasser Licht Schul Fluss Stadt Länder Mess Ärzte Rück Vor Über Nach Haupt Neben Wochen Jahres".split(
    " ",
  );
const END =
  "plan liste übersicht rechnung notiz termin idee maß gefäß anlage größe regel stück weg bericht ablage höhe tür tabelle zeit karte lösung führung gruppe frage stelle öffnung reihe sammlung kette schnur säge farbe brett kasten klappe".split(
    " ",
  );
const SMALL =
  "und nicht aber später zuerst deutlich während größer über heute für schön müssen wählen öffnen die der das ein wird mit von auf ist im zu bei oder kann".split(
    " ",
  );
const TAGS = ["Haus", "Büro", "Reise", "Familie", "wichtig", "später", "Geld", "Gesundheit"];

export function makeBenchWiki(folder, count) {
  const random = randomNumbers(count + 1);
  const pick = (list) => list[random(list.length)];
  // The square prefers the first words, as every language does.
  const word = () => {
    const rank = (random(1000) * random(1000)) / 1_000_000;
    const noun = Math.floor(rank * START.length * END.length);
    return START[noun % START.length] + END[Math.floor(noun / START.length)];
  };
  const sentence = () =>
    Array.from({ length: 6 + random(18) }, () => (random(3) ? pick(SMALL) : word())).join(" ");

  const titles = Array.from({ length: count }, (_, index) => `${word()} ${index + 1}`);
  for (const [index, title] of titles.entries()) {
    const [mainCategory, category] = placeOf(index, random);
    const place = join(folder, mainCategory, category);
    mkdirSync(place, { recursive: true });
    const day = new Date(Date.UTC(2020, 0, 1) + random(2000) * 86_400_000).toISOString();
    const head = [
      `title: ${title}`,
      `tags: [${[...new Set([pick(TAGS), pick(TAGS)])].join(", ")}]`,
      `category: ${category}`,
      `mainCategory: ${mainCategory}`,
      `created: "${day}"`,
      `modified: "${day}"`,
    ];
    const text = `---\n${head.join("\n")}\n---\n# ${title}\n${body()}`;
    writeFileSync(join(place, `${title}.md`), text);
  }

  /** Half of the notes are shorter than 2.5 kB, one in fifty is nine times as long as others. */
  function body() {
    const length = 700 * 1.55 ** (random(60) / 10 + (random(50) ? 0 : 5));
    const parts = [];
    for (let written = 0; written < length; written += parts.at(-1).length) {
      parts.push(`\n${block(random(12))}\n`);
    }
    return parts.join("");
  }

  function block(kind) {
    if (kind < 2) return `## ${word()} ${pick(SMALL)} ${word()}`;
    if (kind === 2)
      return [word(), word(), word()].map((name) => `- **${name}**: ${sentence()}`).join("\n");
    if (kind === 3) return `| ${word()} | ${word()} |\n|---|---|\n| ${word()} | ${sentence()} |`;
    if (kind === 4) return `\`\`\`js\nconst ${word()} = ${random(1000)}; // ${sentence()}\n\`\`\``;
    return `${sentence()}, siehe [[${pick(titles)}]]. ${sentence()}. ${sentence()}.`;
  }
}

/** Each folder gets a note first; then every second one goes to the large topic. */
function placeOf(index, random) {
  const isFirst = index < TOPICS * FOLDERS_OF_TOPIC + FOLDERS_OF_LARGE_TOPIC;
  const number = isFirst ? index - TOPICS * FOLDERS_OF_TOPIC : random(FOLDERS_OF_LARGE_TOPIC);
  if (isFirst ? number >= 0 : index % 2) return ["Sammlung", `Bereich ${number + 1}`];
  const other = isFirst ? index : Math.floor((random(1000) * random(1000)) / 10_000);
  return [`Thema ${1 + (other % TOPICS)}`, `Bereich ${1 + Math.floor(other / TOPICS)}`];
}

/** A small generator of its own, since `Math.random` takes no seed. */
function randomNumbers(seed) {
  let state = seed;
  return (limit) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % limit;
  };
}
