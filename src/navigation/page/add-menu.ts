// The sidebar's button "+ Neu": it creates a note, and the menu beside it also categories. Three
// hidden buttons carry these flows, so that shortcuts and views can press them too.
import { features } from "../../frame/page/features";
import { focusElement, isTab } from "../../frame/page/focus";
import { els } from "../../frame/page/state";

/** Called once, when the page loads. */
export function wireCategoryButtons(): void {
  els.segAddMain.addEventListener("click", () => {
    setActiveSegment("main");
    void features.navigation.createMainCategoryFlow();
  });
  els.segAddSub.addEventListener("click", () => {
    setActiveSegment("sub");
    void features.navigation.createSubCategoryFlow();
  });
  setActiveSegment("sub");
}

export function setActiveSegment(type: "main" | "sub"): void {
  els.segAddMain.classList.toggle("active", type === "main");
  els.segAddSub.classList.toggle("active", type === "sub");
}

/** Called once, when the page loads. */
export function initAddNewMenu(): void {
  const [container, button, arrow, menu] = [
    "addNew",
    "btnAddNew",
    "btnAddNewMenu",
    "addNewMenu",
  ].map((id) => document.getElementById(id));
  if (!container || !button || !arrow || !menu) return;
  const items = [...menu.querySelectorAll<HTMLElement>("[data-add]")];

  const focusItem = (index: number, byKey = true) => {
    const item = items.at(index % items.length);
    if (item) focusElement(item, { byKey });
  };
  const open = (index: number, byKey = true) => {
    menu.hidden = false;
    arrow.setAttribute("aria-expanded", "true");
    focusItem(index, byKey);
  };
  const close = ({ toArrow = false } = {}) => {
    menu.hidden = true;
    arrow.setAttribute("aria-expanded", "false");
    if (toArrow) focusElement(arrow);
  };

  button.addEventListener("click", () => {
    close();
    els.btnAddNote.click();
  });
  arrow.addEventListener("click", ({ detail }) => {
    if (menu.hidden) open(0, detail === 0);
    else close();
  });
  arrow.addEventListener("keydown", (event) => {
    if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
    event.preventDefault();
    open(event.key === "ArrowDown" ? 0 : -1);
  });
  menu.addEventListener("click", ({ target }) => {
    const item = (target as Element).closest<HTMLElement>("[data-add]");
    if (!item) return;
    // First, so that a dialog of the flow gives the focus back to something visible.
    close({ toArrow: true });
    flowButton(item.dataset.add)?.click();
  });
  menu.addEventListener("keydown", (event) => {
    const current = items.indexOf(document.activeElement as HTMLElement);
    const step = { ArrowDown: current + 1, ArrowUp: current - 1, Home: 0, End: -1 }[event.key];
    if (isTab(event)) close();
    // A shortcut may open a dialog, which gives the focus back to what has it now.
    if (event.ctrlKey && event.key !== "Control") close({ toArrow: true });
    if (event.key === "Escape") {
      event.stopPropagation();
      close({ toArrow: true });
    } else if (step !== undefined) {
      focusItem(step);
    } else {
      return;
    }
    event.preventDefault();
  });
  document.addEventListener("pointerdown", ({ target }) => {
    if (!menu.hidden && !container.contains(target as Node)) close();
  });
}

function flowButton(type: string | undefined): HTMLElement | undefined {
  return { note: els.btnAddNote, main: els.segAddMain, sub: els.segAddSub }[type ?? ""];
}
