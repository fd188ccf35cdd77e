// Unsaved text whose wiki could not be written when the page ended, because its drive was full, read-only or gone. It
// waits in the state of this installation until the wiki is opened again.
import { existsSync, rmSync, writeFileSync } from "node:fs";
import { messageOf } from "../../basics/common/errors";
import { getAppStatePath, readWikiState, writeWikiState } from "./app-state";

/** For each wiki's path a list, the oldest first. */
export const WAITING_TEXTS = "waitingTexts";

/** Room on the disk of the state, which may be the full one: it is given up for the text. */
const RESERVE_BYTES = 4 << 20;

export function keepWaitingText<Text>(projectPath: string, text: Text): void {
  rmSync(reserveFile(), { force: true });
  writeWikiState(WAITING_TEXTS, projectPath, [...readTexts<Text>(projectPath), text]);
}

/** What can't be written still goes on waiting. */
export function writeWaitingTexts<Text>(projectPath: string, write: (text: Text) => void): void {
  const texts = readTexts<Text>(projectPath);
  const left = texts.filter((text) => {
    try {
      write(text);
      return false;
    } catch (error) {
      console.warn("[Vrelka Wiki] Ungespeicherter Text wartet weiter:", messageOf(error));
      return true;
    }
  });
  if (left.length < texts.length) {
    writeWikiState(WAITING_TEXTS, projectPath, left.length > 0 ? left : undefined);
  }
  if (!existsSync(reserveFile())) makeReserve();
}

function makeReserve(): void {
  try {
    writeFileSync(reserveFile(), Buffer.alloc(RESERVE_BYTES, 1), { mode: 0o600 });
  } catch {
    // What is left of the disk belongs to others.
    rmSync(reserveFile(), { force: true });
  }
}

const reserveFile = () => `${getAppStatePath()}.reserve`;

function readTexts<Text>(projectPath: string): Text[] {
  const texts = readWikiState(WAITING_TEXTS, projectPath);
  return Array.isArray(texts) ? texts : [];
}
