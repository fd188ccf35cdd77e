// Reads tags and titles from front matter, whatever another tool wrote there.
import { textOf, titleText } from "../common/notes";
import { sanitizeName } from "./wiki-paths";

/** To the millisecond. */
const EXACT_TIME = /^\d{4}-\d\d-\d\dT.*\.\d{3}Z$/;

/**
 * The time when a note was made, which stays in its head whatever becomes of its name and its text. Others
 * can have it only if a program has made many at once. Nothing when it is less exact.
 */
export function exactTimeOf(created: unknown): string | undefined {
  return typeof created === "string" && EXACT_TIME.test(created) ? created : undefined;
}

/** A list, or a text with commas; anything that is no text or number gives no tag. */
export function normalizeTags(value: unknown): string[] {
  const parts = typeof value === "string" ? value.split(",") : Array.isArray(value) ? value : [];
  const tags: string[] = [];
  for (const part of parts) {
    const tag = textOf(part).trim();
    if (tag) tags.push(tag);
  }
  return tags;
}

export function isTagList(value: unknown): value is string[] {
  return (
    Array.isArray(value) &&
    value.every((tag) => typeof tag === "string" && tag !== "" && tag === tag.trim())
  );
}

/** A title that gave the file its name takes over the number of a new one; any other title stays. */
export function titleInStep(title: unknown, baseName: string, newBaseName: string): unknown {
  const text = titleText(title, "");
  const isInStep = text !== "" && newBaseName !== baseName && sanitizeName(text) === baseName;
  return isInStep ? text + newBaseName.slice(baseName.length) : title;
}

/** For an entry that comes back: the title stays whatever its file has to be called. */
export function titleAsBefore(title: unknown, baseName: string, newBaseName: string): unknown {
  return newBaseName !== baseName && titleText(title, "") === "" ? baseName : title;
}
