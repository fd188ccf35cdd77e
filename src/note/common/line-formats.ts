// Turns lines of Markdown into headings and list items.

export type ListType = "ul" | "ol" | "checklist";

export const LIST_STARTS: Record<ListType, string> = { ul: "- ", ol: "1. ", checklist: "- [ ] " };

const BULLET = /^\s*[-*+]\s+/;
const NUMBER = /^\s*\d+[.)]\s+/;
const TASK = /^\s*[-*+]\s+\[[ xX]\]\s+/;

/** Level 0 takes the heading away. */
export function headingTransform(level: number): (line: string) => string {
  const mark = level > 0 ? `${"#".repeat(level)} ` : "";
  return (line) => mark + line.replace(/^#{1,6}\s+/, "");
}

/** Lines that are such items already stay as they are; a blank line becomes an item to fill in. */
export function toListItems(
  lines: readonly string[],
  type: ListType,
  placeholder: string,
): string[] {
  return lines.map((line, index) => {
    const text = line.trim() ? line : placeholder;
    if (type === "ul") return BULLET.test(text) ? text : `- ${text}`;
    if (type === "ol") return NUMBER.test(text) ? text : `${index + 1}. ${text}`;
    return TASK.test(text) ? text : `- [ ] ${text.replace(BULLET, "")}`;
  });
}
