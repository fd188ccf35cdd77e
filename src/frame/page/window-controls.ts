// The page's requests to its window and to the application menu.
import { vrelkaAPI } from "../../bridge/page/api";

export const minimize = () => vrelkaAPI.windowControls.minimize();
export const toggleMaximize = () => vrelkaAPI.windowControls.toggleMaximize();
/** Asks, hides the window or quits, as the user has settled it. */
export const close = () => vrelkaAPI.windowControls.close();
export const isMaximized = () => vrelkaAPI.windowControls.isMaximized();
export const getMenuStructure = () => vrelkaAPI.windowControls.getMenuStructure();
export const invokeMenuItem = (id: string) => vrelkaAPI.windowControls.invokeMenuItem(id);
export const onMaximizedChanged: typeof vrelkaAPI.windowControls.onMaximizedChanged = (listener) =>
  vrelkaAPI.windowControls.onMaximizedChanged(listener);
