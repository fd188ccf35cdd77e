import { expect, test } from "vitest";
import type { MenuItem, Tray, TrayOptions } from "../../desktop/desktop";
import { NEW_SHELL, type Shell } from "./shell";
import { ABSENT_SERVICES } from "./test-services";
import { createTray } from "./tray";

test("what changes while a panel takes its time stands in the menu", async () => {
  let menu: MenuItem[] = [];
  const shown: Partial<Tray> = {
    setIcon() {},
    setMenu(items) {
      menu = items;
    },
  };
  const desktop = {
    prefersDark: false,
    onPrefersDarkChange() {},
    async createTray(options: TrayOptions) {
      menu = options.menu;
      shell.appLocked = false;
      return shown;
    },
  };
  const parts = { ...NEW_SHELL, desktop, services: ABSENT_SERVICES, commandLine: [] };
  const paths = { icons: "assets/icons" };
  const shell = { ...parts, paths, appLocked: true } as unknown as Shell;
  await createTray(shell);
  expect(menu.filter(({ enabled }) => enabled === false)).toEqual([]);
});
