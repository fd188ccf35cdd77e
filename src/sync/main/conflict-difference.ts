// Finds what sets two versions of a note apart, so that the user sees what to decide about.
import { readFileSync } from "node:fs";
import { extname } from "node:path";
import type { WebDAVClient } from "webdav";
import { parseNoteText } from "../../wiki/main/note-text";
import type { SyncConflict } from "../common/records";
import { readRemoteFile } from "./remote-files";
import { resolveSyncLocalPath } from "./sync-paths";

/** Each costs a download. */
const MOST_COMPARED = 50;
const LONGEST_TEXT = 1_000_000;
const LONGEST_LINE = 160;

export async function describeDifferences(
  client: WebDAVClient,
  projectPath: string,
  conflicts: readonly SyncConflict[],
): Promise<void> {
  for (const conflict of conflicts.filter(isComparable).slice(0, MOST_COMPARED)) {
    const { relPath, remoteRelPath = relPath } = conflict;
    try {
      const here = readFileSync(resolveSyncLocalPath(projectPath, relPath), "utf8");
      const there = (await readRemoteFile(client, remoteRelPath)).toString();
      const difference = findDifference(here, there);
      if (difference) conflict.difference = difference;
    } catch {
      // The user can decide without it.
    }
  }
}

/** The first line of each that the other one lacks; empty where there is none. */
export function findDifference(here: string, there: string): SyncConflict["difference"] {
  const [bodyHere, bodyThere] = [here, there].map((text) => parseNoteText(text).body);
  const texts = bodyHere === bodyThere ? [here, there] : [bodyHere, bodyThere];
  const [linesHere = [], linesThere = []] = texts.map((text = "") =>
    text.split("\n").map((line) => line.trim()),
  );
  const local = firstMissing(linesHere, linesThere);
  const remote = firstMissing(linesThere, linesHere);
  return local || remote ? { local, remote } : undefined;
}

/** Whether each line of a text is in the other one too, apart from the time when it was changed. */
export function isContained(text: string, other: string): boolean {
  const linesOf = (whole: string) => whole.split("\n").map((line) => line.trim());
  const lines = linesOf(text).filter((line) => !line.startsWith("modified:"));
  return firstMissing(lines, linesOf(other)) === "";
}

function firstMissing(lines: readonly string[], others: readonly string[]): string {
  const known = new Set(others);
  const line = lines.find((text) => text !== "" && !known.has(text)) ?? "";
  return line.length > LONGEST_LINE ? `${line.slice(0, LONGEST_LINE)}…` : line;
}

function isComparable(conflict: SyncConflict): boolean {
  const { relPath, localExists, remoteExists, localSize, remoteSize, folder } = conflict;
  const isShort = Math.max(localSize ?? 0, remoteSize ?? 0) <= LONGEST_TEXT;
  return localExists && remoteExists && !folder && isShort && extname(relPath) === ".md";
}
