// Reads tags and titles from front matter, whatever another tool wrote there.

/** A list, or a text with commas; anything that is no text or number gives no tag. */
export function normalizeTags(value: unknown): string[] {
  const parts = typeof value === "string" ? value.split(",") : Array.isArray(value) ? value : [];
  return parts.map((part) => textOf(part).trim()).filter(Boolean);
}

/** Always a text, so that a title such as 2024 stands as it was typed. */
export function titleText(value: unknown, fallback: string): string {
  const text = textOf(value);
  return text.trim() ? text : fallback;
}

function textOf(value: unknown): string {
  return ["string", "number", "boolean"].includes(typeof value) ? String(value) : "";
}
