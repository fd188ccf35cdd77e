// A display and a built window host for tests that drive real windows.
import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { vi } from "vitest";
import type { Desktop, DesktopAddresses, DesktopWindow, WindowOptions } from "./desktop";
import { type HostProcess, startHostProcess } from "./host-process";
import { startDesktop } from "./start-desktop";

const SOURCE = import.meta.dirname;

export interface TestDesktop {
  readonly folder: string;
  /** The folder of the pages. */
  readonly pages: string;
  /** The built script that runs before a page's own ones. */
  readonly preload: string;
  startProcess(): HostProcess;
  start(): Promise<Desktop>;
  /** Call when every host has ended. */
  remove(): Promise<void>;
}

/** `preload` is TypeScript that may import from this folder. */
export async function prepareDesktop(
  preload: string,
  addresses: DesktopAddresses,
): Promise<TestDesktop> {
  const folder = mkdtempSync(join(tmpdir(), "vrelka-desktop-"));
  const pages = join(folder, "pages");
  mkdirSync(pages);
  const display = await startDisplay();
  const shared = { bundle: true, logLevel: "error" as const };
  await Promise.all([
    build({
      ...shared,
      entryPoints: [join(SOURCE, "host/main.ts")],
      outfile: join(folder, "host.js"),
      format: "esm",
      target: "firefox102",
      external: ["gi://*", "system"],
    }),
    build({
      ...shared,
      entryPoints: [join(SOURCE, "host/relay.ts"), join(SOURCE, "host/child-relay.ts")],
      outdir: folder,
    }),
    build({
      ...shared,
      stdin: { contents: preload, resolveDir: SOURCE, loader: "ts" },
      outfile: join(folder, "preload.js"),
    }),
  ]);
  const startProcess = () =>
    startHostProcess(join(folder, "host.js"), {
      pagesFolder: pages,
      dataFolder: join(folder, "data"),
      automation: false,
    });
  return {
    folder,
    pages,
    preload: join(folder, "preload.js"),
    startProcess,
    start: () => startDesktop(startProcess(), addresses),
    async remove() {
      display.kill();
      // The engine may still be writing into its caches; only this form then begins anew.
      await rm(folder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
}

/** Opens "page.html" and waits until it has loaded. */
export async function openPage(
  desktop: Desktop,
  { preload }: TestDesktop,
  bounds?: WindowOptions["bounds"],
): Promise<DesktopWindow> {
  const page = { page: "page.html", preload, background: "#ffffff" };
  const window = desktop.createWindow({ ...page, ...(bounds && { bounds }) });
  window.on("ready", () => window.show());
  await new Promise<void>((resolve) => window.on("loaded", resolve));
  return window;
}

export const eventually = (check: () => unknown) => vi.waitFor(check);

async function startDisplay(): Promise<ChildProcess> {
  const display = spawn("Xvfb", ["-displayfd", "1", "-screen", "0", "1280x800x24"], {
    stdio: ["ignore", "pipe", "ignore"],
  });
  const number = await new Promise((resolve) => display.stdout?.once("data", resolve));
  process.env.DISPLAY = `:${String(number).trim()}`;
  delete process.env.WAYLAND_DISPLAY;
  return display;
}
