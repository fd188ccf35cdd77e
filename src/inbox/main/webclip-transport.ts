// What the application and the browsers' native host have agreed on. The host connects to the socket,
// writes one request as a line of JSON, reads one line as the answer and closes.
import { join } from "node:path";

export const MESSAGE_VERSION = 1;
export const MESSAGE_TYPE = "web-clip";
/** Leaves room for the largest clip that the inbox takes, with its characters escaped. */
export const MAX_MESSAGE_BYTES = 12 * 1024 * 1024;

/** In the user's own settings, so that every installation has its own and no one else can reach it. */
export function getWebClipSocketPath(userDataFolder: string): string {
  if (process.platform === "win32") return "\\\\.\\pipe\\vrelka-wiki-web-clips";
  return join(userDataFolder, "web-clips", "socket");
}
