// What is being written at the moment, exports and restored wikis: the end of the application waits for it,
// and the page shows the exports.
import { sendEvent } from "../../bridge/main/window-bridge";
import type { DesktopWindow } from "../../desktop/desktop";
import type { RunningExport } from "../common/channels";
import { inPercent } from "../common/progress";
import { finishOrStop, QUIT_GRACE_MS, type StoppableWork } from "./grace";

/** Null for what shows itself. */
const running = new Map<StoppableWork, RunningExport | null>();

export function isExportInProgress(): boolean {
  return running.size > 0;
}

/** `write` gives up and leaves nothing behind once the signal says so. */
export async function followExport(
  kind: RunningExport["kind"],
  getMainWindow: () => DesktopWindow | undefined,
  write: (signal: AbortSignal, onProgress: (share: number) => void) => Promise<void>,
): Promise<void> {
  const tell = () => {
    const exports = [...running.values()].filter((one) => one !== null);
    sendEvent(getMainWindow(), "export:running", exports);
  };
  const writing = followWork((signal, work) => {
    const show = (percent: number | null) => {
      running.set(work, { kind, percent });
      tell();
    };
    show(kind === "zip" ? 0 : null);
    return write(signal, inPercent(show));
  });
  await writing.finally(tell);
}

/** `write` gives up and leaves nothing behind once the signal says so. */
export async function followWork<Result>(
  write: (signal: AbortSignal, work: StoppableWork) => Promise<Result>,
): Promise<Result> {
  const work: StoppableWork = { ended: Promise.resolve(), stop: new AbortController() };
  running.set(work, null);
  try {
    const writing = write(work.stop.signal, work);
    work.ended = writing.catch(() => {});
    return await writing;
  } finally {
    running.delete(work);
  }
}

export async function finishExportsBeforeQuit(graceMs = QUIT_GRACE_MS): Promise<void> {
  await Promise.all([...running.keys()].map((work) => finishOrStop(work, graceMs)));
}
