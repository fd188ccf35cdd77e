// Reads tags and titles from front matter, whatever another tool wrote there.
import { textOf, titleText } from "../common/notes";
import { sanitizeName } from "./wiki-paths";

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
