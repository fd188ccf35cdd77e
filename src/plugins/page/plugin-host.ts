// Runs the pages of plugins. One starts when it is needed, and ends when it rests, hangs or breaks the
// rules; at most one panel is to be seen. Each page is a view with a process of its own.
import { takeText } from "../../bridge/page/bridge-object";
import type { ChildViewEvent, ChildViews, JsonText } from "../../desktop/page/child-views";
import { t } from "../../i18n/page/i18n";
import { isValidPluginId } from "../common/plugin-id";
import type { PluginInvokeResult, PluginListEntry, PluginPanel } from "../common/records";
import { createConversation, type HostProviders } from "./conversation";
import { createInterruptions } from "./interruptions";
import {
  awaitOutcome,
  type CommandOutcome,
  createPage,
  describePage,
  PluginHostError,
  type RunningPage,
  type RunningPageInfo,
} from "./running-page";
import { type SuspensionReason, suspensionText } from "./suspension";

export const PLUGIN_HOST_LIMITS = {
  maxRunning: 3,
  /** Without a word from the page. */
  idleMs: 5 * 60_000,
  /** Between two looks at all pages. One that hangs is found at the second. */
  watchMs: 30_000,
  /** From the moment when its process runs, which a busy machine may take long to start. */
  readyTimeoutMs: 5_000,
  startTimeoutMs: 30_000,
  commandTimeoutMs: 10 * 60_000,
};

export interface PluginTheme {
  mode: "light" | "dark";
  tokens: Record<string, string>;
}

export interface PanelInfo {
  pluginId: string;
  panelId: string;
  title: string;
}

/** Where panels are to be seen, one at a time. */
export interface PanelContainer {
  /** Until `drawn` is fulfilled there is nothing to be seen of the page. */
  show(info: PanelInfo, viewKey: string, drawn: Promise<void>): void;
  hide(): void;
}

export interface PluginHostOptions {
  views: ChildViews;
  container: PanelContainer;
  /** Until then nothing starts by itself: the window has other work. */
  started: Promise<unknown>;
  /** Lasts until the application ends. This page is loaded anew for every wiki. */
  memory: Pick<Storage, "getItem" | "setItem">;
  /** Hands a plugin's request to the back end, the parameters as JSON text. */
  invoke(pluginId: string, method: string, parameters: JsonText): Promise<PluginInvokeResult>;
  /** What they answer takes the place of what the plugin sent. */
  providers: HostProviders;
  /** The keys that a panel passes on, since the window hears none of those pressed inside it. */
  onKey(key: "escape" | "palette"): void;
  /** No page of the plugin is left to hear an answer. */
  onEnded(pluginId: string): void;
  /** Called after a page was ended that hung or had crashed. */
  onUnresponsive(page: { id: string }): void;
  onSuspended(id: string, reason: string): void;
  /** The window's colours and fonts, now. */
  getTheme(): PluginTheme;
  /** A page's name for screen readers. */
  labelOf(page: RunningPage): string;
  /** Asked only for languages that come with a language pack. */
  textsOf(pluginId: string): { locale: string; texts: Record<string, string> };
}

/** In the memory, once the user has stopped all plugins: none starts by itself any more. */
const ALL_STOPPED = "vrelka-wiki.pluginsStopped";

/** Why something of a page doesn't load, as it reports it. */
const PROBLEMS = ["missingFile", "inlineScript", "brokenScript", "blocked"] as const;

export type PluginHost = ReturnType<typeof createPluginHost>;

