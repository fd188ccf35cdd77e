// What the page of a themed dialog window and the back end tell each other.

export const DIALOG_WIDTH = 480;

/** Colours are "#rrggbb", radii lengths in px. */
export interface DialogPalette {
  surface: string;
  text: string;
  muted: string;
  accent: string;
  onAccent: string;
  border: string;
  warning: string;
  /** The window around the box. */
  page: string;
  secondaryBg: string;
  secondaryText: string;
  secondaryBorder: string;
  radius: string;
  buttonRadius: string;
  font: string;
}

export interface ConsentDialogData {
  palette: DialogPalette;
  /** A long detail scrolls; the warning below it is always in sight. */
  texts: { title: string; message: string; detail: string; warning: string };
  /** Stands out wherever the detail says it. */
  grave: string;
  buttons: string[];
  /** Has the focus when the box opens. */
  defaultId: number;
  /** Stands for Escape, closing the window and every failure. */
  cancelId: number;
  /** Is drawn in the accent colours. */
  primaryId: number;
  language: string;
}

export type DialogMessage =
  | { channel: "consent:init" }
  /** The natural height of the box. */
  | { channel: "consent:size"; value: unknown }
  /** The index of the chosen button; anything else cancels. */
  | { channel: "consent:answer"; value: unknown };
