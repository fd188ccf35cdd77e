// Changes the text of many files as safely as one by one and many times as fast: a portion of new
// texts is written and reaches the disk together before each takes its file's place.
import { closeSync, fsync, readFileSync, renameSync, rmSync } from "node:fs";
import { open } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { promisify } from "node:util";
import { statusOf, temporaryNameFor, writeNewFile } from "../../basics/main/atomic-write";
import { takeTurns } from "../../basics/main/turns";

export interface TextChange {
  path: string;
  /** What the file must still hold when its new text takes its place. */
  before: string;
  after: string;
}

interface PreparedChange<Entry> extends TextChange {
  entry: Entry;
  temporaryPath: string;
  /** The new text's file, still open. */
  file: number;
}

const PORTION = 64;
const flush = promisify(fsync);

/**
 * `plan` reads an entry's file and answers its change, if there is one. It is asked again when
 * somebody else wrote the file meanwhile. A failure concerns only its own entry.
 */
export async function changeTogether<Entry>(
  entries: Iterable<Entry>,
  plan: (entry: Entry) => TextChange | undefined,
  onFailure: (entry: Entry, error: unknown) => void,
): Promise<void> {
  const nextTurn = takeTurns();
  const folders = new Set<string>();
  const waiting = [...entries].reverse();
  while (waiting.length > 0) {
    const prepared: PreparedChange<Entry>[] = [];
    while (prepared.length < PORTION && waiting.length > 0) {
      await nextTurn();
      const entry = waiting.pop() as Entry;
      try {
        const change = plan(entry);
        if (change) prepared.push({ ...change, entry, ...prepare(change) });
      } catch (error) {
        onFailure(entry, error);
      }
    }
    // Begun at the same moment they share what each alone would cost the disk.
    const arrivals = await Promise.allSettled(
      prepared.map(({ file }) => flush(file).finally(() => closeSync(file))),
    );
    for (const [index, change] of prepared.entries()) {
      await nextTurn();
      try {
        const arrival = arrivals[index];
        if (arrival?.status === "rejected") throw arrival.reason;
        if (takePlace(change)) folders.add(dirname(change.path));
        else waiting.push(change.entry);
      } catch (error) {
        rmSync(change.temporaryPath, { force: true });
        onFailure(change.entry, error);
      }
    }
  }
  // Until then a file that a power cut hits may come back wholly old.
  await Promise.all(Array.from(folders, flushFolderSoon));
}

function prepare({ path, after }: TextChange) {
  const temporaryPath = join(dirname(path), temporaryNameFor(basename(path)));
  try {
    return {
      temporaryPath,
      file: writeNewFile(temporaryPath, after, { replaced: statusOf(path) }),
    };
  } catch (error) {
    rmSync(temporaryPath, { force: true });
    throw error;
  }
}

/** Compares and replaces in one step, so that no other change of this process comes between. */
function takePlace({
  path,
  before,
  temporaryPath,
}: TextChange & { temporaryPath: string }): boolean {
  if (readFileSync(path, "utf8") !== before) {
    rmSync(temporaryPath, { force: true });
    return false;
  }
  renameSync(temporaryPath, path);
  return true;
}

/** Not every file system can; the files themselves are safe. */
async function flushFolderSoon(path: string): Promise<void> {
  try {
    const folder = await open(path);
    await folder.sync().finally(() => folder.close());
  } catch {}
}
