// Gives menus to the host as plain data and runs the right function when one of their items is chosen.
import type { MenuItem } from "./desktop";
import type { HostMenuItem } from "./protocol";

export interface MenuClicks {
  /** The items of `owner` ("menu", "tray" or "popup") replace its earlier ones. */
  describe(owner: string, items: MenuItem[]): HostMenuItem[];
  choose(key: string): void;
}

export function createMenuClicks(): MenuClicks {
  const owners = new Map<string, Map<string, () => void>>();
  let lastNumber = 0;
  return {
    describe(owner, items) {
      const clicks = new Map<string, () => void>();
      owners.set(owner, clicks);
      const describe = ({ click, submenu, ...item }: MenuItem): HostMenuItem => {
        const key = `${owner}:${++lastNumber}`;
        if (click) clicks.set(key, click);
        return { ...item, key, ...(submenu && { submenu: submenu.map(describe) }) };
      };
      return items.map(describe);
    },
    choose(key) {
      owners.get(key.slice(0, key.indexOf(":")))?.get(key)?.();
    },
  };
}
