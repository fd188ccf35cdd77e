// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { els } from "../../frame/page/state";
import { connectFeatures } from "../../frame/page/test-features";
import { loadMainWindowPage } from "../../frame/page/test-page";
import { renewPluginOffers, wirePluginOffers } from "./plugin-offers";

/**
 * Runs ahead of the imports above, so the stubbed back end is on the window before any imported
 * module can look for it.
 */
const command = vi.hoisted(() => {
  const command = { pluginId: "garden", id: "greet", title: "Grüßen", where: ["menu"] };
  const pluginsApi = {
    commands: async () => [command],
    panels: async () => [],
    // The status decides the button: with no plugin "enabled", renewPluginOffers would leave it
    // hidden.
    list: async () => ({ plugins: [{ id: "garden", name: "Garten", status: "enabled" }] }),
  };
  Object.assign(window, { vrelkaAPI: { pluginsApi } });
  return command;
});

test("a plugin's command is offered before plugins can run, and waits for that", async () => {
  const runPluginCommand = vi.fn(async () => {});
  loadMainWindowPage();
  connectFeatures({ plugins: { runPluginCommand } });
  wirePluginOffers();
  const { titlebarPluginsBtn: button } = els;
  expect(button.hidden).toBe(true);
  await renewPluginOffers();
  expect(button.hidden).toBe(false);
  button.click();
  // The id is put together as plugin, pluginId, command id. If the menu lacks the entry, `?.`
  // skips the click and only the wait below fails.
  document.querySelector<HTMLElement>('[data-choice="plugin:garden:greet"]')?.click();
  await vi.waitFor(() => expect(runPluginCommand).toHaveBeenCalledWith(command));
});
