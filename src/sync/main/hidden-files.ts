// Some servers hold files whose names begin with a dot, as those of the notes' pictures, and leave them
// out of their listings. What may be there is asked for by itself.
import type { WebDAVClient } from "webdav";
import { ATTACHMENTS_DIRNAME } from "../../wiki/main/attachments";
import { INCOMING_DIRNAME, INCOMING_MARKER_FILENAME } from "../../wiki/main/project";
import { listRemoteFiles, type RemoteFile, readRemoteState, statusOf } from "./remote-files";

/** What any wiki may have. An inbox that arrives without its mark would be an ordinary folder. */
const USUAL = [`${ATTACHMENTS_DIRNAME}/`, `${INCOMING_DIRNAME}/${INCOMING_MARKER_FILENAME}`];

/** `paths` may be there, though the server has not listed them. */
export async function findHiddenFiles(
  client: WebDAVClient,
  listed: Iterable<string>,
  paths: Iterable<string>,
): Promise<RemoteFile[]> {
  const known = new Set<string>();
  for (const path of listed) {
    for (const hidden of hiddenPartsOf(path.normalize("NFC"))) known.add(hidden);
  }
  const found: RemoteFile[] = [];
  for (const path of [...USUAL, ...paths]) {
    for (const hidden of hiddenPartsOf(path)) {
      const name = hidden.normalize("NFC");
      if (known.has(name)) continue;
      known.add(name);
      found.push(...(await (hidden === path ? askFor : listFolder)(client, hidden)));
    }
  }
  return found;
}

/** The path as far as each of its names that begin with a dot. */
function hiddenPartsOf(path: string): string[] {
  const names = path.matchAll(/(?<=^|\/)\.[^/]*/g);
  return Array.from(names, ({ 0: name, index }) => path.slice(0, index + name.length));
}

async function askFor(client: WebDAVClient, path: string): Promise<RemoteFile[]> {
  const state = await readRemoteState(client, path).catch(nothing(null));
  return state && !state.isFolder ? [{ ...state, filename: `/${path}` }] : [];
}

function listFolder(client: WebDAVClient, path: string): Promise<RemoteFile[]> {
  return listRemoteFiles(client, `/${path}`).catch(nothing([]));
}

/** A server that refuses such names has none of them for us, and may have everything else. */
function nothing<Answer>(answer: Answer): (error: unknown) => Answer {
  return (error) => {
    if ([403, 404].includes(statusOf(error) ?? 0)) return answer;
    throw error;
  };
}
