// Answers the addresses under which pages show the pictures of the open wiki.
import { statSync } from "node:fs";
import type { AddressHandler } from "../../desktop/desktop";
import { ATTACHMENTS_DIRNAME } from "./attachments";
import { resolveSafe } from "./wiki-paths";

const NOT_FOUND = { status: 404, contentType: "text/plain", body: "" };

/**
 * The project path is asked for at each request, so addresses follow a change of the open wiki.
 */
export function serveAttachments(getProjectPath: () => string | null | undefined): AddressHandler {
  return async ({ path }) => {
    const projectPath = getProjectPath();
    // Only the last segment counts: "x/y/a.png" looks up "a.png", and a trailing slash leaves an
    // empty name, hence 404.
    const name = path.split("/").at(-1);
    if (!projectPath || !name) return NOT_FOUND;
    try {
      const file = resolveSafe(projectPath, `${ATTACHMENTS_DIRNAME}/${name}`);
      // `statSync` raises for a missing file, which the catch turns into the same 404.
      return statSync(file).isFile() ? { status: 200, contentType: "", file } : NOT_FOUND;
    } catch {
      return NOT_FOUND;
    }
  };
}
