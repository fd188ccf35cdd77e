// A page of a plugin that runs: the invisible one that carries out the plugin's commands, or a panel.

export interface RunningPage {
  /** The plugin's identifier; for a panel followed by a slash and the panel's. */
  readonly key: string;
  readonly id: string;
  /** Null for the page that carries out commands. */
  readonly panelId: string | null;
  title: string;
  readonly startedAt: number;
  lastActive: number;
  /** Its open requests, each with the timer that ends it. */
  readonly pending: Map<string, ReturnType<typeof setTimeout>>;
  readonly runs: Map<unknown, CommandRun>;
  /** How often it broke the rules. */
  strikes: number;
  log: string[];
  /** Fulfilled when the page hears events. */
  readonly ready: Promise<void>;
  isReady: boolean;
  /** Ends it if it isn't ready by then. */
  tooLate?: ReturnType<typeof setTimeout>;
  settleReady(error?: PluginHostError): void;
  /** Fulfilled when the panel can be seen. */
  readonly drawn: Promise<void>;
  settleDrawn(): void;
  /** It has not said anything since it was asked for a sign of life. */
  isAskedForLife: boolean;
  /** Until then it opens no dialog: the user has just closed one without an answer. */
  noDialogBefore: number;
}

export interface CommandRun {
  /** What it has brought before the user so far. */
  readonly shown: Set<"note" | "dialog">;
  settle(outcome: CommandOutcome): void;
  fail(error: PluginHostError): void;
}

export interface CommandOutcome {
  ok: boolean;
  message: string;
}

export type PluginHostErrorCode =
  | "BAD_ID"
  | "BAD_COMMAND"
  | "BAD_PAGE"
  | "PLUGIN_SUSPENDED"
  | "READY_TIMEOUT"
  | "STOPPED"
  | "COMMAND_TIMEOUT";

/** The code says all; whoever shows it has the words. */
export class PluginHostError extends Error {
  readonly code: PluginHostErrorCode;

  constructor(code: PluginHostErrorCode) {
    super(code);
    this.code = code;
  }
}

export function createPage(
  place: Pick<RunningPage, "key" | "id" | "panelId" | "title">,
): RunningPage {
  let settleReady: RunningPage["settleReady"] = () => {};
  const ready = new Promise<void>((resolve, reject) => {
    settleReady = (error) => (error ? reject(error) : resolve());
  });
  // Nobody may be waiting for it.
  ready.catch(() => {});
  let settleDrawn = () => {};
  const drawn = new Promise<void>((resolve) => {
    settleDrawn = resolve;
  });
  const now = Date.now();
  return {
    ...place,
    startedAt: now,
    lastActive: now,
    pending: new Map(),
    runs: new Map(),
    strikes: 0,
    log: [],
    ready,
    isReady: false,
    settleReady,
    drawn,
    settleDrawn,
    isAskedForLife: false,
    noDialogBefore: 0,
  };
}

/** Completes when the page reports the outcome of the command. */
export function awaitOutcome(
  page: RunningPage,
  runId: string,
  timeoutMs: number,
): Promise<CommandOutcome> {
  return new Promise<CommandOutcome>((resolve, reject) => {
    const tooLate = setTimeout(() => reject(new PluginHostError("COMMAND_TIMEOUT")), timeoutMs);
    const finish =
      <Value>(settle: (value: Value) => void) =>
      (value: Value) => {
        clearTimeout(tooLate);
        settle(value);
      };
    page.runs.set(runId, { shown: new Set(), settle: finish(resolve), fail: finish(reject) });
  }).finally(() => page.runs.delete(runId));
}

/** What the settings show of it. */
export interface RunningPageInfo
  extends Pick<RunningPage, "key" | "id" | "panelId" | "startedAt" | "lastActive" | "strikes"> {
  kind: "background" | "panel";
  lastLog: string;
}

export function describePage(page: RunningPage): RunningPageInfo {
  const { key, id, panelId, startedAt, lastActive, strikes, log } = page;
  const kind = panelId === null ? "background" : "panel";
  return { key, id, panelId, kind, startedAt, lastActive, strikes, lastLog: log.at(-1) ?? "" };
}
