// The forms of the main window's routes. A route is the address's hash, its variable part encoded
// exactly once; slugs are decoded exactly once, here.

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
