// Routes: how an address names a view, and which one is shown.
import { type IncomingNoteDraft, state } from "../state";

export function normalizeRouteHash(hash?: string | null): string {
  if (!hash || hash === "#") return "#home";
  return hash.startsWith("#") ? hash : `#${hash}`;
}

export function slugFromHash(hash?: string | null): string {
  const encoded = normalizeRouteHash(hash).slice(1);
  try {
    return decodeURIComponent(encoded) || "home";
  } catch {
    return encoded;
  }
}

export const noteRoute = (relPath: string): string => `#note/${encodeURIComponent(relPath)}`;
export const tagRoute = (tag: string): string => `#tags/${encodeURIComponent(tag)}`;
export const incomingRoute = (id: string): string => `#incoming/${encodeURIComponent(id)}`;
export const incomingDraftRoute = (id: string): string =>
  `#incoming-draft/${encodeURIComponent(id)}`;

/** What the address names; the user may have changed it. */
export const addressedHash = (): string => normalizeRouteHash(globalThis.location?.hash);

/**
 * The route that is drawn or being drawn. It leads and the address follows: whatever the user does to
 * the address becomes a route only through the router.
 */
export let renderedHash = addressedHash();

export const currentSlug = (): string => slugFromHash(renderedHash);

/** The note whose page is shown. The editor may still hold it when another route is shown. */
export const shownNoteRelPath = (): string | null => noteRelPathOf(renderedHash);

export const noteRelPathOf = (hash: string): string | null => restOfSlug(hash, "note/");

export const shownDraftId = (): string | null => restOfSlug(renderedHash, "incoming-draft/");

export function shownDraft(): IncomingNoteDraft | null {
  const draft = state.incomingNoteDraft;
  return draft && draft.incomingId === shownDraftId() ? draft : null;
}

function restOfSlug(hash: string, prefix: string): string | null {
  const slug = slugFromHash(hash);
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
