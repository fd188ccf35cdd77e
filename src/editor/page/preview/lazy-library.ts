// Libraries that only some notes need. They come together, so that a preview is drawn anew only once.

interface LazyLibrary<Library> {
  /** The library, or nothing while it loads; the first call starts that. */
  get(): Library | undefined;
}

const requests: (() => Promise<void>)[] = [];
const listeners = new Set<() => void>();
let loading: Promise<void> | undefined;
/** A preview was drawn without one of them. */
let isMissed = false;

export function lazyLibrary<Library>(request: () => Promise<Library>): LazyLibrary<Library> {
  let library: Library | undefined;
  requests.push(async () => {
    library = await request();
  });
  return {
    get() {
      if (!library) {
        isMissed = true;
        if (!loading) loadWhileIdle();
      }
      return library;
    },
  };
}

/** Called when a preview drawn before would now show more: formulas or colours in code. */
export function onPreviewLibraryLoaded(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** After this, `renderPreview` gives its final result at once. An export waits for it. */
export function loadPreviewLibraries(): Promise<void> {
  loading ??= Promise.all(requests.map((request) => request())).then(() => {
    if (isMissed) for (const listener of listeners) listener();
  });
  return loading;
}

/** Nobody waits for the result, so nobody else would tell of a failure. */
export function loadWhileIdle(): void {
  loadPreviewLibraries().catch((error) => console.error("[Vrelka Wiki] Vorschau:", error));
}
