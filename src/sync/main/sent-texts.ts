// Remembers what was sent to the server until a sync has ended well. A connection can break, or the
// application end, after the server has taken a file and before it has said so; the next sync then
// knows its own text again, however much has been written since.
import { appendFileSync, readFileSync, rmSync } from "node:fs";
import { dirname } from "node:path";
import { makeFolder } from "../../basics/main/make-folder";
import { digestOf, profilePathOf } from "./sync-manifest";

/** By key, digests of the texts. */
export type SentTexts = Map<string, Set<string>>;

export function rememberSent(projectPath: string, key: string, content: Buffer): void {
  appendSent(projectPath, key, digestOf(content));
}

export function readSent(projectPath: string): SentTexts {
  const sent: SentTexts = new Map();
  try {
    for (const line of readFileSync(pathOf(projectPath), "utf8").trim().split("\n")) {
      const [key, digest] = JSON.parse(line);
      sent.set(key, (sent.get(key) ?? new Set()).add(digest));
    }
  } catch {
    // There is none, or its last line was cut off.
  }
  return sent;
}

export function wasSent(sent: SentTexts, key: string, content: Buffer): boolean {
  return sent.get(key)?.has(digestOf(content)) ?? false;
}

/** But for the files of these keys, whose upload has still to be finished. */
export function forgetSent(projectPath: string, unfinished: ReadonlySet<string> = new Set()): void {
  const kept = [...readSent(projectPath)].filter(([key]) => unfinished.has(key));
  rmSync(pathOf(projectPath), { force: true });
  for (const [key, digests] of kept) {
    for (const digest of digests) appendSent(projectPath, key, digest);
  }
}

function appendSent(projectPath: string, key: string, digest: string): void {
  const path = pathOf(projectPath);
  makeFolder(dirname(path), { mode: 0o700 });
  appendFileSync(path, `${JSON.stringify([key, digest])}\n`, { mode: 0o600 });
}

function pathOf(projectPath: string): string {
  return profilePathOf(projectPath, "sent");
}
