// Reads a file together with what tells later, without reading it again, whether it has changed.
import { closeSync, fstatSync, openSync, type Stats, statSync } from "node:fs";

/** Every write of ours makes a new file; other programs change its times or its size. */
export interface FileState {
  file: number;
  size: number;
  modified: number;
  changed: number;
  /** Another write within the same tick of the clock would leave the file's times as they are. */
  isSettled: boolean;
}

const SETTLING_TIME = 100;

export function readWithState<Content>(
  path: string,
  read: (descriptor: number, size: number) => Content,
): { state: FileState; content: Content } {
  const descriptor = openSync(path, "r");
  try {
    const status = fstatSync(descriptor);
    const state = {
      file: status.ino,
      size: status.size,
      modified: status.mtimeMs,
      changed: status.ctimeMs,
      isSettled: Date.now() - status.ctimeMs > SETTLING_TIME,
    };
    return { state, content: read(descriptor, status.size) };
  } finally {
    closeSync(descriptor);
  }
}

export function isUnchanged(path: string, state: FileState): boolean {
  if (!state.isSettled) return false;
  let status: Stats;
  try {
    status = statSync(path);
  } catch {
    return false;
  }
  return (
    state.file === status.ino &&
    state.size === status.size &&
    state.modified === status.mtimeMs &&
    state.changed === status.ctimeMs
  );
}
