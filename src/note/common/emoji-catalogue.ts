// Finds the emoji of the picker and names them.
import { EMOJI_FLAT, type EmojiEntry } from "./emoji-groups";
import { EMOJI_NAMES_EN } from "./emoji-names-en";

export { EMOJI_GROUPS } from "./emoji-groups";

/** Searches the words of both languages, whatever the language of the page. */
export function searchEmoji(query: string): EmojiEntry[] {
  const wanted = query.trim().toLowerCase();
  return EMOJI_FLAT.filter(
    ([emoji, germanWords]) =>
      germanWords.includes(wanted) || EMOJI_NAMES_EN[emoji]?.includes(wanted),
  );
}

/** Every language but English gets the German words. */
export function emojiTitle(emoji: string, germanWords: string, language: string): string {
  return (language === "en" && EMOJI_NAMES_EN[emoji]) || germanWords;
}
