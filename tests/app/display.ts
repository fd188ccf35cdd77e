// Virtual displays and session buses.
import { type ChildProcess, spawn } from "node:child_process";

const SCREEN = "1920x1080";

/** Everything that this process starts from now on shows there. Answers what ends it. */
export async function useOwnDisplay(options: string[] = []): Promise<() => void> {
  const processes: ChildProcess[] = [];
  process.env.DISPLAY = await startDisplay(processes, SCREEN, options);
  // Programs that can use both would otherwise still find the Wayland session and show their
  // windows there.
  delete process.env.WAYLAND_DISPLAY;
  process.env.DBUS_SESSION_BUS_ADDRESS = await startBus(processes);
  return () => {
    // Last started, first ended: the bus goes before the display.
    for (const child of processes.reverse()) child.kill();
  };
}

export function startDisplay(
  processes: ChildProcess[],
  screen = SCREEN,
  more: string[] = [],
): Promise<string> {
  // With -displayfd the server picks a free number itself and writes it to descriptor 3, the
  // fourth entry of stdio below. The line "99" becomes the display ":99".
  const options = ["-displayfd", "3", "-screen", "0", `${screen}x24`, "-nolisten", "tcp", ...more];
  const xvfb = spawn("Xvfb", options, { stdio: ["ignore", "ignore", "inherit", "pipe"] });
  processes.push(xvfb);
  return firstLine(xvfb.stdio[3] as NodeJS.ReadableStream, xvfb).then((line) => `:${line}`);
}

export function startBus(processes: ChildProcess[]): Promise<string> {
  // Without forking, the daemon stays the direct child, so killing that child ends it. Its address
  // comes as the first line on standard output.
  const bus = spawn("dbus-daemon", ["--session", "--nofork", "--print-address=1"], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  processes.push(bus);
  return firstLine(bus.stdout as NodeJS.ReadableStream, bus);
}

/**
 * Collects chunks until a line is complete: "9" and then "9\n" give "99". A child that can't start
 * or ends before that rejects; an exit after the line changes nothing, as the promise is already
 * settled.
 */
function firstLine(stream: NodeJS.ReadableStream, child: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    child.once("error", reject);
    child.once("exit", (code) => reject(new Error(`${child.spawnfile} ended with ${code}.`)));
    let text = "";
    stream.on("data", (chunk) => {
      text += chunk;
      const end = text.indexOf("\n");
      if (end >= 0) resolve(text.slice(0, end).trim());
    });
  });
}
