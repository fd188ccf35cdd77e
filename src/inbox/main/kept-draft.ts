// The draft that an entry's page held when it ended without a word. It lies beside the entry, and opening the
// entry goes on with it.
import { existsSync, readFileSync, rmSync } from "node:fs";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { addUnsavedKind } from "../../wiki/main/unsaved-text";
import type { IncomingEntry, KeptDraft } from "../common/records";
import { draftFileOf, entryFileOf, getIncoming, writeIncoming } from "./incoming-store";

const keepDraft = addUnsavedKind<{ id: string; draft: KeptDraft }>("incoming-draft", {
  write(wiki, { id, draft }) {
    if (!existsSync(entryFileOf(wiki, id))) restoreEntry(wiki, id, draft);
    atomicWriteFileSync(draftFileOf(wiki, id), JSON.stringify(draft, null, 2));
  },
  drop: (wiki, { id }) => rmSync(draftFileOf(wiki, id), { force: true }),
});

export const keepIncomingDraft = (projectPath: string, id: string, draft: KeptDraft): undefined =>
  keepDraft(projectPath, { id, draft });

export function getIncomingWithDraft(projectPath: string, id: unknown): IncomingEntry {
  const entry = getIncoming(projectPath, id);
  try {
    const draft = JSON.parse(readFileSync(draftFileOf(projectPath, id), "utf8"));
    return { ...entry, draft };
  } catch {
    return entry;
  }
}

/** Another device has removed it: without an entry nobody would find the draft. */
function restoreEntry(projectPath: string, id: string, { title, content }: KeptDraft): void {
  const now = new Date().toISOString();
  writeIncoming(projectPath, id, { id, title, content, createdAt: now, updatedAt: now });
}
