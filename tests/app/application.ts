// Starts the built application on its own profile and drives its windows as a user would.
import { execFileSync, spawn } from "node:child_process";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  writeFileSync,
} from "node:fs";
import { rm } from "node:fs/promises";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { text } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import {
  Builder,
  By,
  Capabilities,
  error as driverErrors,
  type WebDriver,
  type WebElement,
} from "selenium-webdriver";
import { freePort } from "../free-port";

/** npm runs every script from here. */
export const ROOT = process.cwd();

/** Most users' language. The toolkit speaks it where its texts are there; no locale need be installed. */
const GERMAN = { LANG: "C.UTF-8", LANGUAGE: "de", LC_ALL: undefined };

/** Only a failure takes so long, but for a machine that has much else to do. */
const PATIENCE = 60_000;

export interface Application {
  driver: WebDriver;
  /** Holds the profile, and the wiki unless another folder was given. */
  folder: string;
  wiki: string;
  find(selector: string): Promise<WebElement>;
  click(selector: string): Promise<void>;
  /** Into whatever has the focus. */
  press(...keys: string[]): Promise<void>;
  /** Presses the last key while the others are held. */
  chord(...keys: string[]): Promise<void>;
  /** Waits until the check answers something true, and answers it. The page may change meanwhile. */
  wait<T>(check: () => Promise<T> | T, what: string): Promise<NonNullable<T>>;
  /**
   * Shows what the display shows, native menus too, in the window or inside one element. The driver's own
   * `takeScreenshot` never answers where pages are drawn without a graphics card.
   */
  screenshot(path: string, inside?: string): Promise<void>;
  /** What the application has written on its console. */
  log(): string;
  /** Number of the back end's process, as long as it runs. */
  backEnd(): number | undefined;
  /** Starts it a second time on the same profile and resolves when that process has ended. */
  startAgain(): Promise<void>;
  /** `keepFolder` leaves everything for the next start. */
  stop(options?: { keepFolder?: boolean }): Promise<void>;
}

const SCREENSHOT = `
imports.gi.versions.Gtk = "3.0";
const { Gdk, Gtk } = imports.gi;
Gtk.init(null);
const [path, ...place] = ARGV;
Gdk.pixbuf_get_from_window(Gdk.get_default_root_window(), ...place.map(Number)).savev(path, "png", [], []);`;

export interface ApplicationOptions {
  /** Goes on with the folder that an earlier start left. */
  folder?: string;
  /** Another built copy of the application. */
  root?: string;
  /** The one file that people download. */
  binary?: string;
  /** Notes of the wiki by path; a wiki is made of them before the start. */
  notes?: Record<string, string>;
  config?: Record<string, unknown>;
  /** Fills the wiki's folder in another way. */
  prepare?: (wiki: string) => void;
  state?: Record<string, unknown>;
  /** Answers of native dialogs, in order. */
  answers?: (folder: string) => unknown[];
  arguments?: string[];
  environment?: Record<string, string>;
}

