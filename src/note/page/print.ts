// A note on paper: dark on white whatever the window looks like, whole, and as it was when the printing
// began, whatever becomes of the page meanwhile.
import { finishPreview } from "../../editor/page/editor";
import { loadPreviewLibraries } from "../../editor/page/preview/lazy-library";
import { element } from "../../frame/page/element";
import { finishBeforeLeaving } from "../../frame/page/routes/leave-guard";
import { markTheme } from "../../looks/page/theme";

/** In letters. Short words break only in tables of very many columns. */
const LENGTHS_OF_BROKEN_WORDS = [18, 7, 1];
const CONTROLS = ".copy-btn, .code-block .lang, .img-size-buttons, .kanban-move-btn";
/** Pictures that are on the page already are there at once. */
const PATIENCE_MS = 3000;

let wasDark = false;

window.addEventListener("beforeprint", () => {
  wasDark = !document.body.classList.contains("theme-light");
  markTheme("light");
});
window.addEventListener("afterprint", () => {
  if (wasDark) markTheme("dark");
});

/** `print` completes once the last page is drawn. The note stays on screen until then. */
export const printShownNote = <Result>(print: () => Promise<Result>): Promise<Result> =>
  finishBeforeLeaving(printCopy(print));

async function printCopy<Result>(print: () => Promise<Result>): Promise<Result> {
  await loadPreviewLibraries();
  const sheet = copyPreview();
  document.body.append(sheet);
  try {
    breakWideTables(sheet);
    await picturesOf(sheet);
    return await print();
  } finally {
    sheet.remove();
  }
}

function copyPreview(): HTMLElement {
  finishPreview();
  const sheet = element("div", { class: "printed-note" });
  const shown = document.querySelector("#previewContainer > .preview-content");
  const text =
    (shown?.cloneNode(true) as Element | undefined) ?? element("div", { class: "preview-content" });
  sheet.append(text);
  const heading = firstHeading(sheet);
  const title = shownTitle();
  if (title && heading?.tagName !== "H1" && heading?.textContent.trim() !== title) {
    text.prepend(element("h1", {}, title));
  }
  for (const control of sheet.querySelectorAll(CONTROLS)) control.remove();
  for (const section of sheet.querySelectorAll("details")) section.open = true;
  return sheet;
}

/** The one that the text begins with. */
export function firstHeading(page: ParentNode): HTMLElement | null {
  return page.querySelector(".preview-content > :is(h1, h2, h3, h4, h5, h6):first-child");
}

export const shownTitle = (): string => fieldText("noteTitleInput");

export function fieldText(id: string): string {
  return (document.getElementById(id) as HTMLInputElement | null)?.value.trim() ?? "";
}

/** Paper does not scroll: words break where a table would be cut off, and only there. */
function breakWideTables(sheet: HTMLElement): void {
  sheet.classList.add("measured");
  let tables = [...sheet.querySelectorAll("table")];
  for (const letters of LENGTHS_OF_BROKEN_WORDS) {
    tables = tables.filter((table) => table.offsetWidth > (table.parentElement?.clientWidth ?? 0));
    const word = new RegExp(`\\S{${letters}}`);
    for (const cell of tables.flatMap((table) => [...table.querySelectorAll("td, th")])) {
      if (word.test(cell.textContent)) cell.classList.add("breaks-words");
    }
  }
  sheet.classList.remove("measured");
}

async function picturesOf(sheet: HTMLElement): Promise<void> {
  const pictures = Array.from(sheet.querySelectorAll("img"), (image) => image.decode());
  const tooLate = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS));
  await Promise.race([Promise.allSettled(pictures), tooLate]);
}
