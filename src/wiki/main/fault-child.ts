// Runs one operation of the wiki in a process of its own, which dies at a chosen point. Arguments:
// the operation, its arguments as JSON, the number of the change to die at, a user id.
import fs from "node:fs";
import { settleCategory } from "./category-moves";
import { syncConfigOnPathMutation } from "./config-follow-up";
import { writeNote } from "./notes";
import { moveEntry, renameEntry } from "./rename-move";
import { deleteEntry, deleteFromTrash, emptyTrash, restoreFromTrash } from "./trash";

/** As the request does it. */
async function renameCategory(projectPath: string, relPath: string, name: string) {
  const renamed = renameEntry(projectPath, relPath, name);
  const move = { oldRelPath: relPath, newRelPath: renamed.relPath };
  syncConfigOnPathMutation(projectPath, [move]);
  await settleCategory(projectPath, renamed.relPath);
  return renamed;
}

const OPERATIONS = {
  renameCategory,
  deleteEntry,
  deleteFromTrash,
  emptyTrash,
  moveEntry,
  renameEntry,
  restoreFromTrash,
  writeNote,
};
export type FaultOperation = keyof typeof OPERATIONS;

/** Between two of these calls nothing changes that anyone could see later. */
const CHANGES = /^(copyFile|rename|rmdir|unlink|writeFile)Sync$/;

const [operation, argumentsText = "[]", lastChange, userId] = process.argv.slice(2);
let changes = 0;

const { writeFileSync } = fs;
const functions = fs as unknown as Record<string, (...args: unknown[]) => unknown>;
for (const [name, original] of Object.entries(functions)) {
  if (!CHANGES.test(name)) continue;
  functions[name] = (...args) => {
    changes += 1;
    if (changes === Number(lastChange)) {
      // Half of a file has arrived.
      if (name === "writeFileSync") original(args[0], String(args[1]).slice(0, 40));
      if (name === "copyFileSync") writeFileSync(String(args[1]), "---\n");
      process.kill(process.pid, "SIGKILL");
    }
    return original(...args);
  };
}

if (userId) process.setuid?.(Number(userId));
const run = OPERATIONS[operation as FaultOperation] as (...args: unknown[]) => unknown;
async function runOperation(): Promise<void> {
  let report: object;
  try {
    report = { result: await run(...JSON.parse(argumentsText)) };
  } catch (error) {
    report = { error: String(error) };
  }
  process.stdout.write(JSON.stringify(report));
}
void runOperation();