export function createPluginHost(options: PluginHostOptions) {
  const { views, container } = options;
  const limits = PLUGIN_HOST_LIMITS;
  /** By key, in the order of their start. */
  const pages = new Map<string, RunningPage>();
  /** Until the user starts them again. */
  const suspended = new Map<string, SuspensionReason>();
  /** Hung or crashed: they don't start by themselves again. */
  const failed = new Set<string>();
  /** The user wants them to run without being asked for. */
  const kept = new Set<string>();
  const listeners = new Set<() => void>();
  let shown: RunningPage | undefined;
  let language = "de";
  let runCount = 0;
  let watch: ReturnType<typeof setInterval> | undefined;
  let keptAreStarting = false;

  const hasFocus = async (page: RunningPage) => page === shown && (await views.hasFocus(page.key));
  const interruptions = createInterruptions(hasFocus);
  const conversation = createConversation({
    ...options,
    invoke: (page, method, parameters) =>
      interruptions.admit(page, method, () => options.invoke(page.id, method, parameters)),
    post: (page, message) => views.post(page.key, message),
    postLong: (page, message, waiting) =>
      views.postLong(page.key, message, "result", takeText(waiting)),
    strike,
    own: {
      "host.log": (page, { message }) => log(page, String(message ?? "")),
      "host.problem": (page, { problem, what }) => {
        const reason = PROBLEMS.find((one) => one === problem);
        const text = reason ? t(`app.plugUi.host.${reason}`, { what: String(what) }) : "";
        if (text) log(page, text);
        return text;
      },
      "host.drawn": (page) => page.settleDrawn(),
      "host.commandResult": (page, { runId, ok, message }) =>
        page.runs.get(runId)?.settle({
          ok: ok === true,
          message: String(message ?? "").slice(0, 500),
        }),
      "host.key": async (page, { key }) => {
        const isKnown = key === "escape" || key === "palette";
        if (isKnown && (await hasFocus(page))) options.onKey(key);
      },
    },
  });
  views.listen(receive);

  function log(page: RunningPage, message: string): void {
    page.log = [...page.log, message.slice(0, 500)].slice(-20);
    tellListeners();
  }

  function receive(event: ChildViewEvent): void {
    const page = pages.get(event.key);
    if (!page) return;
    if (event.kind === "standing") expectReady(page, limits.readyTimeoutMs);
    if (event.kind === "ended") endUnresponsive(page);
    // Nothing more is heard of it.
    if (event.kind === "flooded") suspend(page.id, "flood");
    if (event.kind !== "message") return;
    const message = conversation.accept(page, event.message, event.size);
    if (message?.type === "ready") becomeReady(page);
    // Its word that it is ready waits behind what it has sent before.
    else if (message && !page.isReady) expectReady(page, limits.readyTimeoutMs);
    if (message?.type === "request") conversation.answer(page, message, event.params);
  }

  function becomeReady(page: RunningPage): void {
    if (page.isReady) return;
    page.isReady = true;
    clearTimeout(page.tooLate);
    page.settleReady();
    send(page, "theme", options.getTheme());
    if (language !== "de") send(page, "language", languageOf(page));
    if (page === shown) send(page, "panel-shown");
    tellListeners();
  }

  // Starting and ending

  function launch(
    place: Pick<RunningPage, "key" | "id" | "panelId" | "title">,
    file: string,
    isAutomatic = false,
  ): RunningPage {
    makeRoom(isAutomatic);
    const page = createPage(place);
    pages.set(page.key, page);
    expectReady(page, limits.startTimeoutMs);
    views.open(page.key, `vrelka-plugin://${page.id}/${file}`, {
      label: options.labelOf(page),
      awake: kept.has(page.id),
    });
    watch ??= setInterval(lookAtAll, limits.watchMs);
    tellListeners();
    return page;
  }

  function expectReady(page: RunningPage, limit: number): void {
    clearTimeout(page.tooLate);
    if (page.isReady) return;
    page.tooLate = setTimeout(() => {
      page.settleReady(new PluginHostError("READY_TIMEOUT"));
      end(page);
    }, limit);
  }

  /** What rested longest goes first. What the user keeps running goes last, and never by itself. */
  function makeRoom(isAutomatic: boolean): void {
    while (pages.size >= limits.maxRunning) {
      const [first] = [...pages.values()]
        .filter((page) => page !== shown && !(isAutomatic && kept.has(page.id)))
        .sort(
          (one, other) =>
            Number(kept.has(one.id)) - Number(kept.has(other.id)) ||
            one.lastActive - other.lastActive,
        );
      if (!first) return;
      end(first);
    }
  }

  function end(page: RunningPage): void {
    if (!pages.delete(page.key)) return;
    conversation.end(page);
    clearTimeout(page.tooLate);
    for (const run of [...page.runs.values()]) run.fail(new PluginHostError("STOPPED"));
    page.settleReady(new PluginHostError("STOPPED"));
    views.close(page.key);
    if (!isRunning(page.id)) options.onEnded(page.id);
    if (page === shown) {
      shown = undefined;
      container.hide();
    }
    if (pages.size === 0) {
      clearInterval(watch);
      watch = undefined;
    }
    tellListeners();
  }

  function endUnresponsive(page: RunningPage): void {
    failed.add(page.id);
    end(page);
    options.onUnresponsive(page);
  }

  function strike(page: RunningPage, reason: SuspensionReason): void {
    page.strikes += 1;
    console.warn(`[Plugin ${page.id}] Verstoß ${page.strikes}/3: ${suspensionText(reason)}`);
    if (page.strikes === 3) suspend(page.id, reason);
  }

  function lookAtAll(): void {
    for (const page of [...pages.values()]) {
      if (page.isAskedForLife) {
        endUnresponsive(page);
      } else if (isIdle(page)) {
        end(page);
      } else if (page.isReady) {
        page.isAskedForLife = true;
        send(page, "ping");
      }
    }
  }

  function isIdle(page: RunningPage): boolean {
    const isWanted = page === shown || (page.panelId === null && kept.has(page.id));
    const isBusy = page.pending.size > 0 || page.runs.size > 0;
    return !isWanted && !isBusy && Date.now() - page.lastActive > limits.idleMs;
  }

  /** Raises for a suspended plugin, unless it is the user who starts it. */
  function allow(id: string, userInitiated: boolean): void {
    if (!isValidPluginId(id)) throw new PluginHostError("BAD_ID");
    if (userInitiated) suspended.delete(id);
    else if (suspended.has(id)) throw new PluginHostError("PLUGIN_SUSPENDED");
  }

  function startBackground(id: string, isAutomatic = false): RunningPage {
    const running = pages.get(id);
    if (running) {
      running.lastActive = Date.now();
      return running;
    }
    return launch({ key: id, id, panelId: null, title: "" }, "index.html", isAutomatic);
  }

  async function startKept(): Promise<void> {
    if (keptAreStarting) return;
    keptAreStarting = true;
    await options.started;
    for (const id of kept) {
      if (options.memory.getItem(ALL_STOPPED)) break;
      if (pages.has(id) || suspended.has(id) || failed.has(id)) continue;
      // One by one, so that nobody notices.
      if (!(await isInTime(id)) && !(await isInTime(id))) failed.add(id);
    }
    keptAreStarting = false;
  }

  /** On a busy machine a sound plugin can miss its time once. */
  async function isInTime(id: string): Promise<boolean> {
    try {
      await startBackground(id, true).ready;
      return true;
    } catch (error) {
      return (error as PluginHostError).code !== "READY_TIMEOUT";
    }
  }

  const endAll = () => [...pages.values()].forEach(end);

  function stop(id: string): boolean {
    const own = [...pages.values()].filter((page) => page.id === id);
    own.forEach(end);
    return own.length > 0;
  }

  function suspend(id: string, reason: SuspensionReason): void {
    suspended.set(id, reason);
    stop(id);
    tellListeners();
    options.onSuspended(id, suspensionText(reason));
  }

  /** The plugin is gone or switched off. */
  function forget(id: string): void {
    for (const plugins of [suspended, failed, kept]) plugins.delete(id);
    stop(id);
  }

  const isRunning = (id: string) => [...pages.values()].some((page) => page.id === id);

  // Events

  function send(page: RunningPage, name: string, payload: unknown = null): void {
    views.post(page.key, { type: "event", name, payload });
  }

  function sendToAll(name: string, payloadFor: (page: RunningPage) => unknown): void {
    for (const page of pages.values()) if (page.isReady) send(page, name, payloadFor(page));
  }

  function languageOf({ id }: RunningPage) {
    const isOwn = language === "de" || language === "en";
    return { language, ...(!isOwn && options.textsOf(id)) };
  }

  function tellListeners(): void {
    for (const listener of [...listeners]) listener();
  }

  return {
    /** Fulfilled when the plugin's background page can be spoken to. */
    async start(id: string, { userInitiated = false } = {}): Promise<void> {
      allow(id, userInitiated);
      failed.delete(id);
      await startBackground(id).ready;
    },
    stop,
    endAll,
    /** From now on only what the user calls runs, until the application starts again. */
    stopAll(): void {
      endAll();
      options.memory.setItem(ALL_STOPPED, "yes");
    },
    /** Until the user starts it again. */
    suspend,

    async runCommand(id: string, commandId: string): Promise<CommandOutcome> {
      if (!isValidPluginId(commandId)) throw new PluginHostError("BAD_COMMAND");
      allow(id, false);
      failed.delete(id);
      const page = startBackground(id);
      await page.ready;
      if (pages.get(page.key) !== page) throw new PluginHostError("STOPPED");
      page.lastActive = Date.now();
      runCount += 1;
      const runId = `c${runCount}`;
      const outcome = awaitOutcome(page, runId, limits.commandTimeoutMs);
      send(page, "command", { id: commandId, runId });
      return outcome;
    },

    /** Fulfilled when the panel can be spoken to. */
    async openPanel(panel: Pick<PluginPanel, "pluginId" | "id" | "title" | "page">): Promise<void> {
      const { pluginId, id: panelId, page: file } = panel;
      allow(pluginId, true);
      if (!isValidPluginId(panelId)) throw new PluginHostError("BAD_ID");
      if (!isSafePage(file)) throw new PluginHostError("BAD_PAGE");
      failed.delete(pluginId);
      const key = `${pluginId}/${panelId}`;
      const title = panel.title.slice(0, 60);
      if (shown?.isReady && shown.key !== key) send(shown, "panel-hidden");
      const page = pages.get(key) ?? launch({ key, id: pluginId, panelId, title }, file);
      page.lastActive = Date.now();
      shown = page;
      container.show({ pluginId, panelId, title }, key, page.drawn);
      if (page.isReady) send(page, "panel-shown");
      tellListeners();
      await page.ready;
    },
    /** The page goes on for a while, and opens as it was left. */
    closePanel(): boolean {
      const page = shown;
      if (!page) return false;
      shown = undefined;
      if (page.isReady) send(page, "panel-hidden");
      container.hide();
      tellListeners();
      return true;
    },
    getOpenPanel: (): PanelInfo | null =>
      shown?.panelId ? { pluginId: shown.id, panelId: shown.panelId, title: shown.title } : null,

    /** To all pages of a plugin; false when none hears it. */
    send(id: string, name: string, payload: unknown): boolean {
      const hearing = [...pages.values()].filter((page) => page.id === id && page.isReady);
      for (const page of hearing) send(page, name, payload);
      return hearing.length > 0;
    },
    /** Call it when the window looks different. */
    renewTheme: () => sendToAll("theme", options.getTheme),
    /** Also for the same language: a language pack may have brought new texts. */
    setLanguage(given: string): void {
      language = given;
      sendToAll("language", languageOf);
    },
    /** After a change of language; panel titles by the key of their page. */
    relabel(titles: ReadonlyMap<string, string>): void {
      for (const page of pages.values()) {
        page.title = titles.get(page.key)?.slice(0, 60) || page.title;
        views.label(page.key, options.labelOf(page));
      }
    },

    /** Ends what is no longer enabled and starts what the user keeps running. */
    followList(plugins: readonly PluginListEntry[]): void {
      const enabled = new Map(
        plugins.filter(({ status }) => status === "enabled").map((entry) => [entry.id, entry]),
      );
      const known = [...pages.values()]
        .map((page) => page.id)
        .concat(...suspended.keys(), ...failed);
      for (const id of known) if (!enabled.has(id)) forget(id);
      for (const { id } of plugins) {
        const { keepRunning, background } = enabled.get(id) ?? {};
        if (keepRunning === true && background !== false) kept.add(id);
        else kept.delete(id);
      }
      void startKept();
    },
    mayOpenNote: interruptions.mayOpenNote,
    isKeptRunning: (id: string) => kept.has(id),
    isRunning,
    /** Nothing for a plugin that may run. */
    whySuspended(id: string): string | undefined {
      const reason = suspended.get(id);
      return reason && suspensionText(reason);
    },
    getRunning: (): RunningPageInfo[] => [...pages.values()].map(describePage),
    /** Called after every change of what runs. */
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

function isSafePage(file: string): boolean {
  const isPage = /^[A-Za-z0-9][A-Za-z0-9._/-]{0,98}\.html$/.test(file);
  return isPage && file.split("/").every((part) => part !== "" && !part.startsWith("."));
}
