// The one way by which the page's controls, the history buttons and a typed address change the route.
// The latest order wins; a refusal to leave drops all that wait.
import { features } from "../features";
import { focusContentIfLost } from "../focus";
import { canLeaveCurrentRoute, holdsUnsavedWork, keepWork, releaseWork } from "./leave-guard";
import { prepareView, render } from "./render";
import { normalizeRouteHash, renderedHash, restoreAddress, setCurrentRoute } from "./route";

interface NavigationRequest {
  targetHash: string;
  /** Replaces the current entry of the history instead of adding one. */
  replace: boolean;
}

let pendingNavigationRequest: NavigationRequest | null = null;
let navigationProcess: Promise<void> | null = null;

export const isNavigating = (): boolean => navigationProcess !== null;

/** Answers whether `hash` is the route shown once all orders of the moment have been carried out. */
export async function navigateTo(hash: string, { replace = false } = {}): Promise<boolean> {
  const targetHash = normalizeRouteHash(hash);
  if (targetHash === renderedHash && !navigationProcess) return true;
  pendingNavigationRequest = { targetHash, replace };
  navigationProcess ??= processPendingNavigation();
  await navigationProcess;
  return renderedHash === targetHash;
}

/**
 * Changes the route without asking: for flows whose file operation has already removed the open note
 * or closed its editor, where a save to the old path must not start.
 */
export async function navigateAfterEntryMutation(
  hash: string,
  { replace = false } = {},
): Promise<void> {
  await commitNavigation({ targetHash: normalizeRouteHash(hash), replace });
}

export function listenForRouteChanges(): void {
  window.addEventListener("popstate", handleExternalRouteChange);
  window.addEventListener("hashchange", handleExternalRouteChange);
}

async function processPendingNavigation(): Promise<void> {
  try {
    let request = takePendingRequest();
    while (request) {
      if (!(await canLeaveCurrentRoute())) return;
      let latest = takePendingRequest() ?? request;
      if (latest.targetHash !== renderedHash) await prepareView(latest.targetHash);
      // Something may have been typed meanwhile.
      if (holdsUnsavedWork() && !(await canLeaveCurrentRoute())) return;
      latest = takePendingRequest() ?? latest;
      if (latest.targetHash === renderedHash) keepWork();
      else await commitNavigation(latest);
      request = takePendingRequest();
    }
  } finally {
    pendingNavigationRequest = null;
    navigationProcess = null;
  }
}

function takePendingRequest(): NavigationRequest | null {
  const request = pendingNavigationRequest;
  pendingNavigationRequest = null;
  return request;
}

async function commitNavigation({ targetHash, replace }: NavigationRequest): Promise<void> {
  releaseWork();
  setCurrentRoute(targetHash, { replace });
  // An open list of results belongs to the route it was opened on.
  if (features.search.isSearchDropdownOpen()) features.search.closeSearchDropdown();
  await render();
  focusContentIfLost();
}

/** The shown route stays in the address until the new one is allowed. */
function handleExternalRouteChange(): void {
  const targetHash = normalizeRouteHash(location.hash);
  if (targetHash === renderedHash) return;
  restoreAddress();
  void navigateTo(targetHash, { replace: true });
}
