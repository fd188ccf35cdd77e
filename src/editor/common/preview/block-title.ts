// The titles of boards and charts, which stand behind the fence word or on a line of their own.

export const MAXIMUM_LINE = /^(?:max|maximum|ziel)\s*[:=]\s*(\d+(?:[.,]\d+)?)\s*%?$/i;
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
