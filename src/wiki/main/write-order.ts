// Keeps what gives entries new places apart from everything else that changes the wiki. Both know
// entries by their paths, so neither may see the other half done.
const changes = new Set<Promise<unknown>>();
let relocation: Promise<unknown> | undefined;

/** For changes that may run at the same time: the saving of a note, a change of many notes. */
export async function besideOthers<T>(change: () => T | Promise<T>): Promise<T> {
  await relocationsDone();
  return tracked(change);
}

/** Waits for all changes that have begun; later ones wait until it has ended. */
export async function byItself<T>(relocate: () => T | Promise<T>): Promise<T> {
  while (relocation || changes.size > 0) await Promise.allSettled([relocation, ...changes]);
  const running = tracked(relocate);
  relocation = running;
  try {
    return await running;
  } finally {
    relocation = undefined;
  }
}

export async function relocationsDone(): Promise<void> {
  while (relocation) await Promise.allSettled([relocation]);
}

/** Ending the process earlier would leave changes half done. */
export async function finishChanges(): Promise<void> {
  while (changes.size > 0) await Promise.allSettled(changes);
}

async function tracked<T>(change: () => T | Promise<T>): Promise<T> {
  const running = (async () => change())();
  changes.add(running);
  try {
    return await running;
  } finally {
    changes.delete(running);
  }
}
