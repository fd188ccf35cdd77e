// Runs in the set-up window's page before its first own script.
import { WIZARD_MEMBERS } from "../common/wizard-members";
import { createBridgeObject, listenForEvents } from "./bridge-object";

listenForEvents();
Object.defineProperty(window, "vrelkaAPI", {
  value: createBridgeObject(WIZARD_MEMBERS),
  enumerable: true,
});
