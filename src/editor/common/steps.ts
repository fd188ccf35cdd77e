// Long work in small steps. It can be done at once, or in turns that let keys and frames through.

/** Every `yield` is a place to rest. */
export type Steps<Result> = Generator<undefined, Result, undefined>;

const TURN_MS = 12;

export function finish<Result>(steps: Steps<Result>): Result {
  let step = steps.next();
  while (!step.done) step = steps.next();
  return step.value;
}

export interface Work {
  /** Does the rest at once. */
  finish(): void;
  stop(): void;
}

/** Completes with the result of work in turns. */
export function inTurns<Result>(steps: Steps<Result>): Promise<Result> {
  return new Promise((resolve) => void workInTurns(steps, resolve));
}

/** The first turn begins at once. Answers nothing when that was enough. */
export function workInTurns<Result>(
  steps: Steps<Result>,
  done: (result: Result) => void,
  firstTurnMs = TURN_MS,
): Work | null {
  let next: ReturnType<typeof setTimeout> | undefined;
  const work = (milliseconds: number): boolean => {
    clearTimeout(next);
    const end = performance.now() + milliseconds;
    let step = steps.next();
    while (!step.done && performance.now() < end) step = steps.next();
    if (step.done) done(step.value);
    else next = setTimeout(work, 0, TURN_MS);
    return step.done === true;
  };
  if (work(firstTurnMs)) return null;
  return { finish: () => work(Number.POSITIVE_INFINITY), stop: () => clearTimeout(next) };
}
