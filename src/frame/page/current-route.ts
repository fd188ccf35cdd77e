// The route that the page shows. It leads and the address follows: whatever the user does to the
// address becomes a route only through the router.
import { normalizeRouteHash, slugFromHash } from "./route";
import { type IncomingNoteDraft, state } from "./state";

/** The route that is drawn or being drawn. */
export let renderedHash = normalizeRouteHash(globalThis.location?.hash);

export const currentSlug = (): string => slugFromHash(renderedHash);

/** The note whose page is shown. The editor may still hold it when another route is shown. */
export const shownNoteRelPath = (): string | null => restOfSlug("note/");

export const shownDraftId = (): string | null => restOfSlug("incoming-draft/");

export function shownDraft(): IncomingNoteDraft | null {
  const draft = state.incomingNoteDraft;
  return draft && draft.incomingId === shownDraftId() ? draft : null;
}

function restOfSlug(prefix: string): string | null {
  const slug = currentSlug();
  return slug.startsWith(prefix) ? slug.slice(prefix.length) : null;
}

/** Draws nothing: `render` does, or the view already shows what the new address names. */
export function setCurrentRoute(hash: string, { replace }: { replace: boolean }): void {
  renderedHash = hash;
  writeAddress(hash, { replace });
}

/** Puts the shown route back into an address that the user changed. */
export function restoreAddress(): void {
  writeAddress(renderedHash, { replace: true });
}

function writeAddress(hash: string, { replace }: { replace: boolean }): void {
  try {
    if (replace) history.replaceState(history.state, "", hash);
    else history.pushState(history.state, "", hash);
  } catch {
    // The engine refuses these calls after a hundred within ten seconds, but not the plain ones.
    if (replace) location.replace(hash);
    else location.hash = hash;
  }
}
