// Serves a request only when it comes from the main frame of the main window or the set-up window.
// Request modules with narrower checks keep those in addition.
import type { DesktopWindow } from "../../desktop/desktop";
import type { RequestEvent, RequestHandler, RequestRegistry } from "./registry";

type TrustedWindows = () => (DesktopWindow | undefined)[];

const GUARDED = Symbol("sender guard installed");

export function isTrustedSender(
  event: RequestEvent | undefined,
  getTrustedWindows: TrustedWindows,
): boolean {
  if (!event?.window || !event.mainFrame) return false;
  let trusted: (DesktopWindow | undefined)[];
  try {
    trusted = getTrustedWindows();
  } catch {
    return false;
  }
  return trusted.some((window) => window && !window.destroyed && window === event.window);
}

/** Must run before any channel is registered, because it wraps the registration itself. */
export function installIpcSenderGuard(
  registry: (RequestRegistry & { [GUARDED]?: true }) | undefined,
  getTrustedWindows: TrustedWindows,
): boolean {
  if (!registry || registry[GUARDED]) return false;
  const register = registry.handle;
  registry.handle = (channel, handler) => {
    const guarded = (event: RequestEvent, ...args: unknown[]) => {
      if (!isTrustedSender(event, getTrustedWindows)) {
        throw new Error(`IPC-Aufruf "${channel}" stammt nicht aus einem Fenster der App.`);
      }
      return handler(event, ...args);
    };
    register.call(registry, channel, guarded as RequestHandler<typeof channel>);
  };
  Object.defineProperty(registry, GUARDED, { value: true });
  return true;
}
