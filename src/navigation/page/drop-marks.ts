// Shows on the page where a dragged entry would go. One place at a time has marks.

const MARKS = ["drag-over", "invalid", "drag-over-top", "drag-over-bottom"];

let marked: { element: Element; marks: string } | null = null;

/** Called on every movement of the pointer: changes the page only when the marks are others. */
export function markDropTarget(element: Element, ...wanted: string[]): void {
  const marks = wanted.join(" ");
  if (marked?.element === element && marked.marks === marks) return;
  clearDropMarks();
  element.classList.add(...wanted);
  marked = { element, marks };
}

export function clearDropMarks(): void {
  marked?.element.classList.remove(...MARKS);
  marked = null;
}
