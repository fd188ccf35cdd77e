// What the application needs of the desktop it runs on. The back end calls only this interface;
// another desktop is another implementation of it.

export interface Desktop {
  /** Versions shown in diagnostics: of this shell, its web engine and its script runtime. */
  readonly versions: { shell: string; engine: string; runtime: string };
  /** Whether a graphics card draws the pages, or the engine does without one. */
  readonly usesGraphicsCard: boolean;
  readonly clipboard: Clipboard;
  readonly secrets: SecretStore;
  /** Whether the system asks for dark colours, now. */
  readonly prefersDark: boolean;
  onPrefersDarkChange(listener: (dark: boolean) => void): void;
  /** Work areas of all displays, kept up to date without asking. */
  screens(): Rectangle[];
  createWindow(options: WindowOptions): DesktopWindow;
  /** All open windows, oldest first. */
  windows(): DesktopWindow[];
  /** The one menu model: its accelerators work in every window. Calling again replaces it. */
  setMenu(menu: MenuItem[]): void;
  /** Resolves to nothing when no tray host is on the session bus. */
  createTray(options: TrayOptions): Promise<Tray | undefined>;
  chooseFolder(options: FileDialogOptions): Promise<string | undefined>;
  chooseFile(options: FileDialogOptions): Promise<string | undefined>;
  chooseSaveFile(options: FileDialogOptions): Promise<string | undefined>;
  /** Resolves to the index of the chosen button; closing the box answers `cancelId`. */
  showMessage(options: MessageOptions): Promise<number>;
  /** Hands a web address or mail address to the user's default program. */
  openExternal(url: string): Promise<void>;
  /** Opens a file or folder with the user's default program. */
  openPath(path: string): Promise<void>;
  /** For the next window that is focused: the desktop's permission to come to the front. */
  keepActivationToken(token: string): void;
  /** The desktop's session ends, and so should the application. */
  onSessionOver(listener: () => void): void;
  /** Ends the window host. Windows still open vanish without asking their pages. */
  shutDown(): Promise<void>;
  /** The host ended without `shutDown`: nothing can be shown any more. */
  onLost(listener: () => void): void;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowOptions {
  /** File name of the page document below the pages folder, for example "main-window.html". */
  page: string;
  /** Built script that runs in the page before its first own script; it makes the bridge object. */
  preload?: string;
  title?: string;
  bounds?: Partial<Rectangle> & { width: number; height: number };
  minimumSize?: { width: number; height: number };
  /** Shown until the page paints, as "#rrggbb". */
  background: string;
  /** Files of one picture in several sizes. Panels can't use large ones. */
  icons?: string[];
  /** The size of a window that can't be resized is in its page's pixels. */
  resizable?: boolean;
  /** Makes the window a modal child. */
  parent?: DesktopWindow;
  skipTaskbar?: boolean;
  spellCheck?: boolean;
  developerTools?: boolean;
  /** For example "Ctrl+Alt+Shift+D": pressed in vain, they bring "page-hangs". */
  keysForHangingPage?: string;
}

/**
 * A frameless window with one page. The page gets dropped files and pasted pictures in the standard
 * events, and moves its window by elements with `data-window-drag`. At a log-out its document gets the event
 * "session-ends": the log-out waits a moment for the promises that are pushed to its detail.
 */
export interface DesktopWindow {
  readonly id: number;
  readonly destroyed: boolean;
  /** The state as last reported by the window manager, read without waiting. */
  readonly state: Readonly<WindowState>;
  /** Bounds as last reported; those of a maximised window are the maximised ones. */
  readonly bounds: Readonly<Rectangle>;
  on<K extends keyof WindowEvents>(event: K, listener: WindowEvents[K]): () => void;
  show(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  /** Undoes minimising. */
  restore(): void;
  maximize(): void;
  unmaximize(): void;
  setFullScreen(on: boolean): void;
  center(): void;
  /** In the page's pixels, which the desktop's "large text" enlarges; never larger than the display. */
  setContentSize(width: number, height: number): void;
  /** The road of the close button: "close-request", then the page's unload guard, then "closed". */
  close(): void;
  /** Closes at once; neither listeners nor the page can refuse. */
  destroy(): void;
  /** `force` leaves out the page's unload guard. */
  reload(options?: { force?: boolean }): void;
  /** Ends the page, whatever it does, and loads it anew. */
  restartPage(): void;
  /** Answers the requests of the window's page. Text goes in and comes out unread by the host. */
  onMessage(handler: (text: string, sender: MessageSender) => Promise<string>): void;
  /** Sends text to the page's bridge; nothing happens while no page is loaded. */
  post(text: string): void;
  /** Runs a script in the main frame and answers its result, which must be plain data. */
  runScript(source: string): Promise<unknown>;
  /** An editor in the page may take it: its document hears "edit-command" first. */
  runEditCommand(command: EditCommand): void;
  setSpellCheck(enabled: boolean, languages?: string[]): void;
  /** Languages that the spell checker has dictionaries for. */
  spellCheckLanguages(): string[];
  setDeveloperTools(open: boolean): void;
  popUpMenu(items: MenuItem[], x: number, y: number): void;
  printToPdf(path: string): Promise<void>;
  /**
   * Memory in bytes, and share of one processor in percent since the last call, of the process that
   * draws the page and its frames.
   */
  processUsage(): Promise<{ memory: number; cpu: number } | undefined>;
  /** The pages that lie beneath this one, hidden ones included. */
  childPages(): Promise<ChildPage[]>;
}

export interface ChildPage {
  address: string;
  /** Absent where it can't be told which process draws the page. */
  process?: number;
  /** In bytes, without what the process shares with others. */
  memory: number;
  /** In percent of one processor since the last call. */
  cpu: number;
}

export interface WindowState {
  visible: boolean;
  focused: boolean;
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
  developerTools: boolean;
}

export interface WindowEvents {
  /** The page's document stands, its scripts have run, and the window may be shown. Comes once. */
  ready: () => void;
  /** The page and its scripts have loaded; again after every reload. */
  loaded: () => void;
  "load-failed": (failure: LoadFailure) => void;
  "page-crashed": (reason: string) => void;
  unresponsive: () => void;
  /** The keys for it were pressed, and the page has not heard of them for some seconds. */
  "page-hangs": () => void;
  /** The user or `close()` asks to close; `prevent` keeps the window open. */
  "close-request": (request: { prevent(): void }) => void;
  /** The page refused to be unloaded, so a close or a reload did not happen. */
  "unload-refused": () => void;
  closed: () => void;
  bounds: (bounds: Rectangle) => void;
  state: (state: WindowState) => void;
  "developer-tools-opened": () => void;
  console: (message: string, source: string, line: number) => void;
  /** The page asks for another address or for a new window; neither ever happens by itself. */
  navigate: (request: { url: string; newWindow: boolean }) => void;
}

export interface LoadFailure {
  url: string;
  code: number;
  description: string;
  mainFrame: boolean;
  /** A newer load or the closing of the window ended this one. */
  aborted: boolean;
}

export interface MessageSender {
  mainFrame: boolean;
}

export type EditCommand = "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll";

/** Commands that the desktop runs on the focused window by itself. */
export type MenuRole = EditCommand | "reload" | "toggleDevTools" | "toggleFullScreen";

export interface MenuItem {
  type?: "normal" | "separator" | "radio";
  id?: string;
  label?: string;
  /** For example "CmdOrCtrl+Q". */
  accelerator?: string;
  role?: MenuRole;
  enabled?: boolean;
  checked?: boolean;
  submenu?: MenuItem[];
  click?: () => void;
}

export interface TrayOptions {
  icon: string;
  tooltip: string;
  menu: MenuItem[];
  /** A click on the icon itself; some panels open the menu instead. */
  onActivate: () => void;
}

export interface Tray {
  readonly destroyed: boolean;
  /** False while no panel is there to show it; it comes back with the panel. */
  readonly shown: boolean;
  setIcon(path: string): void;
  setTooltip(text: string): void;
  setMenu(menu: MenuItem[]): void;
  destroy(): void;
}

export interface FileDialogOptions {
  parent?: DesktopWindow;
  title: string;
  /** Folder to start in, or the whole suggested path of a file to save. */
  defaultPath?: string;
  filters?: { name: string; extensions: string[] }[];
  confirmLabel?: string;
}

export interface MessageOptions {
  parent?: DesktopWindow;
  kind?: "info" | "warning" | "error" | "question";
  title: string;
  message: string;
  detail?: string;
  buttons: string[];
  defaultId?: number;
  cancelId?: number;
}

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
}

/** Encrypts texts with a key that lies in the user's keychain. */
export interface SecretStore {
  available(): Promise<boolean>;
  encrypt(text: string): Promise<string>;
  /** `quietly` leaves a locked keychain locked, instead of asking the user for its password. */
  decrypt(encrypted: string, quietly?: boolean): Promise<string>;
}

/** Answers an address of one of our own schemes that no file of the pages folder serves. */
export type AddressHandler = (request: AddressRequest) => Promise<AddressResponse>;

export interface AddressRequest {
  scheme: string;
  host: string;
  /** Decoded once, with a leading slash and without query. */
  path: string;
  query: string;
  method: string;
  /** The window whose page asks. */
  window: DesktopWindow | undefined;
  body: Uint8Array;
}

export interface AddressResponse {
  status: number;
  contentType: string;
  headers?: Record<string, string>;
  /** Exactly one of the two; a file is read by the host itself and never crosses the pipe. */
  file?: string;
  body?: Uint8Array | string;
}

export interface DesktopOptions {
  /** Folder of the built pages, served as `vrelka://app/`. */
  pagesFolder: string;
  /** Where the engine keeps local storage and its caches. */
  dataFolder: string;
  /** Allows WebKitWebDriver to drive the windows, and answers native dialogs from a file. */
  automation: boolean;
}

/** Path below `vrelka://app/` (its first segment) or a whole other scheme, with its answer. */
export interface DesktopAddresses {
  segments: Record<string, AddressHandler>;
  schemes: Record<string, AddressHandler>;
}
