// One running application for each user-data folder.
import { createHash } from "node:crypto";
import { mkdirSync, realpathSync } from "node:fs";
import { connect, createServer, type Server } from "node:net";
import { setTimeout as delay } from "node:timers/promises";

/** Gets the second start's permission to bring a window to the front, or an empty text. */
type OnSecondInstance = (activationToken: string) => void;

export interface InstanceLock {
  release(): void;
}

const ATTEMPTS = 20;
const PAUSE = 50;
const ANSWER_TIME = 2000;

/**
 * Resolves to nothing when another instance holds the folder; that one's `onSecondInstance` is
 * called. The lock is a socket of the kernel's own name space: it goes with its process, however
 * that ends, and only one process can have it.
 */
export async function acquireSingleInstance(
  userDataFolder: string,
  onSecondInstance: OnSecondInstance,
): Promise<InstanceLock | undefined> {
  mkdirSync(userDataFolder, { recursive: true });
  const folder = createHash("sha256").update(realpathSync(userDataFolder)).digest("hex");
  const address = `\0vrelka-wiki-${folder}`;
  const server = await listen(address, onSecondInstance);
  return server && { release: () => void server.close() };
}

async function listen(
  address: string,
  onSecondInstance: OnSecondInstance,
): Promise<Server | undefined> {
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    const server = await tryToListen(address, onSecondInstance);
    if (server) return server;
    if (await notify(address)) return undefined;
    // The other one ended between the two steps.
    await delay(PAUSE);
  }
  return undefined;
}

function tryToListen(
  address: string,
  onSecondInstance: OnSecondInstance,
): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer({ allowHalfOpen: true }, (socket) => {
      let token = "";
      socket.on("error", () => {});
      socket.setEncoding("utf8").on("data", (part: string) => {
        token += part;
      });
      socket.once("end", () => {
        socket.end("here");
        onSecondInstance(token);
      });
    });
    server.once("error", (error: NodeJS.ErrnoException) => {
      if (error.code === "EADDRINUSE") resolve(undefined);
      else reject(error);
    });
    server.listen(address, () => {
      server.unref();
      resolve(server);
    });
  });
}

/** Whether another instance heard us; one that ends at this moment may not. */
function notify(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address);
    // Older desktops know only the second name.
    socket.end(process.env.XDG_ACTIVATION_TOKEN || process.env.DESKTOP_STARTUP_ID || "");
    socket.once("data", () => resolve(true));
    socket.once("error", () => resolve(false));
    socket.once("close", () => resolve(false));
    // One that hangs still holds the folder.
    socket.setTimeout(ANSWER_TIME, () => {
      resolve(true);
      socket.destroy();
    });
  });
}
