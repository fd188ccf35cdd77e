// The bridge object as the main window's modules see it.
import type { VrelkaApi } from "../common/main-window-members";

declare global {
  interface Window {
    readonly vrelkaAPI: VrelkaApi;
  }
}

export const vrelkaAPI: VrelkaApi = globalThis.window?.vrelkaAPI;
