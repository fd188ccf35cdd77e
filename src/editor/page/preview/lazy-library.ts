// Libraries that only some notes need, loaded with the first preview that asks for them.

interface LazyLibrary<Library> {
  /** The library, or nothing while it loads; the first call starts that. */
  get(): Library | undefined;
  load(): Promise<Library>;
}

const libraries: LazyLibrary<unknown>[] = [];
const listeners = new Set<() => void>();

export function lazyLibrary<Library>(request: () => Promise<Library>): LazyLibrary<Library> {
  let library: Library | undefined;
  let loading: Promise<Library> | undefined;
  const load = () => {
    loading ??= request().then((loaded) => {
      library = loaded;
      for (const listener of listeners) listener();
      return loaded;
    });
    return loading;
  };
  const lazy: LazyLibrary<Library> = {
    get() {
      if (!loading) load().catch((error) => console.error("[Vrelka Wiki] Vorschau:", error));
      return library;
    },
    load,
  };
  libraries.push(lazy);
  return lazy;
}

/** Called whenever a preview drawn before would now show more: formulas or colours in code. */
export function onPreviewLibraryLoaded(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** After this, `renderPreview` gives its final result at once. An export waits for it. */
export async function loadPreviewLibraries(): Promise<void> {
  await Promise.all(libraries.map((library) => library.load()));
}
