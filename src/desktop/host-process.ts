// The process of the window host. It is started before anything else, because it takes longest to get ready.
import { type ChildProcess, spawn, spawnSync } from "node:child_process";
import { dirname, join } from "node:path";
import { PassThrough, type Readable } from "node:stream";
import type { DesktopOptions } from "./desktop";
import { hasGraphicsCard } from "./graphics-card";
import { type HostArguments, NO_DISPLAY } from "./protocol";

export interface HostProcess {
  readonly options: HostArguments;
  /** None without a display. */
  readonly child?: ChildProcess;
  /** Its error stream. The child's own one forgets what nobody has read when the process ends. */
  readonly errors?: Readable;
  /** Resolves when the host has ended, to the error that says why. */
  readonly end: Promise<Error>;
}

/** The scripts of its pages lie beside its own. */
export function startHostProcess(hostScript: string, given: DesktopOptions): HostProcess {
  const options: HostArguments = {
    ...given,
    usesGraphicsCard: hasGraphicsCard(),
    relayScript: join(dirname(hostScript), "relay.js"),
    childRelayScript: join(dirname(hostScript), "child-relay.js"),
  };
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
    return { options, end: Promise.resolve(noDisplay()) };
  }
  const child = spawn("gjs", ["-m", hostScript, JSON.stringify(options)], {
    // One pipe for each direction: after a failed write nothing more could be read.
    stdio: ["ignore", "inherit", "pipe", "pipe", "pipe"],
    // Out of reach of a terminal's Ctrl+C, so that pages can still save.
    detached: true,
  });
  return { options, child, errors: child.stderr?.pipe(new PassThrough()), end: endOf(child) };
}

function endOf(child: ChildProcess): Promise<Error> {
  return new Promise((resolve) => {
    child.once("error", () => resolve(packagesMissing()));
    child.once("exit", (code, signal) => {
      if (code === NO_DISPLAY) resolve(noDisplay());
      else if (code === 1 && !canLoadPackages()) resolve(packagesMissing());
      else resolve(new Error(`The window host ended (${signal ?? code}).`));
    });
  });
}

function canLoadPackages(): boolean {
  const versions = { Gtk: "3.0", WebKit2: "4.1", Secret: "1" };
  const script = Object.entries(versions)
    .map(([name, version]) => `imports.gi.versions.${name} = "${version}"; imports.gi.${name};`)
    .join(" ");
  return spawnSync("gjs", ["-c", script], { stdio: "ignore" }).status === 0;
}

function noDisplay(): Error {
  return Object.assign(new Error("There is no display."), { code: "DESKTOP_NO_DISPLAY" });
}

function packagesMissing(): Error {
  const message = "The packages for GTK and its web view are not installed.";
  return Object.assign(new Error(message), { code: "DESKTOP_PACKAGES_MISSING" });
}
