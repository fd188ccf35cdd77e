/*
 * Runs createTray against a made-up panel whose answers come late or not at all. One test changes
 * the lock while the icon is being placed, the other asks for the window during the wait at
 * log-in.
 */
import { expect, test, vi } from "vitest";
import type { Desktop, MenuItem, Tray } from "../../desktop/desktop";
import { NEW_SHELL, type Shell } from "./shell";
import { ABSENT_SERVICES } from "./test-services";
import { createTray } from "./tray";

function shellWith(createDesktopTray: Desktop["createTray"], parts: Partial<Shell>): Shell {
  const desktop = { onPrefersDarkChange() {}, createTray: createDesktopTray };
  // Relative to the working directory; createTray gives up before asking the panel when it finds
  // no icon there.
  const paths = { icons: "assets/icons" };
  const rest = { desktop, paths, services: ABSENT_SERVICES, commandLine: [] };
  return { ...NEW_SHELL, ...rest, ...parts } as unknown as Shell;
}

test("what changes while a panel takes its time stands in the menu", async () => {
  let shown: MenuItem[] = [];
  const tray: Partial<Tray> = {
    setIcon() {},
    setMenu(menu) {
      shown = menu;
    },
  };
  const place: Desktop["createTray"] = async ({ menu }) => {
    shown = menu;
    // The menu handed over was built while locked, so its disabled entries are out of date from
    // here on.
    shell.appLocked = false;
    return tray as Tray;
  };
  const shell = shellWith(place, { appLocked: true });
  await createTray(shell);
  expect(shown.filter(({ enabled }) => enabled === false)).toEqual([]);
});

test("who wants to see the window doesn't wait for a panel that comes late", async () => {
  // A destroyed tray is skipped by the icon and menu updates, so it needs no methods.
  const place = vi.fn<Desktop["createTray"]>().mockResolvedValue({ destroyed: true } as Tray);
  // The first two attempts find no panel, and the second ends the awaited wait; the third, in the
  // background, gets the tray.
  place.mockResolvedValueOnce(undefined).mockImplementationOnce(async () => {
    shell.isAskedFor = true;
    return undefined;
  });
  const services = { ...ABSENT_SERVICES, startMinimized: () => true };
  const shell = shellWith(place, { services, commandLine: ["--autostart"] });
  await createTray(shell);
  expect(shell.tray).toBeUndefined();
  await vi.waitFor(() => expect(shell.tray).toBeDefined());
});
