// Decides where a window may go: only its own document, and web links open in the user's browser.
import type { Desktop, DesktopWindow } from "../../desktop/desktop";

/**
 * With the colon, as `URL.protocol` gives it.
 */
const ALLOWED_EXTERNAL_PROTOCOLS = new Set(["https:", "http:"]);

export function getAppDocumentUrl(page: string): string {
  return new URL(page, "vrelka://app/").href;
}

/**
 * The check for undefined matters: two addresses that can't be parsed would otherwise count as the
 * same document.
 */
export function isAllowedAppDocumentNavigation(target: unknown, documentUrl: string): boolean {
  const identity = documentIdentity(target);
  return identity !== undefined && identity === documentIdentity(documentUrl);
}

export function getAllowedExternalUrl(address: unknown): string | undefined {
  const url = parseUrl(address);
  return url && ALLOWED_EXTERNAL_PROTOCOLS.has(url.protocol) && url.host ? url.href : undefined;
}

interface NavigationOptions {
  documentUrl: string;
  openExternal: (url: string) => Promise<unknown> | unknown;
  onExternalError?: (error: unknown) => void;
}

export function createNavigationHandlers(options: NavigationOptions) {
  const { documentUrl, openExternal, onExternalError = () => {} } = options;

  // True means only that the opening was started; it can still fail later, which goes to
  // onExternalError.
  function attemptExternalOpen(address: unknown): boolean {
    const url = getAllowedExternalUrl(address);
    if (!url) return false;
    try {
      // Wrapped so that a plain return value works as well as a promise. A rejection is caught
      // here, an immediate throw by the block around it.
      Promise.resolve(openExternal(url)).catch(onExternalError);
      return true;
    } catch (error) {
      onExternalError(error);
      return false;
    }
  }

  return {
    /** A new window never opens. */
    handleWindowOpen(address: unknown): { allow: false } {
      attemptExternalOpen(address);
      return { allow: false };
    },
    // Movement within the own document is allowed; anything else is refused, and a web address
    // goes to the browser instead.
    handleWillNavigate(address: unknown): { allow: boolean } {
      if (isAllowedAppDocumentNavigation(address, documentUrl)) return { allow: true };
      attemptExternalOpen(address);
      return { allow: false };
    },
  };
}

/** Must run before the window's page can ask for anything. */
export function secureWindowNavigation(
  desktop: Desktop,
  window: DesktopWindow,
  page: string,
): void {
  const handlers = createNavigationHandlers({
    documentUrl: getAppDocumentUrl(page),
    openExternal: (url) => desktop.openExternal(url),
    // The address may come from foreign content and stays out of the log.
    onExternalError: () =>
      console.error("[Vrelka Wiki] Externer Link konnte nicht geöffnet werden."),
  });
  window.on("navigate", ({ url, newWindow }) => {
    if (newWindow) handlers.handleWindowOpen(url);
    else handlers.handleWillNavigate(url);
  });
}

function parseUrl(address: unknown): URL | undefined {
  if (typeof address !== "string" || address === "") return undefined;
  return URL.canParse(address) ? new URL(address) : undefined;
}

/**
 * Leaves out the fragment but keeps the query: "#note/Haus" stays in the same document, "?a=1" is
 * a different one.
 */
function documentIdentity(address: unknown): string | undefined {
  const url = parseUrl(address);
  if (!url) return undefined;
  url.hash = "";
  return url.href;
}
