// The exports that are being written: the page shows them, and the end of the application waits for them.
import { sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import type { RunningExport } from "../common/channels";
import { inPercent } from "../common/progress";
import { finishOrStop, QUIT_GRACE_MS, type StoppableWork } from "./grace";

const running = new Map<StoppableWork, RunningExport>();

export function isExportInProgress(): boolean {
  return running.size > 0;
}

/** `write` gives up and leaves nothing behind once the signal says so. */
export async function followExport(
  kind: RunningExport["kind"],
  getMainWindow: () => DesktopWindow | undefined,
  write: (signal: AbortSignal, onProgress: (share: number) => void) => Promise<void>,
): Promise<void> {
  const work: StoppableWork = { ended: Promise.resolve(), stop: new AbortController() };
  const tell = () => sendEvent(getMainWindow(), "export:running", [...running.values()]);
  const show = (percent: number | null) => {
    running.set(work, { kind, percent });
    tell();
  };
  show(kind === "zip" ? 0 : null);
  const writing = write(work.stop.signal, inPercent(show));
  work.ended = writing.catch(() => {});
  try {
    await writing;
  } finally {
    running.delete(work);
    tell();
  }
}

export async function finishExportsBeforeQuit(graceMs = QUIT_GRACE_MS): Promise<void> {
  await Promise.all([...running.keys()].map((work) => finishOrStop(work, graceMs)));
}
