// The host's ends of the two pipes to the back end, which hands them over as file descriptors.
import Gio from "gi://Gio";
import GLib from "gi://GLib";
import { leaveGarbage } from "./garbage";

const TO_BACK_END = 3;
const FROM_BACK_END = 4;
/** Larger ones leave the memory in pieces that the system never gets back. */
const CHUNK = 1 << 16;

/** `onChunk` answers how many bytes it has copied. */
export function connectBackEnd(
  onChunk: (chunk: Uint8Array) => number,
  onEnd: () => void,
): (...chunks: Uint8Array[]) => void {
  const input = new Gio.UnixInputStream({ fd: FROM_BACK_END, close_fd: false });
  const output = new Gio.UnixOutputStream({ fd: TO_BACK_END, close_fd: false });
  const waiting: Uint8Array[] = [];

  function read(): void {
    input.read_bytes_async(CHUNK, GLib.PRIORITY_DEFAULT, null, (_input, result) => {
      let chunk: Uint8Array;
      try {
        chunk = input.read_bytes_finish(result).toArray();
      } catch {
        return onEnd();
      }
      if (chunk.length === 0) return onEnd();
      leaveGarbage(chunk.length + onChunk(chunk));
      read();
    });
  }

  function write(): void {
    const chunk = waiting[0];
    if (!chunk) return;
    const part = chunk.subarray(0, CHUNK);
    output.write_bytes_async(part, GLib.PRIORITY_DEFAULT, null, (_output, result) => {
      let written: number;
      try {
        written = output.write_bytes_finish(result);
      } catch {
        return onEnd();
      }
      if (written < chunk.length) waiting[0] = chunk.subarray(written);
      else waiting.shift();
      leaveGarbage(written);
      write();
    });
  }

  read();
  return (...chunks) => {
    const idle = waiting.length === 0;
    waiting.push(...chunks);
    // Each was written as a text before.
    for (const chunk of chunks) leaveGarbage(2 * chunk.length);
    if (idle) write();
  };
}
