// Reads a file together with what tells later, without reading it again, whether it has changed.
import {
  closeSync,
  fstatSync,
  openSync,
  readFileSync,
  readSync,
  type Stats,
  statSync,
} from "node:fs";

/** Every write of ours makes a new file; other programs change its times or its size. */
export interface FileSnapshot {
  text: string;
  file: number;
  size: number;
  modified: number;
  changed: number;
  /** Another write within the same tick of the clock would leave the file's times as they are. */
  isSettled: boolean;
}

const SETTLING_TIME = 100;
const buffer = Buffer.allocUnsafeSlow(64 * 1024);

export function readSnapshot(path: string): FileSnapshot {
  const descriptor = openSync(path, "r");
  try {
    const status = fstatSync(descriptor);
    return {
      text: readText(descriptor, status.size),
      file: status.ino,
      size: status.size,
      modified: status.mtimeMs,
      changed: status.ctimeMs,
      isSettled: Date.now() - status.ctimeMs > SETTLING_TIME,
    };
  } finally {
    closeSync(descriptor);
  }
}

export function isUnchanged(path: string, snapshot: FileSnapshot): boolean {
  if (!snapshot.isSettled) return false;
  let status: Stats;
  try {
    status = statSync(path);
  } catch {
    return false;
  }
  return (
    snapshot.file === status.ino &&
    snapshot.size === status.size &&
    snapshot.modified === status.mtimeMs &&
    snapshot.changed === status.ctimeMs
  );
}

/** Most notes fit into one buffer that all of them share, which takes half the time. */
function readText(descriptor: number, size: number): string {
  if (size > buffer.length) return readFileSync(descriptor, "utf8");
  const length = readSync(descriptor, buffer, 0, buffer.length, 0);
  return buffer.toString("utf8", 0, length);
}
