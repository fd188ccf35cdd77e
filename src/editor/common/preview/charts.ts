// Draws fenced bar and column charts as markup.
import { escapeHtml } from "../../../basics/common/escape-html";
import { CHART_NUMBER, GROUPED_NUMBER, headerTitle, MAXIMUM_LINE, titleLine } from "./block-title";
import { type FencedBlock, renderBlocksToPlaceholders } from "./fenced-blocks";
import { previewLabel } from "./labels";
import type { PassResult, Placeholders } from "./placeholders";

export interface ChartRow {
  label: string;
  value: number;
  /**
   * One such row is enough to give the whole chart a percent scale.
   */
  percent: boolean;
  unit: string;
  /** The value as written, with its unit. */
  raw: string;
  /**
   * Empty if the line names no colour; the fill then takes one by its share of the ceiling.
   */
  color: string;
}

export interface Chart {
  title: string;
  rows: ChartRow[];
  /** The value that fills a bar completely. */
  ceiling: number;
}

const CHART_COLOR_WORDS: Record<string, string> = {
  grün: "green",
  gruen: "green",
  green: "green",
  rot: "red",
  red: "red",
  gelb: "yellow",
  yellow: "yellow",
  blau: "blue",
  blue: "blue",
  orange: "orange",
  lila: "purple",
  purple: "purple",
  grau: "gray",
  gray: "gray",
};

/**
 * Both German and English words are read, in any case; a sort line with any other word is tried as
 * data.
 */
const SORT_LINE = /^sort\s*:\s*(absteigend|aufsteigend|desc|asc)\s*$/i;
/**
 * The words come from the table above, so a colour added there is read here too. It has to be the
 * last thing on its line.
 */
const COLOR_SUFFIX = new RegExp(
  `\\s*\\(\\s*(${Object.keys(CHART_COLOR_WORDS).join("|")})\\s*\\)\\s*$`,
  "i",
);
/**
 * The label runs to the first colon that a number follows: "Haus: Dach: 5" has the label "Haus:
 * Dach". A unit has at most 20 characters and begins with neither a digit nor a space.
 */
const DATA_LINE = new RegExp(`^(.+?):\\s*(-?${CHART_NUMBER})\\s*([^\\d\\s].{0,19})?\\s*$`);
const GROUPS = new RegExp(`^${GROUPED_NUMBER}(?!\\d)`);

export function renderBalkendiagrammeToPlaceholders(
  text: string,
  placeholders: Placeholders,
): PassResult<string> {
  const draw = (block: FencedBlock) => barChartHtml(parseChartBlock(block));
  return renderBlocksToPlaceholders(text, placeholders, "BALKENDIAGRAMM", "balkendiagramm", draw);
}

export function renderSaeulendiagrammeToPlaceholders(
  text: string,
  placeholders: Placeholders,
): PassResult<string> {
  // Either word opens the same chart. The text goes into a group of a regular expression, where
  // the bar parts the two words.
  const words = "saeulendiagramm|saeulen";
  const draw = (block: FencedBlock) => columnChartHtml(parseChartBlock(block));
  return renderBlocksToPlaceholders(text, placeholders, "SAEULENDIAGRAMM", words, draw);
}

/**
 * Goes through the lines once and lets later settings replace earlier ones. The opening line can
 * give a title or a maximum, not both. A maximum of 0 means that none was written, and the ceiling
 * then comes from the rows.
 */
export function parseChartBlock({ header, lines }: FencedBlock): Chart {
  let title = headerTitle(header);
  let maximum = readNumber(MAXIMUM_LINE.exec(header.trim())?.[1] ?? "0");
  let order = "";
  const rows: ChartRow[] = [];
  for (const line of lines.map((line) => line.trim())) {
    const newMaximum = MAXIMUM_LINE.exec(line)?.[1];
    const newTitle = titleLine(line);
    const newOrder = SORT_LINE.exec(line)?.[1];
    // Settings are tried before data, since "Ziel: 50" would also pass as a row labelled "Ziel". A
    // title line without text keeps the title found so far.
    if (newMaximum) maximum = readNumber(newMaximum);
    else if (newTitle !== undefined) title = newTitle || title;
    else if (newOrder) order = newOrder.toLowerCase();
    else {
      const row = readRow(line);
      if (row) rows.push(row);
    }
  }
  // Sorting waits until the rows are complete, so the sort line can stand anywhere in the block.
  // Without one, the rows keep the order of the source.
  if (order) {
    const direction = order === "aufsteigend" || order === "asc" ? 1 : -1;
    rows.sort((a, b) => direction * (a.value - b.value));
  }
  return { title, rows, ceiling: ceilingOf(rows, maximum) };
}

/**
 * The fuller the bar, the warmer the colour: 50 of 80 is 62.5 percent and gives orange. A limit
 * belongs to the upper colour, so exactly 25 is yellow and exactly 85 is red. The check for 0
 * comes first because the share divides by the ceiling.
 */
export function defaultChartColor(value: number, ceiling: number): string {
  if (ceiling <= 0) return "green";
  const share = (value / ceiling) * 100;
  if (share < 25) return "green";
  if (share < 60) return "yellow";
  return share < 85 ? "orange" : "red";
}

