// Makes folders, and says truly why that fails.
import { existsSync, mkdirSync } from "node:fs";
import { dirname } from "node:path";

/** With all that is missing above it. Answers the topmost folder that it made. */
export function makeFolder(path: string, options: { mode?: number } = {}): string | undefined {
  const make = () => mkdirSync(path, { ...options, recursive: true });
  try {
    return make();
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
    // Of a drive that is read-only, Node says the same as of a missing folder. A single one tells the reason.
    let topmost = path;
    while (!existsSync(dirname(topmost))) topmost = dirname(topmost);
    mkdirSync(topmost, options);
    make();
    return topmost;
  }
}
