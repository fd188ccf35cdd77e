// Moves a card of a kanban board to another column, in the Markdown that the board is drawn from.
import { BLOCK_TASK_LINE, replaceFencedBlocks } from "../../editor/common/preview/fenced-blocks";

interface Column {
  /** The line of the heading; for cards before the first heading, that of the fence. */
  head: number;
  cards: number[];
}

/**
 * The card becomes the last one of its new column, and is done exactly in the board's last column.
 * The indexes are those of the preview; without such a card the text stays as it is.
 */
export function moveKanbanCardInMarkdown(
  text: string,
  blockIdx: number,
  sourceColIdx: number,
  itemIdx: number,
  targetColIdx: number,
): string {
  let block = -1;
  return replaceFencedBlocks(text, "kanban", ({ source }) => {
    block += 1;
    if (block !== blockIdx || sourceColIdx === targetColIdx) return source;
    const lines = source.split("\n");
    const columns = readColumns(lines);
    const card = columns[sourceColIdx]?.cards[itemIdx];
    const target = columns[targetColIdx];
    if (card === undefined || !target) return source;
    const mark = target === columns.at(-1) ? "x" : " ";
    const moved = (lines[card] ?? "").replace(/\[[ xX]\]/, `[${mark}]`);
    const before = target.cards.at(-1) ?? target.head;
    return lines
      .flatMap((line, index) => {
        if (index === card) return [];
        return index === before ? [line, moved] : [line];
      })
      .join("\n");
  });
}

function readColumns(lines: readonly string[]): Column[] {
  const columns: Column[] = [];
  lines.forEach((line, index) => {
    if (/^\s*#{1,6}\s/.test(line)) columns.push({ head: index, cards: [] });
    else if (BLOCK_TASK_LINE.test(line)) {
      if (columns.length === 0) columns.push({ head: 0, cards: [] });
      columns.at(-1)?.cards.push(index);
    }
  });
  return columns;
}
