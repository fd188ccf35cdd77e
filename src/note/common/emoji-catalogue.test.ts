/*
 * Checks the emoji search and titles against the real catalogue, so editing the word lists can
 * change the expected results.
 */
import { expect, test } from "vitest";
import { emojiTitle, searchEmoji } from "./emoji-catalogue";
import { EMOJI_FLAT } from "./emoji-groups";
import { EMOJI_NAMES_EN } from "./emoji-names-en";

const found = (query: string) =>
  searchEmoji(query)
    .map(([emoji]) => emoji)
    .join(" ");

test("every emoji has words in both languages", () => {
  expect(EMOJI_FLAT).toHaveLength(464);
  expect(EMOJI_FLAT.every(([, words]) => words !== "")).toBe(true);
  // Sets drop repeats: an emoji may have several entries, as the two hits for "feuer" show, but
  // needs just one English text.
  const emoji = new Set(EMOJI_FLAT.map(([emoji]) => emoji));
  expect(new Set(Object.keys(EMOJI_NAMES_EN))).toEqual(emoji);
});

test("emoji are found by the words of both languages", () => {
  expect(found(" Linux ")).toBe("🐧");
  expect(found("feuer")).toBe("🔥 🔥");
  expect(found("fire")).toBe(found("feuer"));
  expect(found("robot")).toBe("🤖 🦾 🦿");
  expect(found("heart")).toBe(found("herz"));
  expect(found("🐧")).toBe("");
});

test("only English has words of its own", () => {
  // Three code points, with a zero-width joiner in the middle, form one key.
  const sighing = "\u{1f62e}\u200d\u{1f4a8}";
  expect(emojiTitle(sighing, "ausatmen", "en")).toBe("face exhaling relief");
  expect(emojiTitle("☠\ufe0f", "totenkopf", "en")).toMatch(/^skull/);
  expect(emojiTitle("🤖", "ki ai roboter", "fr")).toBe("ki ai roboter");
});
