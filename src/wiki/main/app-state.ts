// The state of this installation: one file in the user-data folder, written by merging keys into it.
import { readFileSync, renameSync } from "node:fs";
import { dirname, join } from "node:path";
import { isRecord, ownValue, withOwnValue } from "../../basics/common/objects";
import { atomicCopyFileSync, atomicWriteFileSync } from "../../basics/main/atomic-write";
import { makeFolder } from "../../basics/main/make-folder";
import { type FileState, isUnchanged, readWithState } from "./file-snapshot";

/** Keys are owned by the modules that use them; a missing key means its default. */
export type AppState = Record<string, unknown>;

let userDataFolder: string | undefined;
/** Plugins' calls read the state all the time, and it can hold megabytes. */
let lastRead: { file: FileState; state: AppState } | undefined;

/** Must be called before anything reads or writes the state. */
export function setUserDataFolder(path: string): void {
  userDataFolder = path;
}

export function getAppStatePath(): string {
  if (!userDataFolder) throw new Error("The user-data folder is not set.");
  return join(userDataFolder, "app-state.json");
}

/**
 * Never fails: a missing or broken file reads as an installation that knows no wiki. The values are
 * shared by all callers, which never change them.
 */
export function readAppState(): AppState {
  const stored = readStored();
  return isRecord(stored) ? { ...stored } : { lastProjectPath: null };
}

/** Replaces each given key whole, nested records included, and keeps all others. */
export function writeAppState(partial: AppState): AppState {
  const path = getAppStatePath();
  const stored = readStored();
  if (stored !== "missing" && !isRecord(stored)) keepBroken(path);
  const state = { ...(isRecord(stored) ? stored : { lastProjectPath: null }), ...partial };
  makeFolder(dirname(path), { mode: 0o700 });
  const text = JSON.stringify(state, null, 2);
  atomicWriteFileSync(path, text, { mode: 0o600 });
  remember(path, text);
  return state;
}

/** Of a key that holds something for each wiki, by its path. */
export const readWikiState = (key: string, projectPath: string): unknown =>
  ownValue(readAppState()[key], projectPath);

/** An absent value takes the wiki out. */
export function writeWikiState(key: string, projectPath: string, value: unknown): void {
  const wikis = readAppState()[key];
  writeAppState({ [key]: withOwnValue(isRecord(wikis) ? wikis : {}, projectPath, value) });
}

/** Nobody else writes this file, so what was just written needn't be read to be known. */
function remember(path: string, text: string): void {
  const { state: file } = readWithState(path, () => undefined);
  lastRead = { file: { ...file, isSettled: true }, state: JSON.parse(text) };
}

function readStored(): AppState | "missing" | "broken" {
  try {
    const path = getAppStatePath();
    if (lastRead && isUnchanged(path, lastRead.file)) return lastRead.state;
    const { state, content } = readWithState(path, (file) => readFileSync(file, "utf8"));
    const value: unknown = JSON.parse(content);
    if (!isRecord(value)) return "broken";
    lastRead = { file: state, state: value };
    return value;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "ENOENT" ? "missing" : "broken";
  }
}

function keepBroken(path: string): void {
  const copy = `${path}.corrupt`;
  try {
    atomicCopyFileSync(path, copy);
  } catch {
    // A file that cannot be read can still be moved aside.
    renameSync(path, copy);
  }
}
