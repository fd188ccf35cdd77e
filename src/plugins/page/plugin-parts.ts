// What the main window's wiring needs of the modules that run plugins, show their panels and ask the
// user about their proposals.

export interface PanelInfo {
  pluginId: string;
  panelId: string;
  title: string;
}

export interface PluginTheme {
  mode: "light" | "dark";
  tokens: Record<string, string>;
}

/** Where the host puts the frames of panels. */
export interface PanelContainer {
  attach(frame: HTMLIFrameElement): void;
  show(info: PanelInfo, frame: HTMLIFrameElement): void;
  hide(): void;
}

export interface PanelDrawer extends PanelContainer {
  show(
    info: PanelInfo & { pluginName: string; currentNoteTitle: string },
    frame: HTMLIFrameElement,
  ): void;
}

export interface FrameInfo {
  kind: "background" | "panel";
  id: string;
  title: string;
}

export interface PluginHost {
  setPanelContainer(container: PanelContainer): void;
  /** The keys that a frame passes on, since the page hears none of those pressed inside it. */
  setKeyHandler(handle: (key: "escape" | "palette") => void): void;
  setTheme(theme: PluginTheme): void;
  /** Asked only for languages that come with a language pack. */
  setLanguageProvider(
    provide: (language: string, pluginId: string) => { locale: string; texts: unknown },
  ): void;
  /** `force` tells the frames also when the code is the same: the texts may be new. */
  setLanguage(language: string, options: { force: boolean }): void;
  setFrameLabeler(label: (frame: FrameInfo) => string): void;
  /** Called after the host has stopped a frame that no longer answered. */
  setUnresponsiveHandler(handle: (frame: { pluginId: string }) => void): void;
  /** Until the user starts the plugin again. */
  suspend(pluginId: string): void;
  stopAll(): void;
  closePanel(): void;
}

export interface SubCategory {
  relPath: string;
  label: string;
}

export interface CreatedNote {
  title?: string;
  relPath?: string;
  pluginName?: string;
}

export interface PluginParts {
  getPluginHost(): PluginHost;
  setHostTextResolver(resolve: (key: string) => string): void;
  setPluginUiTextResolver(
    resolve: (key: string, parameters?: Record<string, unknown>) => string,
  ): void;
  /** Awaited before a plugin reads notes. */
  registerBeforeReadHook(hook: () => Promise<unknown>): void;
  /** The provider's answer takes the place of what the plugin sent. */
  registerHostProvider(method: string, provide: () => unknown): void;
  createPanelDrawer(options: { onClose: () => void }): PanelDrawer;
  collectPanelTheme(): PluginTheme;
  /** The note in the editor, as plugins may read it. */
  currentNoteSnapshot(): unknown;
  refreshPluginUi(): Promise<void>;
  runPluginCommand(pluginId: string, commandId: string): Promise<void>;
  openPluginPanel(pluginId: string, panelId: string): Promise<void>;
  /** New names and titles after a change of language. */
  relabelPluginUi(): Promise<void>;
  openPluginsMenu(button: HTMLElement): Promise<void>;
  planApplied(info: unknown): void;
  wirePluginPlan(options: {
    isOpenDirty(relPath: string): boolean;
    onApplied(info: unknown): void;
  }): void;
  wirePluginCreate(options: {
    getSubCategories(): SubCategory[];
    getDefaultTarget(): string | null;
    getRememberedTarget(): string | null;
    rememberTarget(relPath: string): void;
    onNoCategory(): void;
    onCreated(info: CreatedNote): void;
  }): void;
  /** The folders of a note, joined for reading. */
  describeLocation(relPath: string | undefined): string;
}
