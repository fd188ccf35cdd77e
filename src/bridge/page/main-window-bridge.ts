// Runs in the main window's page before its first own script.
import { MAIN_WINDOW_MEMBERS } from "../common/main-window-members";
import { createBridgeObject, listenForEvents } from "./bridge-object";

listenForEvents();
Object.defineProperty(window, "vrelkaAPI", {
  value: createBridgeObject(MAIN_WINDOW_MEMBERS),
  enumerable: true,
});
