// The page's requests about the inbox.
import { vrelkaAPI } from "../../bridge/page/api";

/**
 * The bridge is looked up at each call, not when this module is loaded.
 */
export const loadIncoming = () => vrelkaAPI.incoming.load();
export const getIncomingEntry = (id: string) => vrelkaAPI.incoming.get(id);
export const getIncomingImagePreview = (id: string) => vrelkaAPI.incoming.getImagePreview(id);
export const deleteIncomingEntry = (id: string) => vrelkaAPI.incoming.delete(id);
/**
 * Typed after the bridge's own method, whose result goes back to the caller.
 */
export const onIncomingCreated: typeof vrelkaAPI.incoming.onCreated = (listener) =>
  vrelkaAPI.incoming.onCreated(listener);
