// How the back end answers requests. Each feature fills a table with one line for every channel: which
// window may ask, which arguments are allowed, and the function that answers. Nothing unchecked passes.
import { messageOf } from "../../basics/common/errors";
import type { DesktopWindow } from "../../desktop/desktop";
import type { RequestChannel, RequestsByFeature, Result } from "../common/contract";

/** A channel that a feature declares but does not answer, or answers wrongly, does not compile. */
export type AnswersOf<Feature extends keyof RequestsByFeature> = AnswersTo<
  keyof RequestsByFeature[Feature]
>;

/** For a part of a feature's table: `AnswersTo<`fs:${string}`>`. */
export type AnswersTo<Channels> = {
  readonly [Channel in Extract<RequestChannel, Channels>]: Answer<Result<Channel>>;
};

/** What the composition root must fill. */
export type AnswersOfAllFeatures = {
  readonly [Feature in keyof RequestsByFeature]: () => AnswersOf<Feature>;
};

/** Made by `fromAnyWindow`, `fromMainWindow`, `fromWizard` and `inWiki`. */
export interface Answer<Value> {
  readonly sender: "any" | "main" | "wizard";
  /** Replaces the answer while the application is locked. */
  readonly whileLocked?: () => Value;
  run(request: CheckedRequest): Value | Promise<Value>;
}

/** What the registry asks the application about. */
export interface RequestSurroundings {
  getMainWindow(): DesktopWindow | undefined;
  getWizardWindow(): DesktopWindow | undefined;
  isAppLocked(): boolean;
  /** The folder of the open wiki; raises an error when there is none, and when it is gone unless it `mayBeAway`. */
  requireOpenWiki(mayBeAway?: boolean): string;
  /** Without it a page gets the message of the error. */
  describeFailure?(error: unknown): FailureDescription;
}

/** What a page learns of a failure. */
export interface FailureDescription {
  error: string;
  code?: string | undefined;
}

export interface RequestEvent {
  window: DesktopWindow;
  mainFrame: boolean;
  /** Nobody may see the answer before the lock is open. */
  ahead?: boolean;
}

export interface RequestRegistry {
  /** A second answer for a channel is a programming error and raises one. */
  add(answers: object): void;
  describeFailure(error: unknown): FailureDescription;
  invoke(channel: string, event: RequestEvent, args: unknown[]): Promise<unknown>;
}

/** Answers the value, now with its type, or raises the sentence that says what is wrong with it. */
export type ArgumentRule<T> = (value: unknown) => T;

export type ArgumentRules<Values extends unknown[]> = readonly [
  ...{ [Index in keyof Values]: ArgumentRule<Values[Index]> },
];

/** For answers that look at the value themselves. */
export const anyValue: ArgumentRule<unknown> = (value) => value;

/** Stands for no argument: here the function is handed the window that asks. */
export const askingWindow: ArgumentRule<DesktopWindow> = () => {
  throw new Error("The registry puts the window in.");
};

interface CheckedRequest {
  check<Values extends unknown[]>(rules: ArgumentRules<Values>): Values;
  requireOpenWiki(mayBeAway?: boolean): string;
}

type Work<Values extends unknown[], Value> = (...values: Values) => Value | Promise<Value>;
type Options<Value> = Pick<Answer<NoInfer<Value>>, "whileLocked">;
interface WikiOptions<Value> extends Options<Value> {
  /** For what can wait until the wiki's drive is back. */
  mayBeAway?: boolean;
}

/** The main window and the set-up window. */
export const fromAnyWindow = answersTo("any");
export const fromMainWindow = answersTo("main");
export const fromWizard = answersTo("wizard");

/** For the main window while a wiki is open; its folder comes before the arguments. */
export function inWiki<Values extends unknown[], Value>(
  rules: ArgumentRules<Values>,
  work: Work<[projectPath: string, ...Values], Value>,
  { mayBeAway, ...options }: WikiOptions<Value> = {},
): Answer<Value> {
  return {
    ...options,
    sender: "main",
    run({ check, requireOpenWiki }) {
      const values = check(rules);
      return work(requireOpenWiki(mayBeAway), ...values);
    },
  };
}

function answersTo(sender: Answer<unknown>["sender"]) {
  return <Values extends unknown[], Value>(
    rules: ArgumentRules<Values>,
    work: Work<Values, Value>,
    options?: Options<Value>,
  ): Answer<Value> => ({ ...options, sender, run: ({ check }) => work(...check(rules)) });
}

export function createRequestRegistry(surroundings: RequestSurroundings): RequestRegistry {
  const known = new Map<string, Answer<unknown>>();
  return {
    describeFailure: (error) =>
      surroundings.describeFailure?.(error) ?? {
        error: messageOf(error),
      },
    add(answers) {
      for (const [channel, answer] of Object.entries(answers)) {
        if (known.has(channel)) throw new Error(`Channel "${channel}" has an answer already.`);
        known.set(channel, answer);
      }
    },
    async invoke(channel, event, args) {
      const answer = known.get(channel);
      if (!answer) throw new Error(`No handler registered for '${channel}'`);
      checkSender(channel, answer.sender, event, surroundings);
      const isLocked = surroundings.isAppLocked();
      if (event.ahead && isLocked) throw new Error("Vrelka-Wiki ist gesperrt.");
      if (answer.whileLocked && isLocked) return answer.whileLocked();
      return answer.run({
        check: (rules) => checkArguments(channel, rules, args, event.window),
        requireOpenWiki: surroundings.requireOpenWiki,
      });
    },
  };
}

/** A window's page may hold frames of strangers; only the page itself is ever answered. */
function checkSender(
  channel: string,
  sender: Answer<unknown>["sender"],
  { window, mainFrame }: RequestEvent,
  { getMainWindow, getWizardWindow }: RequestSurroundings,
): void {
  const isOwn = mainFrame && window && !window.destroyed;
  const isMain = isOwn && window === getMainWindow();
  const isWizard = isOwn && window === getWizardWindow();
  if (!isMain && !isWizard) {
    throw new Error(`IPC-Aufruf "${channel}" stammt nicht aus einem Fenster der App.`);
  }
  if (sender === "main" && !isMain) {
    const error = new Error("IPC-Aufruf stammt nicht aus dem Hauptfenster.");
    throw Object.assign(error, { code: "IPC_SENDER_INVALID" });
  }
  if (sender === "wizard" && !isWizard) {
    throw new Error("IPC-Aufruf stammt nicht aus dem Einrichtungsfenster.");
  }
}

/** Further arguments are left out. */
function checkArguments<Values extends unknown[]>(
  channel: string,
  rules: ArgumentRules<Values>,
  args: unknown[],
  window: DesktopWindow,
): Values {
  const given = args.values();
  try {
    return rules.map((rule) =>
      rule === askingWindow ? window : rule(given.next().value),
    ) as Values;
  } catch (error) {
    const detail = messageOf(error);
    const message = `Ungültige Argumente für ${channel}: ${detail}`;
    throw Object.assign(new Error(message), { code: "IPC_ARGUMENT_INVALID" });
  }
}
