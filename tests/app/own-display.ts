// Gives each file of tests a display and a session bus to itself, because windows on one display share
// the clipboard and the focus.
import { afterAll, beforeAll } from "vitest";
import { useOwnDisplay } from "./display";

let stopDisplay = () => {};

beforeAll(async () => {
  stopDisplay = await useOwnDisplay();
});
afterAll(() => stopDisplay());
