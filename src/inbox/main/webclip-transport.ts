// What the application and the browsers' native host have agreed on. The host connects to the socket,
// writes one request as a line of JSON, reads one line as the answer and closes.
import { createHash } from "node:crypto";
import { isAbsolute, join } from "node:path";
import { tMain } from "../../i18n/main/i18n-main";

export const MESSAGE_VERSION = 1;
export const MESSAGE_TYPE = "web-clip";
/** Asks what a clip is to contain; it has no content of its own. */
export const CAPTURE_MODE_TYPE = "capture-mode";
/** Leaves room for the largest clip that the inbox takes, with its characters escaped. */
export const MAX_MESSAGE_BYTES = 12 * 1024 * 1024;

/** The system cuts longer ones without a word, and the socket then lies somewhere else. */
const MAX_SOCKET_PATH_BYTES = 107;

/** In the user's own settings, so that every installation has its own and no one else can reach it. */
export function getWebClipSocketPath(userDataFolder: string): string {
  if (process.platform === "win32") return "\\\\.\\pipe\\vrelka-wiki-web-clips";
  const path = join(userDataFolder, "web-clips", "socket");
  if (isShortEnough(path)) return path;
  const { XDG_RUNTIME_DIR: runtimeFolder = "" } = process.env;
  const installation = createHash("sha256").update(userDataFolder).digest("hex").slice(0, 12);
  const shortPath = join(runtimeFolder, `vrelka-wiki-${installation}`, "socket");
  if (isAbsolute(runtimeFolder) && isShortEnough(shortPath)) return shortPath;
  throw new Error(tMain("err.clip.socketPath", { path }));
}

const isShortEnough = (path: string): boolean => Buffer.byteLength(path) <= MAX_SOCKET_PATH_BYTES;
