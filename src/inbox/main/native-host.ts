// The program that a browser starts for each message of its extension: hands the message to the running
// application and its answer back. Both sides of it are streams; it knows nothing of the user's files.
import { connect } from "node:net";
import { dirname } from "node:path";
import { text } from "node:stream/consumers";
import { setMainLanguage, tMain } from "../../i18n/main/i18n-main";
import { readAppState, setUserDataFolder } from "../../wiki/main/app-state";
import {
  CAPTURE_MODE_TYPE,
  MAX_MESSAGE_BYTES,
  MESSAGE_TYPE,
  MESSAGE_VERSION,
} from "./webclip-transport";

/** More than the application needs for the largest clip. */
const ANSWER_MS = 20_000;
const LENGTH_BYTES = 4;

const socketPath = process.argv[process.argv.indexOf("--native-host") + 1] ?? "";
// It speaks for the application, whose state lies beside the socket's folder.
setUserDataFolder(dirname(dirname(socketPath)));
setMainLanguage(String(readAppState().language));
writeMessage(await answer().catch((error: NodeJS.ErrnoException) => refusal(describe(error))));

async function answer(): Promise<string> {
  const payload: unknown = JSON.parse(await readMessage());
  const isQuestion = (payload as { type?: unknown } | null)?.type === CAPTURE_MODE_TYPE;
  const type = isQuestion ? CAPTURE_MODE_TYPE : MESSAGE_TYPE;
  const socket = connect(socketPath);
  socket.setTimeout(ANSWER_MS, () => socket.destroy(new Error(tMain("err.clip.silent"))));
  socket.write(`${JSON.stringify({ version: MESSAGE_VERSION, type, payload })}\n`);
  return (await text(socket)).trim() || refusal(tMain("err.clip.ended"));
}

/** The length comes first and says where the message ends: the browser keeps the pipe open after it. */
async function readMessage(): Promise<string> {
  const pieces: Buffer[] = [];
  let received = 0;
  let end = 0;
  for await (const piece of process.stdin) {
    pieces.push(piece);
    received += piece.length;
    if (end === 0 && received >= LENGTH_BYTES) {
      const length = Buffer.concat(pieces).readUInt32LE();
      if (length > MAX_MESSAGE_BYTES) throw new Error(tMain("err.clip.tooBig"));
      end = LENGTH_BYTES + length;
    }
    if (end === 0 || received < end) continue;
    return Buffer.concat(pieces).toString("utf8", LENGTH_BYTES, end);
  }
  // The browser has closed its end: nobody waits for an answer.
  process.exit(1);
}

function writeMessage(message: string): void {
  const bytes = Buffer.from(message);
  const length = Buffer.alloc(LENGTH_BYTES);
  length.writeUInt32LE(bytes.length);
  process.stdout.write(Buffer.concat([length, bytes]), () => process.exit());
}

function refusal(error: string): string {
  return JSON.stringify({ ok: false, error });
}

function describe({ code, message }: NodeJS.ErrnoException): string {
  const isClosed = code === "ENOENT" || code === "ECONNREFUSED";
  return isClosed ? tMain("err.clip.notRunning") : message;
}
