// What the back end and the window host ask of each other.
import type {
  DesktopOptions,
  DesktopWindow,
  FileDialogOptions,
  MenuItem,
  MessageOptions,
  Rectangle,
  TrayOptions,
  WindowEvents,
  WindowOptions,
  WindowState,
} from "./desktop";

/** Exit code of a host that finds no display. */
export const NO_DISPLAY = 3;

/** What the process is started with, as JSON. */
export interface HostArguments extends DesktopOptions {
  relayScript: string;
  /** For the pages beneath a window's own. */
  childRelayScript: string;
  usesGraphicsCard: boolean;
}

export interface HostOptions extends HostArguments {
  /** First path segments below `vrelka://app/` and whole schemes that the back end answers. */
  segments: string[];
  schemes: string[];
}

export interface HostFacts {
  versions: { shell: string; engine: string; runtime: string };
  screens: Rectangle[];
  spellCheckLanguages: string[];
}

export const NEW_WINDOW: Readonly<WindowState> = {
  visible: false,
  focused: false,
  minimized: false,
  maximized: false,
  fullScreen: false,
  developerTools: false,
};

export type HostWindowOptions = Omit<WindowOptions, "parent"> & { parent?: number };

/** A menu item whose click travels as its key. */
export type HostMenuItem = Omit<MenuItem, "click" | "submenu"> & {
  key: string;
  submenu?: HostMenuItem[];
};

export type HostTrayOptions = Omit<TrayOptions, "menu" | "onActivate"> & { menu: HostMenuItem[] };

export interface HostFunctions {
  /** Before the first window. */
  answerAddresses(addresses: Pick<HostOptions, "segments" | "schemes">): void;
  createWindow(id: number, options: HostWindowOptions): void;
  setMenu(items: HostMenuItem[]): void;
  createTray(options: HostTrayOptions): Promise<boolean>;
  setTrayIcon(path: string): void;
  setTrayTooltip(text: string): void;
  setTrayMenu(items: HostMenuItem[]): void;
  destroyTray(): void;
  chooseFile(
    kind: "folder" | "open" | "save",
    options: Omit<FileDialogOptions, "parent">,
    parent?: number,
  ): Promise<string | null>;
  showMessage(options: Omit<MessageOptions, "parent">, parent?: number): Promise<number>;
  openAddress(url: string): Promise<void>;
  keepActivationToken(token: string): void;
  readClipboard(): Promise<string>;
  writeClipboard(text: string): void;
  hasSecretService(): Promise<boolean>;
  /** The key that the keychain holds for us; where there is none it keeps `freshKey`. */
  secretKey(freshKey: string | null, quietly: boolean): Promise<string | null>;
  quit(): void;
}

/** Calls functions of the host itself; those of a window go through its `HostedWindow`. */
export interface Host {
  tell<K extends keyof HostFunctions>(name: K, ...args: Parameters<HostFunctions[K]>): void;
  ask<K extends keyof HostFunctions>(
    name: K,
    ...args: Parameters<HostFunctions[K]>
  ): Promise<Awaited<ReturnType<HostFunctions[K]>>>;
}

/** What of a window the host does just as the back end asks for it. */
type PlainWindowFunctions = Pick<
  DesktopWindow,
  | "show"
  | "hide"
  | "focus"
  | "minimize"
  | "restore"
  | "maximize"
  | "unmaximize"
  | "setFullScreen"
  | "center"
  | "setContentSize"
  | "destroy"
  | "restartPage"
  | "runEditCommand"
  | "setSpellCheck"
  | "setDeveloperTools"
  | "printToPdf"
>;

export interface HostWindowFunctions extends PlainWindowFunctions {
  /** Asks the page's unload guard, then closes. */
  close(): Promise<void>;
  reload(force: boolean): Promise<void>;
  runScript(source: string): Promise<string | null>;
  popUpMenu(items: HostMenuItem[], x: number, y: number): void;
  /** Number of the process that draws the page, as far as it can be told. */
  processId(): number | null;
  /** The pages beneath the window's own, with the processes that draw them. */
  childPages(): { address: string; process: number | null }[];
}

/** Events of a window as the host reports them; "close-asked" starts the road of the close button. */
export type HostWindowEvents = Omit<WindowEvents, "close-request"> & { "close-asked": () => void };

export interface HostEvents {
  /** Comes by itself, and once. */
  ready: (facts: HostFacts) => void;
  "prefers-dark": (dark: boolean) => void;
  screens: (screens: Rectangle[]) => void;
  "menu-chosen": (key: string) => void;
  "tray-activated": () => void;
  "tray-shown": (shown: boolean) => void;
  "session-over": () => void;
}
