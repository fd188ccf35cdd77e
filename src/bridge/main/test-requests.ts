// For tests: asks a feature's table of answers as the page of a window does.
import type { DesktopWindow } from "../../desktop/desktop";
import type { RequestChannel, Result } from "../common/contract";
import { createRequestRegistry, type RequestSurroundings } from "./registry";

export const TEST_WINDOW = { destroyed: false } as DesktopWindow;

/** The main window asks, nothing is locked and no wiki is open, unless `surroundings` say otherwise. */
export function serveRequests(
  answers: object,
  surroundings: Partial<RequestSurroundings> = {},
): <C extends RequestChannel>(channel: C, ...args: unknown[]) => Promise<Result<C>> {
  const registry = createRequestRegistry({
    getMainWindow: () => TEST_WINDOW,
    getWizardWindow: () => undefined,
    isAppLocked: () => false,
    requireOpenWiki: () => {
      throw new Error("no wiki");
    },
    ...surroundings,
  });
  registry.add(answers);
  return <C extends RequestChannel>(channel: C, ...args: unknown[]) => {
    const window = surroundings.getMainWindow?.() ?? TEST_WINDOW;
    return registry.invoke(channel, { window, mainFrame: true }, args) as Promise<Result<C>>;
  };
}
