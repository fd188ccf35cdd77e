// The browsers that can be prepared for the web clipper, as data.

export interface Browser {
  id: string;
  name: string;
  /** Program names on the search path, the usual one first. */
  systemNames: readonly string[];
  /** Null when no Flatpak of it is served. */
  flatpakId: string | null;
  /** Its own folder below the user's configuration folder. */
  configDir: string;
}

export interface BrowserTableEntry extends Browser {
  /** Tried out with the real browser, installed on the system or as a Flatpak. */
  verified: boolean;
  verifiedFlatpak: boolean;
  /** Proved not to install an extension that others announce to it. */
  blocked?: true;
}

/** These have requests of their own. */
export const BRAVE: Browser = {
  id: "brave",
  name: "Brave",
  systemNames: ["brave-browser", "brave-browser-stable", "brave"],
  flatpakId: "com.brave.Browser",
  configDir: "BraveSoftware/Brave-Browser",
};
export const BRAVE_ORIGIN: Browser = {
  id: "brave-origin",
  name: "Brave Origin",
  systemNames: ["brave-origin"],
  flatpakId: "com.brave.Origin",
  configDir: "BraveSoftware/Brave-Origin",
};
export const CHROMIUM: Browser = {
  id: "chromium",
  name: "Chromium",
  systemNames: ["chromium", "chromium-browser"],
  flatpakId: "org.chromium.Chromium",
  configDir: "chromium",
};

/** One more row is all that a further browser needs. Ids form element ids of the settings page. */
export const CHROMIUM_BROWSER_TABLE: readonly BrowserTableEntry[] = [
  {
    id: "google-chrome",
    name: "Google Chrome",
    systemNames: ["google-chrome", "google-chrome-stable"],
    flatpakId: "com.google.Chrome",
    configDir: "google-chrome",
    verified: false,
    verifiedFlatpak: false,
    blocked: true,
  },
  systemOnly("google-chrome-beta", "Google Chrome Beta", ["google-chrome-beta"]),
  {
    id: "microsoft-edge",
    name: "Microsoft Edge",
    systemNames: ["microsoft-edge", "microsoft-edge-stable"],
    flatpakId: "com.microsoft.Edge",
    configDir: "microsoft-edge",
    verified: false,
    verifiedFlatpak: true,
  },
  {
    id: "vivaldi",
    name: "Vivaldi",
    systemNames: ["vivaldi", "vivaldi-stable"],
    flatpakId: "com.vivaldi.Vivaldi",
    configDir: "vivaldi",
    verified: false,
    verifiedFlatpak: true,
  },
  {
    id: "opera",
    name: "Opera",
    systemNames: ["opera"],
    flatpakId: "com.opera.Opera",
    configDir: "opera",
    verified: false,
    verifiedFlatpak: false,
    blocked: true,
  },
  systemOnly("thorium", "Thorium", ["thorium-browser"]),
  systemOnly("yandex-browser", "Yandex Browser", ["yandex-browser", "yandex-browser-stable"]),
  systemOnly("brave-beta", "Brave Beta", ["brave-browser-beta"], `${BRAVE.configDir}-Beta`),
  systemOnly(
    "brave-nightly",
    "Brave Nightly",
    ["brave-browser-nightly"],
    `${BRAVE.configDir}-Nightly`,
  ),
  systemOnly(
    "brave-origin-beta",
    "Brave Origin Beta",
    ["brave-origin-beta"],
    `${BRAVE_ORIGIN.configDir}-Beta`,
  ),
  systemOnly(
    "brave-origin-nightly",
    "Brave Origin Nightly",
    ["brave-origin-nightly"],
    `${BRAVE_ORIGIN.configDir}-Nightly`,
  ),
];

export const CHROMIUM_BROWSERS: readonly Browser[] = [
  BRAVE,
  BRAVE_ORIGIN,
  CHROMIUM,
  ...CHROMIUM_BROWSER_TABLE,
];

export function getTableBrowser(browserId: unknown): BrowserTableEntry | null {
  return CHROMIUM_BROWSER_TABLE.find(({ id }) => id === browserId) ?? null;
}

function systemOnly(
  id: string,
  name: string,
  systemNames: readonly string[],
  configDir = id,
): BrowserTableEntry {
  const untried = { verified: false, verifiedFlatpak: false };
  return { id, name, systemNames, flatpakId: null, configDir, ...untried };
}
