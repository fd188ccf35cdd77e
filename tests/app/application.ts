// Starts the built application on its own profile and drives its windows as a user would.
import { spawn } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { rm } from "node:fs/promises";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import {
  Builder,
  By,
  Capabilities,
  until,
  type WebDriver,
  type WebElement,
} from "selenium-webdriver";

/** npm runs every script from here. */
export const ROOT = process.cwd();

export interface Application {
  driver: WebDriver;
  /** Holds the profile, and the wiki unless another folder was given. */
  folder: string;
  wiki: string;
  find(selector: string): Promise<WebElement>;
  click(selector: string): Promise<void>;
  /** Waits until the check answers something true, and answers it. */
  wait<T>(check: () => Promise<T> | T, what: string): Promise<NonNullable<T>>;
  screenshot(path: string): Promise<void>;
  /** What the application has written on its console. */
  log(): string;
  /** Starts it a second time on the same profile and resolves when that process has ended. */
  startAgain(): Promise<void>;
  /** `keepFolder` leaves everything for the next start. */
  stop(options?: { keepFolder?: boolean }): Promise<void>;
}

export interface ApplicationOptions {
  /** Goes on with the folder that an earlier start left. */
  folder?: string;
  /** Another built copy of the application. */
  root?: string;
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
    ...process.env,
    HOME: folder,
    XDG_CONFIG_HOME: join(folder, "config"),
    XDG_DATA_HOME: join(folder, "data"),
    XDG_CACHE_HOME: join(folder, "cache"),
    VRELKA_DIALOG_ANSWERS: answers,
    ...options.environment,
  };
  const server = spawn("WebKitWebDriver", [`--port=${port}`], {
    stdio: ["ignore", "pipe", "pipe"],
    env: environment,
  });
  let log = "";
  for (const stream of [server.stdout, server.stderr]) {
    stream.setEncoding("utf8").on("data", (text: string) => {
      log += text;
      process.stderr.write(text);
    });
  }
  const binary = join(root, "bin/vrelka-wiki");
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
    find: (selector) => driver.wait(until.elementLocated(By.css(selector)), 10_000, selector),
    async click(selector) {
      const element = await application.find(selector);
      await driver.wait(until.elementIsVisible(element), 10_000, `${selector} is not visible`);
      await element.click();
    },
    wait: (check, what) =>
      driver.wait(async () => check(), 15_000, `Never happened: ${what}`) as Promise<never>,
    async screenshot(path) {
      writeFileSync(path, await driver.takeScreenshot(), "base64");
    },
    log: () => log,
    async startAgain() {
      const second = spawn(binary, { env: environment, stdio: "inherit" });
      await new Promise((resolve) => second.once("exit", resolve));
    },
    async stop({ keepFolder = false } = {}) {
      await driver.quit().catch(() => undefined);
      server.kill();
      if (keepFolder) return;
      // The engine may still be writing into its caches; only this form then begins anew.
      await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
  return application;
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

function freePort(): Promise<number> {
  return new Promise((resolve, reject) => {
    const server = createServer().once("error", reject);
    server.listen(0, "127.0.0.1", () => {
      const address = server.address();
      server.close(() => resolve(typeof address === "object" && address ? address.port : 0));
    });
  });
}

async function reachable(port: number): Promise<void> {
  for (let attempt = 0; attempt < 100; attempt += 1) {
    const answer = await fetch(`http://127.0.0.1:${port}/status`).catch(() => undefined);
    if (answer?.ok) return;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  throw new Error("WebKitWebDriver does not answer.");
}
