// The requests by which pages read the open wiki's inbox and delete its entries.
import type { RequestRegistry } from "../../bridge/main/registry";
import { tMain } from "../../i18n/main/i18n-main";
import type { OpenProject } from "../../wiki/common/records";
import {
  deleteIncoming,
  getIncoming,
  getIncomingImagePreview,
  loadIncoming,
} from "./incoming-store";
import { receiveWebClip } from "./receive-clip";

interface IncomingIpcOptions {
  registry: RequestRegistry;
  /**
   * A function, because the user can open another wiki after the requests were registered.
   */
  getCurrentProject: () => OpenProject | null | undefined;
}

/**
 * Each handler calls openWiki when its request arrives, so it works on the wiki that is open at
 * that moment. Without one it throws before the store is touched. Ids are passed on as they came,
 * since the store checks their form itself.
 */
export function registerIncomingIpc({ registry, getCurrentProject }: IncomingIpcOptions): void {
  const openWiki = (): string => {
    const path = getCurrentProject()?.path;
    if (!path) throw new Error(tMain("err.noProject"));
    return path;
  };
  registry.handle("incoming:list", () => loadIncoming(openWiki()));
  registry.handle("incoming:get", (_event, id) => getIncoming(openWiki(), id));
  registry.handle("incoming:receiveWebClip", (_event, data) => receiveWebClip(openWiki(), data));
  registry.handle("incoming:getImagePreview", (_event, id) =>
    getIncomingImagePreview(openWiki(), id),
  );
  registry.handle("incoming:delete", (_event, id) => deleteIncoming(openWiki(), id));
}
