// Draws a fenced kanban block as a board with a column for each heading.
import { escapeHtml } from "../../../basics/common/escape-html";
import { headerTitle, titleLine } from "./block-title";
import { BLOCK_TASK_LINE, type FencedBlock, renderBlocksToPlaceholders } from "./fenced-blocks";
import { previewLabel } from "./labels";
import type { PassResult, Placeholders } from "./placeholders";
import { taskCheckbox } from "./task-checkbox";

interface KanbanColumn {
  title: string;
  cards: { text: string; done: boolean }[];
}

export function renderKanbanToPlaceholders(
  text: string,
  placeholders: Placeholders,
): PassResult<string> {
  // The index counts from 0 in the order of the source, so the first board of a text carries the
  // class kanban-block-0.
  return renderBlocksToPlaceholders(text, placeholders, "KANBAN", "kanban", (block, index) =>
    boardHtml(block, index, placeholders),
  );
}

/**
 * Needs the placeholders for the checkboxes of the cards. The text of a card is escaped and not
 * converted, so Markdown marks in it are shown as written.
 */
function boardHtml(block: FencedBlock, index: number, placeholders: Placeholders): string {
  const { title, columns } = readBoard(block);
  const columnsHtml = columns.map(({ title, cards }) => {
    const cardsHtml = cards.map(
      (card) =>
        `<div class="kanban-card${card.done ? " checked" : ""}"><label class="kanban-card-cb">${taskCheckbox(placeholders, card.done)}</label><span class="kanban-card-text">${escapeHtml(card.text)}</span></div>`,
    );
    // The badge counts all cards of the column, done or not.
    return `<div class="kanban-column"><div class="kanban-column-header"><span class="kanban-column-title">${escapeHtml(title)}</span><span class="kanban-badge">${cards.length}</span></div><div class="kanban-column-cards">${cardsHtml.join("")}</div></div>`;
  });
  // The class tells the block's number in the source, which counts blocks that stay hidden too.
  return `<div class="kanban-wrap"><div class="kanban-header"><span class="diagramm-title">${escapeHtml(title || previewLabel("kanbanBoard"))}</span></div><div class="kanban-board kanban-block-${index}">${columnsHtml.join("")}</div></div>`;
}

/**
 * Each heading opens a column, and the cards below go into it until the next heading. "## Offen",
 * "- [ ] Hut" and "- [x] Schuhe" make one column with two cards, the second one done. Lines that
 * are neither title, heading nor task are left out.
 */
function readBoard({ header, lines }: FencedBlock): { title: string; columns: KanbanColumn[] } {
  let title = headerTitle(header);
  const columns: KanbanColumn[] = [];
  for (const line of lines) {
    const newTitle = titleLine(line.trim());
    // The level of the heading makes no difference, but a space has to follow the signs.
    const heading = /^\s*#{1,6}\s(.*)$/.exec(line)?.[1];
    // The mark of an open task is a space, which still counts as true below; only a line that is
    // no task has none.
    const [, mark, text = ""] = BLOCK_TASK_LINE.exec(line) ?? [];
    if (newTitle !== undefined) title = newTitle || title;
    else if (heading !== undefined) columns.push({ title: heading.trim(), cards: [] });
    else if (mark) {
      // Cards above the first heading would have no column to go to, so they get one with a
      // default title.
      if (columns.length === 0) columns.push({ title: previewLabel("kanbanTasks"), cards: [] });
      columns.at(-1)?.cards.push({ text: text.trim(), done: mark !== " " });
    }
  }
  return { title, columns };
}