export async function startApplication(options: ApplicationOptions = {}): Promise<Application> {
  const { folder = mkdtempSync(join(tmpdir(), "vrelka-test-")), root = ROOT } = options;
  const wiki = join(folder, "wiki");
  mkdirSync(wiki, { recursive: true });
  if (options.notes || options.config || options.prepare) makeWiki(folder, wiki, options);
  const answers = join(folder, "answers.jsonl");
  const lines = options.answers?.(folder) ?? [];
  writeFileSync(answers, lines.map((line) => `${JSON.stringify(line)}\n`).join(""));

  const port = await freePort();
  const environment = {
    ...environmentOf(folder),
    VRELKA_DIALOG_ANSWERS: answers,
    ...options.environment,
  };
  const server = spawn("WebKitWebDriver", [`--port=${port}`], {
    stdio: ["ignore", "pipe", "pipe"],
    env: environment,
  });
  let log = "";
  for (const stream of [server.stdout, server.stderr]) {
    stream.setEncoding("utf8").on("data", (lines: string) => {
      log += lines;
      process.stderr.write(lines);
    });
  }
  const { binary = join(root, "bin/vrelka-wiki") } = options;
  const capabilities = new Capabilities({
    browserName: "vrelka-wiki",
    "webkitgtk:browserOptions": {
      binary,
      args: ["--automation", ...(options.arguments ?? [])],
    },
  });
  await reachable(port);
  const driver = await new Builder()
    .usingServer(`http://127.0.0.1:${port}`)
    .withCapabilities(capabilities)
    .build();

  const application: Application = {
    driver,
    folder,
    wiki,
    find: (selector) =>
      application.wait(() => driver.findElement(shown(selector)), `${selector} is there`),
    async click(selector) {
      const press = () => driver.findElement(shown(selector)).click();
      await application.wait(() => press().then(() => true), `${selector} can be clicked`);
    },
    press: (...keys) =>
      driver
        .actions()
        .sendKeys(...keys)
        .perform(),
    chord(...keys) {
      const held = keys.slice(0, -1);
      const actions = driver.actions();
      for (const key of held) actions.keyDown(key);
      actions.sendKeys(...keys.slice(-1));
      for (const key of held) actions.keyUp(key);
      return actions.perform();
    },
    async wait(check, what) {
      const end = Date.now() + PATIENCE;
      for (;;) {
        const result = await Promise.resolve().then(check).catch(notYet);
        if (result) return result;
        if (Date.now() > end) throw new Error(`Never happened: ${what}`);
        await delay(50);
      }
    },
    async screenshot(path, inside) {
      // Round corners would show what lies behind.
      const area = `const { x, y, width, height } =
          document.querySelector(arguments[0] ?? ":root").getBoundingClientRect();
        const edge = arguments[0] ? 12 : 0;
        return [screenX + x + edge, screenY + y + edge, width - 2 * edge, height - 2 * edge]
          .map(Math.round)`;
      const place = await driver.executeScript<number[]>(area, inside);
      execFileSync("gjs", ["-c", SCREENSHOT, path, ...place.map(String)], { env: environment });
    },
    log: () => log,
    backEnd: () => findBackEnd(folder),
    async startAgain() {
      const second = spawn(binary, { env: environment, stdio: "inherit" });
      await new Promise((resolve) => second.once("exit", resolve));
    },
    async stop({ keepFolder = false } = {}) {
      // The driver never answers for an application that ended at the wrong moment.
      const tooLate = delay(PATIENCE, undefined, { ref: false });
      if (findBackEnd(folder)) await Promise.race([driver.quit().catch(() => undefined), tooLate]);
      server.kill();
      // It would write into a folder that is gone, and so bring it back.
      for (let id = findBackEnd(folder); id; id = findBackEnd(folder)) {
        try {
          process.kill(id, "SIGKILL");
        } catch {
          // It has just ended.
        }
        await delay(50);
      }
      if (keepFolder) return;
      // The engine may still be writing into its caches; only this form then begins anew.
      await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
  return application;
}

/** For an application with the profile that lies there. */
export function environmentOf(folder: string): NodeJS.ProcessEnv {
  return {
    ...process.env,
    ...GERMAN,
    HOME: folder,
    XDG_CONFIG_HOME: join(folder, "config"),
    XDG_DATA_HOME: join(folder, "data"),
    XDG_CACHE_HOME: join(folder, "cache"),
  };
}

/** As users do it: on a busy machine a plugin can miss its time, and they try again. */
export async function openPanel(
  { click, driver, wait }: Application,
  panel: `${string}:${string}`,
): Promise<void> {
  const look = `
    if (document.querySelector(".prompt-overlay .dialog-message")) return "late";
    return document.querySelector(".plugin-panel-drawer:not([hidden], .is-loading)") && "open";`;
  for (;;) {
    await click("#titlebarPluginsBtn");
    await click(`[data-choice="panel:${panel}"]`);
    const end = await wait(() => driver.executeScript<string>(look), `${panel} opens`);
    if (end === "open") return;
    await click('.prompt-overlay [data-action="ok"]');
  }
}

/** As a hand does it, which comes from somewhere: a pointer that already lies there approves nothing at first. */
export async function approach({ driver, find, wait }: Application, selector: string) {
  const come = async () => {
    const button = await find(selector);
    // The driver does nothing for a pointer that it left there before.
    const way = [-60, -40].map((x) => ({ origin: button, x }));
    for (const place of way) await driver.actions().move(place).perform();
    return button;
  };
  return wait(come, `the pointer comes to ${selector}`);
}

export async function approve(application: Application, selector: string): Promise<void> {
  await approach(application, selector);
  await application.click(selector);
}

/** Goes on in the page of the plugin that is shown beside the main window's own page. */
export async function enterPlugin({ driver, wait }: Application, main: string): Promise<void> {
  const find = async () => (await driver.getAllWindowHandles()).find((handle) => handle !== main);
  await driver.switchTo().window(await wait(find, "the plugin has a view"));
  const enter = () => driver.switchTo().frame(0);
  await wait(() => enter().then(() => true), "the view has its page");
}

/** As the browser's extension does it. */
export async function sendClip({ folder }: Application, payload: object): Promise<{ ok: boolean }> {
  const socket = connect(join(folder, "config/vrelka-wiki/web-clips/socket"));
  socket.write(`${JSON.stringify({ version: 1, type: "web-clip", payload })}\n`);
  return JSON.parse(await text(socket));
}

export function readNoteFile(application: Application, relPath: string): string {
  return readFileSync(join(application.wiki, relPath), "utf8");
}

function makeWiki(folder: string, wiki: string, options: ApplicationOptions): void {
  for (const [relPath, text] of Object.entries(options.notes ?? {})) {
    mkdirSync(dirname(join(wiki, relPath)), { recursive: true });
    writeFileSync(join(wiki, relPath), text);
  }
  const config = { schemaVersion: 1, wikiName: "Testwiki", uiDesign: "classic", ...options.config };
  writeFileSync(join(wiki, ".wiki-config.json"), JSON.stringify(config));
  options.prepare?.(wiki);
  const profile = join(folder, "config/vrelka-wiki");
  mkdirSync(profile, { recursive: true });
  const state = { lastProjectPath: wiki, language: "de", ...options.state };
  if (!existsSync(join(profile, "app-state.json"))) {
    writeFileSync(join(profile, "app-state.json"), JSON.stringify(state));
  }
}

/** The page opens a text out of sight once, soon after the start. */
const shown = (selector: string): By => By.css(`:is(${selector}):not(.rehearsal *)`);

/** What the driver says while a page draws or replaces the element, or one window follows another. */
function notYet(error: unknown): undefined {
  const { NoSuchElementError, NoSuchWindowError, StaleElementReferenceError } = driverErrors;
  const { ElementNotInteractableError, ElementClickInterceptedError } = driverErrors;
  const passing =
    error instanceof NoSuchElementError ||
    error instanceof NoSuchWindowError ||
    error instanceof StaleElementReferenceError ||
    error instanceof ElementNotInteractableError ||
    error instanceof ElementClickInterceptedError ||
    // A note that is still being written for the first time.
    (error as NodeJS.ErrnoException).code === "ENOENT" ||
    // A script that ran while the page was loaded anew.
    /Could not parse script result|before the unload event/.test(String(error));
  if (!passing) throw error;
}

/** Every application of a test has a home of its own. */
function findBackEnd(home: string): number | undefined {
  const processes = readdirSync("/proc").filter((name) => /^\d+$/.test(name));
  const backEnd = processes.find((id) => {
    try {
      const command = readFileSync(`/proc/${id}/cmdline`, "utf8");
      const environment = readFileSync(`/proc/${id}/environ`, "utf8").split("\0");
      return /node\0.*bin\/vrelka-wiki/.test(command) && environment.includes(`HOME=${home}`);
    } catch {
      return false;
    }
  });
  return backEnd ? Number(backEnd) : undefined;
}

async function reachable(port: number): Promise<void> {
  for (const end = Date.now() + PATIENCE; Date.now() < end; await delay(50)) {
    const answer = await fetch(`http://127.0.0.1:${port}/status`).catch(() => undefined);
    if (answer?.ok) return;
  }
  throw new Error("WebKitWebDriver does not answer.");
}
