// The titles of boards and charts, which stand behind the fence word or on a line of their own.
import { groupedDigits } from "../currency";

export const GROUPED_NUMBER = groupedDigits("[.,'’ \\u00a0\\u202f]");
export const CHART_NUMBER = `(?:${GROUPED_NUMBER}|\\d+)(?:[.,]\\d+)?`;
export const MAXIMUM_LINE = new RegExp(
  `^(?:max|maximum|ziel)\\s*[:=]\\s*(${CHART_NUMBER})\\s*%?$`,
  "i",
);
const TITLE_LINE = /^(?:titel|title)\s*:(.*)$/i;

/** The rest of an opening line is the title, unless it gives a chart's maximum. */
export function headerTitle(header: string): string {
  const title = header.trim();
  return MAXIMUM_LINE.test(title) ? "" : title;
}

/** The title that a title line gives, empty or not; nothing for any other line. */
export function titleLine(line: string): string | undefined {
  return TITLE_LINE.exec(line)?.[1]?.trim();
}
