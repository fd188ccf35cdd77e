// Notes that unsaved text was given when the application ended and its own note could not take it. The next start
// names them, until the user has answered.
import { existsSync } from "node:fs";
import { join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { isRecord, withOwnValue } from "../../basics/common/objects";
import { readWikiState, writeWikiState } from "./app-state";

/** For each wiki's path a record with the paths of the notes. */
export const NOTES_BESIDE = "notesWrittenBeside";

export function noteWrittenBeside(projectPath: string, relPath: string): void {
  try {
    writeNotes(projectPath, relPath, true);
  } catch (error) {
    console.warn("[Vrelka Wiki] Eigene Notiz kann nicht genannt werden:", messageOf(error));
  }
}

/** Without those that the user has deleted or renamed by now. */
export const listNotesBeside = (projectPath: string): string[] =>
  Object.keys(readNotes(projectPath)).filter((relPath) => existsSync(join(projectPath, relPath)));

export function forgetNoteBeside(projectPath: string, relPath: string): undefined {
  writeNotes(projectPath, relPath, undefined);
}

function writeNotes(projectPath: string, relPath: string, value: true | undefined): void {
  const notes = withOwnValue(readNotes(projectPath), relPath, value);
  writeWikiState(NOTES_BESIDE, projectPath, notes);
}

function readNotes(projectPath: string): Record<string, unknown> {
  const notes = readWikiState(NOTES_BESIDE, projectPath);
  return isRecord(notes) ? notes : {};
}
