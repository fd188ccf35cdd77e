/** How the application starts with the user's session. */
export interface AutoStartSettings {
  openAtLogin: boolean;
  /** A start at log-in stays hidden in the tray. */
  startMinimized: boolean;
}
