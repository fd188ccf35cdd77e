// The host's end of the pipe to the back end, which hands it over as file descriptor 3.
import Gio from "gi://Gio";
import GLib from "gi://GLib";

const DESCRIPTOR = 3;
const CHUNK = 1 << 20;

export function connectBackEnd(
  onChunk: (chunk: Uint8Array) => void,
  onEnd: () => void,
): (...chunks: Uint8Array[]) => void {
  const input = new Gio.UnixInputStream({ fd: DESCRIPTOR, close_fd: false });
  const output = new Gio.UnixOutputStream({ fd: DESCRIPTOR, close_fd: false });
  const waiting: GLib.Bytes[] = [];

  function read(): void {
    input.read_bytes_async(CHUNK, GLib.PRIORITY_DEFAULT, null, (_input, result) => {
      let chunk: Uint8Array;
      try {
        chunk = input.read_bytes_finish(result).toArray();
      } catch {
        return onEnd();
      }
      if (chunk.length === 0) return onEnd();
      onChunk(chunk);
      read();
    });
  }

  function write(): void {
    const bytes = waiting[0];
    if (!bytes) return;
    output.write_bytes_async(bytes, GLib.PRIORITY_DEFAULT, null, (_output, result) => {
      let written: number;
      try {
        written = output.write_bytes_finish(result);
      } catch {
        return onEnd();
      }
      const size = bytes.get_size();
      if (written < size) waiting[0] = bytes.new_from_bytes(written, size - written);
      else waiting.shift();
      write();
    });
  }

  read();
  return (...chunks) => {
    const idle = waiting.length === 0;
    for (const chunk of chunks) waiting.push(new GLib.Bytes(chunk));
    if (idle) write();
  };
}
