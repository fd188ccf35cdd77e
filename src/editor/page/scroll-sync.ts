// Scrolls editor and preview together: each stands at the same share of its height.

type Side = "editor" | "preview";

/** Less than the space below the text; a smaller step would only make the preview tremble. */
const NOTICEABLE = 40;

let enabled = true;
/** The side that the user scrolls; the other one's echo is ignored meanwhile. */
let leader: Side | null = null;
let turn = 0;
let scrolledLast: Side = "editor";
let catchUp = () => {};
let returnTo = (_side: Side, _offset: number) => {};
/** Where both were last: elements taken out of the page forget it. */
let offsets: Record<Side, number> = { editor: 0, preview: 0 };

export function setSyncScrollEnabled(on: boolean): void {
  enabled = on;
}

/** After the preview has grown: what is being written in the editor stays in sight there too. */
export function keepPreviewInStep(): void {
  catchUp();
}

/** Brings a side back to where the reader left it. The other one has a place of its own to return to. */
export function restorePlace(side: Side, offset: number): void {
  returnTo(side, offset);
}

/** `stay` puts both where their forerunners were. Returns the function that ends it. */
export function syncScrolling(
  editor: HTMLElement,
  preview: HTMLElement,
  { stay = false } = {},
): () => void {
  const ending = new AbortController();
  const counterpart = (from: HTMLElement, to: HTMLElement) =>
    (from.scrollTop / Math.max(1, scrollRoom(from))) * scrollRoom(to);
  /** Where each was put from here. The engine may report that much later. */
  const placed = new Map<HTMLElement, number>();
  const place = (element: HTMLElement, offset: number) => {
    element.scrollTop = offset;
    placed.set(element, element.scrollTop);
  };
  const listen = (side: Side, from: HTMLElement, to: HTMLElement, echoFrames: number) => {
    let planned = false;
    const follow = () => {
      planned = false;
      if (!enabled || scrollRoom(from) === 0) return;
      scrolledLast = side;
      lead(side, echoFrames);
      place(to, counterpart(from, to));
    };
    const onScroll = () => {
      offsets[side] = from.scrollTop;
      const isEcho = from.scrollTop === placed.get(from);
      if (planned || isEcho || (leader && leader !== side)) return;
      planned = true;
      requestAnimationFrame(follow);
    };
    from.addEventListener("scroll", onScroll, { passive: true, signal: ending.signal });
  };
  if (stay) {
    lead("editor", 2);
    editor.scrollTop = offsets.editor;
    preview.scrollTop = offsets.preview;
  } else {
    offsets = { editor: 0, preview: 0 };
    scrolledLast = "editor";
  }
  // The editor measures its lines after it has moved and then reports once more.
  listen("preview", preview, editor, 2);
  listen("editor", editor, preview, 1);
  catchUp = () => {
    if (!enabled || scrolledLast !== "editor") return;
    const offset = counterpart(editor, preview);
    if (Math.abs(offset - preview.scrollTop) <= NOTICEABLE) return;
    lead("editor", 1);
    place(preview, offset);
  };
  returnTo = (side, offset) => {
    scrolledLast = "preview";
    lead("preview", 3);
    place(side === "editor" ? editor : preview, offset);
  };
  return () => {
    ending.abort();
    catchUp = () => {};
    returnTo = () => {};
  };
}

function lead(side: Side, frames: number): void {
  leader = side;
  turn += 1;
  const mine = turn;
  const wait = (left: number) => {
    if (mine !== turn) return;
    if (left === 0) leader = null;
    else requestAnimationFrame(() => wait(left - 1));
  };
  wait(frames);
}

function scrollRoom(element: HTMLElement): number {
  return Math.max(0, element.scrollHeight - element.clientHeight);
}
