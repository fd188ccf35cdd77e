// Runs in the main window's page before its first own script.
import { MAIN_WINDOW_MEMBERS } from "../common/main-window-members";
import { askAhead, createBridgeObject, listenForEvents } from "./bridge-object";

listenForEvents();
askAhead("fs:listTree");
Object.defineProperty(window, "vrelkaAPI", {
  value: createBridgeObject(MAIN_WINDOW_MEMBERS),
  enumerable: true,
});
