// Editor and preview show the same passage: while one of them is scrolled, and when one comes into sight.
import type { PreviewPane, TextPane } from "./text-panes";

type Side = "editor" | "preview";

interface Panes {
  editor: TextPane;
  preview: PreviewPane;
}

/** A line, and how far down in the pane it stands, as a share of its height. */
interface Passage {
  line: number;
  down: number;
}

const SIDES = ["editor", "preview"] as const;
/** Less than the space below the text; a smaller step would only make the preview tremble. */
const NOTICEABLE = 40;
/** The editor measures lines that come into sight, and then knows better where they are. */
const FRAMES_TO_SETTLE = 4;

let enabled = true;
/** The side that the user scrolls; the other one's echo is ignored meanwhile. */
let leader: Side | null = null;
let turn = 0;
/** Null as long as both stand at places of their own. */
let scrolledLast: Side | null = "editor";
let shown: {
  panes: Panes;
  place: (side: Side, offset: number) => void;
  isWherePlaced: (side: Side) => boolean;
} | null = null;
/** What a change of the view has put into sight: who goes back without having scrolled sees just the same. */
let held: Passage | null = null;
/** Where both were last: elements taken out of the page forget it. */
let offsets: Record<Side, number> = { editor: 0, preview: 0 };

export function setSyncScrollEnabled(on: boolean): void {
  enabled = on;
}

/** After the preview has grown: what is being written in the editor stays in sight there too. */
export function keepPreviewInStep(): void {
  if (!shown || !enabled || scrolledLast !== "editor") return;
  const { panes, place } = shown;
  if (!isInSight(panes.editor) || !isInSight(panes.preview)) return;
  const offset = offsetOf(passageIn(panes.editor), panes.preview);
  if (Math.abs(offset - panes.preview.scroller.scrollTop) <= NOTICEABLE) return;
  lead("editor", 1);
  place("preview", offset);
}

/** Brings both sides back to where the reader left them, each to a place of its own, unless they scroll first. */
export function restorePlaces(places: Partial<Record<Side, number>>): void {
  const own = shown;
  if (!own) return;
  const { scroller, whenDrawn } = own.panes.preview;
  const restore = (side: Side) => {
    const offset = places[side];
    if (shown === own && typeof offset === "number") own.place(side, offset);
  };
  scrolledLast = null;
  lead("preview", FRAMES_TO_SETTLE, () => restore("editor"));
  restore("editor");
  const before = scroller.scrollTop;
  whenDrawn(() => {
    if (scrolledLast === null && scroller.scrollTop === before) restore("preview");
  });
}

/**
 * For what shows, hides or widens the panes: one that was in sight keeps its passage, and one that appears
 * shows the same.
 */
export function keepPassage(change: () => void): void {
  const before = shown;
  const passages = new Map<Side, Passage>();
  for (const side of SIDES) {
    const pane = before?.panes[side];
    if (!before || !pane || !isInSight(pane)) continue;
    passages.set(side, (before.isWherePlaced(side) && held) || passageIn(pane));
  }
  change();
  const [any = null] = passages.values();
  if (!before || !any) return;
  held = any;
  const show = (side: Side) => {
    const pane = before.panes[side];
    if (isInSight(pane)) before.place(side, offsetOf(passages.get(side) ?? any, pane));
  };
  const settle = () => {
    if (shown !== before) return;
    show("editor");
    // Whoever scrolls already goes on from there; the editor moves by itself as well.
    if (before.isWherePlaced("preview")) show("preview");
  };
  lead(passages.has("editor") ? "editor" : "preview", FRAMES_TO_SETTLE, settle);
  for (const side of SIDES) show(side);
  if (!passages.has("preview")) before.panes.preview.whenDrawn(settle);
}

/** `stay` puts both where their forerunners were. Returns the function that ends it. */
export function syncScrolling(panes: Panes, { stay = false } = {}): () => void {
  const ending = new AbortController();
  /** Where each was put from here. The engine may report that much later. */
  const placed = new Map<Side, number>();
  const place = (side: Side, offset: number) => {
    const { scroller } = panes[side];
    scroller.scrollTop = offset;
    placed.set(side, scroller.scrollTop);
  };
  const isWherePlaced = (side: Side) => panes[side].scroller.scrollTop === placed.get(side);
  const listen = (side: Side, other: Side, frames: number) => {
    const { scroller } = panes[side];
    let planned = false;
    let isDown = true;
    const bringAlong = () => {
      const offset = offsetOf(passageIn(panes[side]), panes[other]);
      const way = offset - panes[other].scroller.scrollTop;
      // Who writes on at the end scrolls down, and would see the preview go up until the line is drawn.
      const trembles = side === "editor" && way > 0 !== isDown && Math.abs(way) <= NOTICEABLE;
      if (!trembles) place(other, offset);
    };
    const follow = () => {
      planned = false;
      if (!enabled || !isInSight(panes[other]) || scrollRoom(scroller) === 0) return;
      scrolledLast = side;
      held = null;
      // The editor measures its lines after it has moved.
      lead(side, frames, side === "preview" ? bringAlong : undefined);
      bringAlong();
    };
    const onScroll = () => {
      isDown = scroller.scrollTop > offsets[side];
      offsets[side] = scroller.scrollTop;
      if (planned || isWherePlaced(side) || (leader && leader !== side)) return;
      planned = true;
      requestAnimationFrame(follow);
    };
    scroller.addEventListener("scroll", onScroll, { passive: true, signal: ending.signal });
  };
  if (stay) {
    lead("editor", 2);
    panes.editor.scroller.scrollTop = offsets.editor;
    panes.preview.scroller.scrollTop = offsets.preview;
  } else {
    offsets = { editor: 0, preview: 0 };
    scrolledLast = "editor";
  }
  listen("preview", "editor", FRAMES_TO_SETTLE);
  listen("editor", "preview", 1);
  held = null;
  const own = { panes, place, isWherePlaced };
  shown = own;
  return () => {
    ending.abort();
    if (shown === own) shown = null;
  };
}

/** What stands at the upper edge; over the last stretch more and more what stands at the lower one. */
function passageIn({ scroller, lineAt }: TextPane): Passage {
  const { scrollTop, clientHeight } = scroller;
  const left = scrollRoom(scroller) - scrollTop;
  const down = scrollTop <= 0 ? 0 : Math.max(0, 1 - left / clientHeight);
  return { line: lineAt(scrollTop + down * clientHeight), down };
}

function offsetOf({ line, down }: Passage, { scroller, heightOf }: TextPane): number {
  // Above the first line each pane has some space of its own.
  return line <= 0 ? 0 : Math.max(0, heightOf(line) - down * scroller.clientHeight);
}

function lead(side: Side, frames: number, eachFrame = () => {}): void {
  leader = side;
  turn += 1;
  const mine = turn;
  const wait = (left: number) => {
    if (mine !== turn) return;
    if (left === 0) leader = null;
    else {
      requestAnimationFrame(() => {
        if (mine !== turn) return;
        eachFrame();
        wait(left - 1);
      });
    }
  };
  wait(frames);
}

const isInSight = ({ scroller }: TextPane): boolean => scroller.clientHeight > 0;

function scrollRoom(element: HTMLElement): number {
  return Math.max(0, element.scrollHeight - element.clientHeight);
}
