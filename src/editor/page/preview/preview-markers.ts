// Adds the markers, labels and buttons by which a reader works on the preview.

import { previewLabel } from "../../common/preview/labels";
import type { Placeholders } from "../../common/preview/placeholders";
import { placeholderPattern, replacePlaceholdersInTextNodes, textNodes } from "./text-placeholders";

const LONGEST_WORD = 1000;
const ENDLESS_WORD = new RegExp(`\\S{${LONGEST_WORD}}(?=\\S)`, "gu");

/**
 * Numbers the checkboxes in document order, as the edits of the source count them. Returns the number
 * for the next one.
 */
export function insertTaskCheckboxes(
  fragment: DocumentFragment,
  placeholders: Placeholders,
  first: number,
): number {
  let count = first;
  const pattern = placeholderPattern(placeholders, "TASKCHECKBOX([01])");
  const makeBox = ([, checked]: RegExpExecArray) => {
    const input = document.createElement("input");
    input.type = "checkbox";
    input.dataset.taskIndex = String(count++);
    input.toggleAttribute("checked", checked === "1");
    return input;
  };
  // A tag that is never closed, such as "<code>" in a sentence, reaches over the tasks after it.
  replacePlaceholdersInTextNodes(fragment, pattern, makeBox, { inCode: true });
  return count;
}

export function labelTaskCheckboxes(fragment: DocumentFragment): void {
  for (const input of fragment.querySelectorAll("input[data-task-index]")) {
    const cardText = input.closest(".kanban-card")?.querySelector(".kanban-card-text");
    const label = cardText?.textContent ?? ownText(input.closest("li") ?? input.parentElement);
    const text = label.replace(/\s+/g, " ").trim().slice(0, 200);
    input.setAttribute("aria-label", text || previewLabel("task"));
  }
}

/** The sanitiser admits no styles, so charts and sums tell their sizes by classes. */
export function applyProgress(fragment: DocumentFragment): void {
  const fills = ".sum-progress-bar .sum-progress-fill, .balken-track .balken-fill";
  for (const fill of fragment.querySelectorAll<HTMLElement>(fills)) {
    fill.style.width = progressOf(fill);
  }
  for (const fill of fragment.querySelectorAll<HTMLElement>(".saeulen-track .saeulen-fill")) {
    fill.style.height = progressOf(fill);
  }
}

export function markKanbanCards(fragment: DocumentFragment): void {
  fragment.querySelectorAll(".kanban-board").forEach((board, position) => {
    // A board in a comment has a number in the source but no place in the preview.
    const block = /\bkanban-block-(\d+)\b/.exec(board.className)?.[1] ?? String(position);
    const columns = board.querySelectorAll(".kanban-column");
    columns.forEach((column, columnIndex) => {
      column.querySelectorAll<HTMLElement>(".kanban-card").forEach((card, item) => {
        card.dataset.kanbanBlock = block;
        card.dataset.kanbanCol = String(columnIndex);
        card.dataset.kanbanItem = String(item);
        card.dataset.cardName = card.querySelector(".kanban-card-text")?.textContent ?? "";
        if (columnIndex > 0) card.prepend(moveButton("prev"));
        if (columnIndex < columns.length - 1) card.append(moveButton("next"));
      });
    });
  });
}

/** Only web addresses stay links; they open outside and learn nothing of the page. */
export function restrictPreviewLinks(fragment: DocumentFragment): void {
  for (const anchor of fragment.querySelectorAll("a[href]")) {
    const address = anchor.getAttribute("href") ?? "";
    if (anchor.classList.contains("wiki-link") && address === "#") continue;
    if (isWebAddress(address)) anchor.setAttribute("rel", "noopener noreferrer");
    else anchor.removeAttribute("href");
  }
}

/**
 * For each line of an endless word, such as a file that was pasted as text, the engine goes through all
 * that is left of it.
 */
export function breakEndlessWords(fragment: DocumentFragment): void {
  const end = () => document.createElement("wbr");
  replacePlaceholdersInTextNodes(fragment, ENDLESS_WORD, ([part]) => {
    const piece = document.createDocumentFragment();
    piece.append(part, end());
    return piece;
  });
  // Emphasis, code and links may stand in it.
  let length = 0;
  for (const node of textNodes(fragment)) {
    const { data } = node;
    const before = node.previousSibling?.nodeName === "WBR" ? 0 : length;
    const space = Math.max(data.lastIndexOf(" "), data.lastIndexOf("\n"));
    length = space < 0 ? before + data.length : data.length - space - 1;
    if (before === 0 || length <= LONGEST_WORD || node.parentElement?.closest("pre")) continue;
    node.before(end());
    length = data.length;
  }
}

export function addCodeCopyButtons(fragment: DocumentFragment): void {
  for (const block of fragment.querySelectorAll(".code-block")) {
    for (const button of block.querySelectorAll(".copy-btn")) button.remove();
    if (!block.querySelector("pre > code")) continue;
    const language = block.querySelector(":scope > .lang");
    const name = language?.textContent.trim();
    const button = makeButton("copy-btn", previewLabel("codeCopy"));
    button.dataset.copyBtn = "";
    button.setAttribute("aria-label", previewLabel("codeCopyAria") + (name ? ` (${name})` : ""));
    if (language) language.after(button);
    else block.prepend(button);
  }
}

export function markPreviewTables(fragment: DocumentFragment): void {
  fragment.querySelectorAll("table").forEach((table, index) => {
    table.dataset.tableIndex = String(index);
    table.title = previewLabel("tableEdit");
    table.tabIndex = 0;
  });
}

export function isWebAddress(address: string): boolean {
  return /^https?:/i.test(address) && URL.canParse(address);
}

export function makeButton(className: string, text: string): HTMLButtonElement {
  const button = document.createElement("button");
  button.type = "button";
  if (className) button.className = className;
  button.textContent = text;
  return button;
}

function moveButton(direction: "prev" | "next"): HTMLButtonElement {
  const button = makeButton("kanban-move-btn", direction === "prev" ? "◀" : "▶");
  button.dataset.kanbanDir = direction;
  button.title = previewLabel(direction === "prev" ? "kanbanPrev" : "kanbanNext");
  button.setAttribute("aria-label", button.title);
  return button;
}

function progressOf(element: Element): string {
  const percentage = Number(/(?:^|\s)pct-(\d+)(?:\s|$)/.exec(element.className)?.[1] ?? 0);
  return `${Math.min(100, percentage)}%`;
}

function ownText(element: Element | null): string {
  const copy = element?.cloneNode(true) as Element | undefined;
  for (const nested of copy?.querySelectorAll("ul, ol, input") ?? []) nested.remove();
  return copy?.textContent ?? "";
}