/**
 * The badge shows one unit for all rows: a percent sign if any row has one, else the first unit
 * found. A ceiling of 1250 with rows in € reads "1250 €".
 */
export function chartHeaderHtml(title: string, rows: ChartRow[], ceiling: number): string {
  const unit = rows.find((row) => row.unit)?.unit;
  const suffix = rows.some((row) => row.percent) ? "%" : unit ? ` ${unit}` : "";
  return `<div class="diagramm-header"><span class="diagramm-title">${escapeHtml(title)}</span><span class="diagramm-badge"><span class="diagramm-badge-label">Max:</span> ${escapeHtml(ceiling + suffix)}</span></div>`;
}

function barChartHtml({ title, rows, ceiling }: Chart): string {
  const bars = rows.map((row) => {
    const share = Math.round(shareOf(row, ceiling) * 10) / 10;
    return `<div class="balken-row"><span class="balken-label">${escapeHtml(row.label)}</span><span class="balken-value">${escapeHtml(row.raw)}</span><div class="balken-track"><div class="balken-fill ${fillClasses(share, row, ceiling)}"></div></div></div>`;
  });
  return `<div class="diagramm-card balkendiagramm-card">${chartHeaderHtml(title || previewLabel("barChart"), rows, ceiling)}<div class="diagramm-body">${bars.join("")}</div></div>`;
}

function columnChartHtml({ title, rows, ceiling }: Chart): string {
  const columns = rows.map((row) => {
    const label = escapeHtml(row.label);
    return `<div class="saeulen-col"><span class="saeulen-val">${escapeHtml(row.raw)}</span><div class="saeulen-track"><div class="saeulen-fill ${fillClasses(shareOf(row, ceiling), row, ceiling)}"></div></div><span class="saeulen-label" title="${label}">${label}</span></div>`;
  });
  return `<div class="diagramm-card saeulendiagramm-card">${chartHeaderHtml(title || previewLabel("columnChart"), rows, ceiling)}<div class="saeulen-body">${columns.join("")}</div></div>`;
}

/**
 * The size is passed on as a class with a whole number, such as pct-63 for 62.5. A colour written
 * in the row wins over the one chosen by share.
 */
function fillClasses(share: number, row: ChartRow, ceiling: number): string {
  return `pct-${Math.round(share)} color-${row.color || defaultChartColor(row.value, ceiling)}`;
}

/**
 * A value above a written maximum stops at a full bar: 150 of 100 gives 100. The division relies
 * on ceilingOf, which returns more than 0 even for a chart without values.
 */
function shareOf(row: ChartRow, ceiling: number): number {
  return Math.min(100, (row.value / ceiling) * 100);
}

/**
 * The colour comes off first, or it would end up in the unit. "Miete: 900 € (rot)" becomes the
 * label "Miete", the value 900, the unit "€" and the colour red.
 */
function readRow(line: string): ChartRow | undefined {
  const colorWord = COLOR_SUFFIX.exec(line)?.[1] ?? "";
  const match = DATA_LINE.exec(line.replace(COLOR_SUFFIX, ""));
  const [, label = "", number = "", written = ""] = match ?? [];
  // A line that is no data has no label here either, so blank lines and prose are left out of the
  // chart.
  if (!label.trim()) return undefined;
  const unit = written.trim();
  // A negative number counts as 0 but is shown as written: "-5 €" stands beside an empty bar.
  return {
    label: label.trim(),
    // Nobody counts percents in thousands: "33,333 %" is a third.
    value: Math.max(0, unit === "%" ? readDecimal(number) : readNumber(number)),
    percent: unit === "%",
    unit,
    raw: unit && unit !== "%" ? `${number} ${unit}` : number + unit,
    color: CHART_COLOR_WORDS[colorWord.toLowerCase()] ?? "",
  };
}

/**
 * A written maximum comes first. Percent rows are measured against at least 100, so 20 % and 45 %
 * leave room, while 130 % raises the ceiling to 130. Other rows are measured against the largest
 * of them.
 */
function ceilingOf(rows: ChartRow[], maximum: number): number {
  if (maximum > 0) return maximum;
  // The 0 covers a chart without rows, where Math.max would otherwise give minus infinity.
  const largest = Math.max(0, ...rows.map((row) => row.value));
  if (rows.some((row) => row.percent)) return Math.max(100, largest);
  return largest > 0 ? largest : 100;
}

/** As in sums, three digits after a separator are thousands: "1.250 €" is more than "900 €". */
function readNumber(text: string): number {
  // Only the grouped part loses its separators: "1.250,5" becomes "1250" and ",5", which is read
  // as 1250.5.
  const whole = GROUPS.exec(text)?.[0] ?? "";
  return readDecimal(whole.replace(/\D/g, "") + text.slice(whole.length));
}

/**
 * parseFloat knows only the point as decimal sign and would stop at a comma, reading "33,333" as
 * 33.
 */
function readDecimal(text: string): number {
  return Number.parseFloat(text.replace(",", "."));
}
