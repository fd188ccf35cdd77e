// Leads the keyboard through buttons that stand in rows, columns or grids. One of them is a tab stop.

/** Call the returned function whenever the buttons were drawn anew. */
export function followArrowKeys(container: HTMLElement, selector = "button"): () => void {
  // Queried on every call, since a redraw may have replaced the buttons.
  const buttons = () => [...container.querySelectorAll<HTMLElement>(selector)];
  let stop: HTMLElement | undefined;
  const setStop = (next: HTMLElement | undefined) => {
    if (stop) stop.tabIndex = -1;
    stop = next;
    if (stop) stop.tabIndex = 0;
  };

  // Focus that arrives by a click or from a script moves the tab stop as well.
  container.addEventListener("focusin", ({ target }) => {
    if ((target as HTMLElement).matches(selector)) setStop(target as HTMLElement);
  });
  container.addEventListener("keydown", (event) => {
    if (event.ctrlKey || event.altKey || event.metaKey) return;
    const next = neighbour(buttons(), event.target as HTMLElement, event.key);
    if (!next) return;
    event.preventDefault();
    next.focus({ preventScroll: true });
    next.scrollIntoView({ block: "nearest" });
  });
  // After a redraw the first button becomes the tab stop; without any button there is none.
  return () => {
    for (const button of buttons()) button.tabIndex = -1;
    setStop(buttons()[0]);
  };
}

/** Behind the last one comes the first one again. */
function neighbour(buttons: HTMLElement[], from: HTMLElement, key: string) {
  const place = buttons.indexOf(from);
  if (place < 0) return undefined;
  // Of 4 buttons, ArrowRight on the last gives 4 % 4 = 0, the first. ArrowLeft on the first gives
  // -1, which `at` counts from the end.
  const along = { ArrowRight: place + 1, ArrowLeft: place - 1, Home: 0, End: -1 }[key];
  if (along !== undefined) return buttons.at(along % buttons.length);
  const direction = { ArrowDown: 1, ArrowUp: -1 }[key];
  if (!direction) return undefined;

  const here = from.getBoundingClientRect();
  const places = buttons.map((button) => ({ button, ...positionOf(button) }));
  // Half a height of tolerance keeps the own row out: from a button 40px high, only tops more than
  // 20px away count.
  const ahead = places.filter(({ top }) => direction * (top - here.top) > here.height / 2);
  // The nearest row comes first, and in it the least sideways distance. With nothing ahead all
  // buttons compete, so ArrowDown in the last row leads to the top one.
  const [nearest] = (ahead.length > 0 ? ahead : places).sort(
    (a, b) =>
      direction * (a.top - b.top) || Math.abs(a.left - here.left) - Math.abs(b.left - here.left),
  );
  return nearest?.button;
}

function positionOf(button: HTMLElement): { left: number; top: number } {
  const { left, top } = button.getBoundingClientRect();
  return { left, top };
}
