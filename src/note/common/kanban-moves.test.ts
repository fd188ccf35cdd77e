/*
 * Moves cards by their preview indexes and compares the whole note, so text outside the board must
 * stay unchanged too.
 */
import { expect, it } from "vitest";
import { moveKanbanCardInMarkdown } from "./kanban-moves";

/**
 * The first kanban fence is mere text inside a tilde fence and must not be counted: block 0 is the
 * real board.
 */
const note = (board: string) =>
  `~~~\n\`\`\`kanban\n- [ ] nur Text\n\`\`\`\n~~~\n\`\`\`kanban\n${board}\n\`\`\`\nEnde`;
/**
 * The card before any heading forms column 0, so "Offen" is 1, "Leer" 2 and "Fertig" 3.
 */
const BOARD = "- [ ] vorab\n## Offen\n- [ ] a\n* [x] b\n## Leer\n## Fertig\n- [x] c";

it.each([
  [
    "to the end of the last column, done",
    [0, 1, 0, 3],
    `${BOARD.replace("\n- [ ] a", "")}\n- [x] a`,
  ],
  [
    "into an empty column, open",
    [0, 3, 0, 2],
    "- [ ] vorab\n## Offen\n- [ ] a\n* [x] b\n## Leer\n- [ ] c\n## Fertig",
  ],
  [
    "into the column without a heading",
    [0, 1, 1, 0],
    "- [ ] vorab\n* [ ] b\n## Offen\n- [ ] a\n## Leer\n## Fertig\n- [x] c",
  ],
  ["nowhere past the last column", [0, 1, 0, 4], BOARD],
  ["nowhere without such a card", [0, 1, 2, 0], BOARD],
  ["nowhere in a board that is not there", [1, 1, 0, 0], BOARD],
] as const)("moves a card %s", (_name, [block, column, card, target], board) => {
  expect(moveKanbanCardInMarkdown(note(BOARD), block, column, card, target)).toBe(note(board));
});
