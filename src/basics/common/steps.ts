// Long work in small steps. It can be done at once, or in turns that let keys and frames through.

/** Every `yield` is a place to rest. */
export type Steps<Result> = Generator<undefined, Result, undefined>;

export interface Work {
  /** Does the rest at once. */
  finish(): void;
  stop(): void;
}

const TURN_MS = 12;
/** The back end has others to answer. */
const BACK_END_TURN_MS = 2;
/** While someone types, most of each frame is theirs. */
const TURN_BESIDE_KEYS_MS = 4;
const KEYS_PAUSE_MS = 500;
/** A window that is not on the screen yet gets no frames. */
const LONGEST_PAUSE_MS = 100;
/** Little is left then of the time until the next one. */
const LONG_FRAME_MS = 10;
/** A frame has time for that beside its own work. */
const SHORT_WORK_MS = 4;

/** Works until the given time and answers whether nothing is left to do. */
type Advance = (end: number) => boolean;

/** All work of the page shares one turn a frame: one turn each would hold up the next frame. */
const underWay: Advance[] = [];
let isTurnPlanned = false;
let lastKeyAt = Number.NEGATIVE_INFINITY;

/** Called once by a page that is typed into. */
export function giveWayToKeys(): void {
  const noteKey = () => {
    lastKeyAt = performance.now();
  };
  document.addEventListener("keydown", noteKey, { capture: true, passive: true });
}

export function finish<Result>(steps: Steps<Result>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

/** Does now what fits into the time. The answered steps are the rest. */
export function begin<Result>(steps: Steps<Result>, patienceMs: number): Steps<Result> {
  const step = stepUntil(steps, performance.now() + patienceMs);
  function* rest(): Steps<Result> {
    return step.done ? step.value : yield* steps;
  }
  return rest();
}

/** The first turn begins at once, unless it gets no time. Answers nothing when that was enough. */
export function workInTurns<Result>(
  steps: Steps<Result>,
  done: (result: Result) => void,
  firstTurnMs = TURN_MS,
): Work | null {
  let isStopped = false;
  const advance: Advance = (end) => {
    if (isStopped) return true;
    const step = stepUntil(steps, end);
    if (step.done) done(step.value);
    return step.done === true;
  };
  if (firstTurnMs > 0 && advance(performance.now() + firstTurnMs)) return null;
  underWay.push(advance);
  planTurn();
  const stop = () => {
    isStopped = true;
  };
  return {
    finish() {
      advance(Number.POSITIVE_INFINITY);
      stop();
    },
    stop,
  };
}

/** Completes with the result of work in turns. */
export function inTurns<Result>(steps: Steps<Result>, firstTurnMs?: number): Promise<Result> {
  return new Promise((resolve, reject) => {
    function* settle(): Steps<void> {
      try {
        resolve(yield* steps);
      } catch (error) {
        reject(error);
      }
    }
    workInTurns(settle(), () => {}, firstTurnMs);
  });
}

/** Work that takes long keeps its frame to itself: the promise completes after it. */
export async function inOwnFrame(work: () => void): Promise<void> {
  const began = performance.now();
  work();
  if (performance.now() - began > SHORT_WORK_MS) await new Promise<void>(afterNextFrame);
}

/** At least one step; answers the last one. */
function stepUntil<Result>(steps: Steps<Result>, end: number): IteratorResult<undefined, Result> {
  let step = steps.next();
  while (!step.done && performance.now() < end) step = steps.next();
  return step;
}

function planTurn(): void {
  if (isTurnPlanned || underWay.length === 0) return;
  isTurnPlanned = true;
  afterNextFrame(takeTurn);
}

function turnTime(): number {
  if (typeof document === "undefined") return BACK_END_TURN_MS;
  return performance.now() - lastKeyAt < KEYS_PAUSE_MS ? TURN_BESIDE_KEYS_MS : TURN_MS;
}

function takeTurn(): void {
  isTurnPlanned = false;
  const end = performance.now() + turnTime();
  try {
    while (performance.now() < end) {
      const advance = underWay.shift();
      if (!advance) return;
      // Whoever needs more time lets the others go first.
      if (!advance(end)) underWay.push(advance);
    }
  } finally {
    planTurn();
  }
}

/**
 * Once the next frame is painted: what should be seen first is not kept waiting. The frame after one
 * that took long is due at once, and comes first too.
 */
export function afterNextFrame(callback: () => void): void {
  if (typeof document === "undefined" || document.hidden) {
    setTimeout(callback);
    return;
  }
  let hasRun = false;
  const run = () => {
    if (hasRun) return;
    hasRun = true;
    callback();
  };
  const waitForFrame = (patience: number) => {
    requestAnimationFrame(() => {
      const began = performance.now();
      // The frame itself is painted after its callbacks.
      setTimeout(() => {
        const tookLong = performance.now() - began > LONG_FRAME_MS;
        if (tookLong && patience > 0) waitForFrame(patience - 1);
        else run();
      });
    });
  };
  waitForFrame(2);
  setTimeout(run, LONGEST_PAUSE_MS);
}
