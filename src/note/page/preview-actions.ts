// What clicks and keys do in the preview of a note. Changes go into the Markdown of the editor, never
// into the preview, which is drawn again from there.
import { vrelkaAPI } from "../../bridge/page/api";
import { updateTaskCheckboxInMarkdown } from "../../editor/common/installment-calc";
import { setNthImageWidthInMarkdown } from "../../editor/common/markdown-images";
import { finishPreview, isPreviewCurrent, isReadOnly } from "../../editor/page/editor";
import {
  getEditorContent,
  getOpenNoteIdentity,
  isSameOpenNoteIdentity,
  type OpenNoteIdentity,
  saveNow,
  setEditorContent,
} from "../../editor/page/open-text";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { t } from "../../i18n/page/i18n";
import { moveKanbanCardInMarkdown } from "../common/kanban-moves";
import { showImageLightbox } from "./lightbox";
import { createMissingNote } from "./missing-note";
import type { ShownNote } from "./shown-note";
import { showTableEditorModal } from "./table-editor";

const COPY_FEEDBACK_MS = 1500;

/** Acts on the element that was clicked, or answers false and leaves the click to the next. */
type Action = (element: HTMLElement, source: Source) => boolean;

/** Its path follows a rename. */
type Source = Pick<ShownNote, "relPath">;

/** They find their place in the text by counting, which holds only while the preview shows that text. */
const CHANGES: [selector: string, action: Action][] = [
  [".kanban-move-btn", moveCardBesides],
  ["input[type=checkbox][data-task-index]", (box) => setTask(box as HTMLInputElement)],
  [".sum-item-row, .kanban-card", toggleRow],
  [".img-size-buttons [data-img-pct]", setImageWidth],
];
const COUNTED = CHANGES.map(([selector]) => selector).join();

/** The first that applies counts. */
const CLICKS = [
  ...CHANGES,
  [".img-size-wrap > img", enlargeImage],
  [".copy-btn", copyCode],
  [".wiki-link", followWikiLink],
] satisfies [string, Action][];

/** The text since the last ticked task: ticking moves nothing, so the next tick needs no new drawing. */
let ticked: OpenNoteIdentity | null = null;

export function wirePreviewActions(preview: HTMLElement, source: Source): void {
  preview.addEventListener("click", (event) => {
    const target = event.target as Element;
    const counted = target.closest(COUNTED);
    // After the first click of two, another card lies under the mouse.
    const isSecond = event.detail > 1 && counted?.closest(".kanban-board");
    if (counted && (isSecond || isReadOnly() || isOutdated())) {
      event.preventDefault();
      event.stopPropagation();
      return;
    }
    for (const [selector, act] of CLICKS) {
      const element = target.closest<HTMLElement>(selector);
      if (!element || !preview.contains(element) || !act(element, source)) continue;
      event.stopPropagation();
      return;
    }
  });
  // A table has the focus as a whole; what it holds goes its own way.
  preview.addEventListener("dblclick", ({ target }) => editTable(target as Element));
  preview.addEventListener("keydown", (event) => {
    const focused = event.target as HTMLElement;
    if (event.key !== "Enter" || !focused.matches("table, img")) return;
    event.preventDefault();
    if (focused.matches("img")) enlargeImage(focused);
    else editTable(focused);
  });
}

/** What the reader aimed at may stand elsewhere now: they see the new preview and click again. */
function isOutdated(): boolean {
  if (isPreviewCurrent() || isSameOpenNoteIdentity(ticked, getOpenNoteIdentity())) return false;
  finishPreview();
  return true;
}

function editTable(element: Element): void {
  const index = element.closest<HTMLElement>("table[data-table-index]")?.dataset.tableIndex;
  if (index !== undefined && !isReadOnly() && !isOutdated()) showTableEditorModal(Number(index));
}

function moveCardBesides(button: HTMLElement): boolean {
  const card = button.closest<HTMLElement>(".kanban-card");
  const step = button.dataset.kanbanDir === "prev" ? -1 : 1;
  return card !== null && moveCard(card, Number(card.dataset.kanbanCol) + step);
}

/** A done card belongs into the last column, and one that is open again into the first. */
function setTask(box: HTMLInputElement): boolean {
  const card = box.closest<HTMLElement>(".kanban-card");
  if (card && kanbanJump(card, box.checked)) return true;
  const index = Number(box.dataset.taskIndex);
  // So the preview finds it as the text will have it, also where it is still being drawn.
  box.defaultChecked = box.checked;
  change(updateTaskCheckboxInMarkdown(getEditorContent(), index, box.checked));
  ticked = getOpenNoteIdentity();
  return true;
}

export function kanbanJump(card: HTMLElement, checked: boolean): boolean {
  const columns = card.closest(".kanban-board")?.querySelectorAll(".kanban-column").length ?? 0;
  const isInLast = Number(card.dataset.kanbanCol) === columns - 1;
  if (columns < 2 || checked === isInLast) return false;
  return moveCard(card, checked ? columns - 1 : 0);
}

function moveCard(card: HTMLElement, column: number): boolean {
  const { kanbanBlock, kanbanCol, kanbanItem } = card.dataset;
  const [block, source, item] = [kanbanBlock, kanbanCol, kanbanItem].map(Number);
  if (block === undefined || source === undefined || item === undefined) return false;
  change(moveKanbanCardInMarkdown(getEditorContent(), block, source, item, column));
  return true;
}

/** The whole row is as good as its small checkbox. */
function toggleRow(row: HTMLElement): boolean {
  const box = row.querySelector<HTMLInputElement>("input[type=checkbox][data-task-index]");
  if (!box) return false;
  box.checked = !box.checked;
  return setTask(box);
}

/** Trying out widths is like typing: autosave stores the one that stays. */
function setImageWidth(button: HTMLElement): boolean {
  const index = Number(button.closest<HTMLElement>(".img-size-wrap")?.dataset.imgIndex);
  const width = Number(button.dataset.imgPct);
  if (!Number.isNaN(index)) {
    setEditorContent(setNthImageWidthInMarkdown(getEditorContent(), index, width));
  }
  return true;
}

function enlargeImage(image: HTMLElement): boolean {
  const { src, alt } = image as HTMLImageElement;
  showImageLightbox(src, alt);
  return true;
}

function copyCode(button: HTMLElement): boolean {
  const code = button.closest(".code-block")?.querySelector("code")?.textContent;
  if (code !== null && code !== undefined) void copyText(button, code);
  return true;
}

async function copyText(button: HTMLElement, text: string): Promise<void> {
  try {
    await vrelkaAPI.clipboard.writeText(text);
    button.textContent = t("app.ed.codeCopied");
    button.classList.add("copied");
  } catch {
    button.textContent = t("app.ed.codeCopyError");
  }
  setTimeout(() => {
    button.textContent = t("app.ed.codeCopy");
    button.classList.remove("copied");
  }, COPY_FEEDBACK_MS);
}

function followWikiLink(link: HTMLElement, { relPath }: Source): boolean {
  const { wikilinkTarget, wikilinkCreate } = link.dataset;
  if (wikilinkTarget) void navigateTo(noteRoute(wikilinkTarget));
  else if (wikilinkCreate) void createMissingNote(relPath, wikilinkCreate);
  return true;
}

function change(text: string): void {
  setEditorContent(text);
  void saveNow();
}
