// Asks the user in a small window that looks like the active design. Its page belongs to the back
// end and has no bridge, so no page of the application can answer in the user's place.

import { messageOf } from "../../basics/common/errors";
import type { DesktopWindow, MessageOptions } from "../../desktop/desktop";
import { getMainLanguage } from "../../i18n/main/i18n-main";
import {
  type ConsentDialogData,
  DIALOG_WIDTH,
  type DialogMessage,
} from "../common/dialog-messages";
import { buildPalette } from "./consent-theme";
import { measureDesign } from "./measure-design";
import { liveWindow, type Shell } from "./shell";

const FIRST_HEIGHT = 260;
const LEAST_HEIGHT = 170;
const GREATEST_HEIGHT = 560;
/** A page that never tells its size is shown all the same. */
const SHOW_TIME = 3000;

export type ThemedMessage = Partial<Omit<MessageOptions, "parent">>;

type SystemBox = (options: ThemedMessage) => Promise<{ response: number }>;

/** Without an answer from the themed window the system's own box asks, so no question gets lost. */
export async function messageBoxThemed(
  shell: Shell,
  parent: DesktopWindow | undefined,
  options: ThemedMessage,
  showSystemBox: SystemBox = createSystemBox(shell, parent),
): Promise<{ response: number }> {
  try {
    return { response: await showThemedMessageBox(shell, parent, options) };
  } catch (error) {
    console.warn("Meldungsfenster nicht verfügbar, System-Dialog:", messageOf(error));
    return showSystemBox(options);
  }
}

export interface ConsentTexts {
  title: string;
  message: string;
  detail: string;
  /** Stays in sight, however long the detail is. */
  warning?: string;
  /** Stands out wherever the detail says it. */
  grave?: string;
  enable: string;
  cancel: string;
}

/** True only when the user chose to enable; failures are left to the caller. */
export async function showConsentWindow(
  shell: Shell,
  parent: DesktopWindow | undefined,
  { enable, cancel, ...texts }: ConsentTexts,
): Promise<boolean> {
  const options = { ...texts, buttons: [enable, cancel], defaultId: 1, cancelId: 1 };
  return (await showThemedMessageBox(shell, parent, options)) === 0;
}

/** Answers the index of the chosen button. It fails only as long as there is no window. */
export async function showThemedMessageBox(
  shell: Shell,
  parent: DesktopWindow | undefined,
  options: ThemedMessage & Pick<ConsentTexts, "warning" | "grave">,
): Promise<number> {
  if (!liveWindow(parent)) throw new Error("no-parent");
  const design = parent && (await measureDesign(parent));
  const owner = liveWindow(parent);
  if (!owner) throw new Error("no-parent");
  const data: ConsentDialogData = {
    ...describeButtons(options),
    palette: buildPalette(design?.colors, design?.light ?? false),
    texts: {
      title: String(options.title ?? ""),
      message: String(options.message ?? ""),
      detail: String(options.detail ?? ""),
      warning: options.warning ?? "",
    },
    grave: options.grave ?? "",
    language: getMainLanguage(),
  };
  const window = shell.desktop.createWindow({
    page: "dialog.html",
    preload: `${shell.paths.scripts}/dialog.js`,
    title: data.texts.title,
    bounds: { width: DIALOG_WIDTH, height: FIRST_HEIGHT },
    background: data.palette.page,
    resizable: false,
    skipTaskbar: true,
    parent: owner,
  });
  return waitForAnswer(window, owner, data);
}

type Buttons = Pick<ConsentDialogData, "buttons" | "defaultId" | "cancelId" | "primaryId">;

export function describeButtons(options: ThemedMessage): Buttons {
  const given = Array.isArray(options.buttons) ? options.buttons.map(String) : [];
  const buttons = given.length > 0 ? given : ["OK"];
  const isButton = (value: unknown) => isIndex(value, buttons);
  const last = buttons.length - 1;
  const defaultId = isButton(options.defaultId) ? Number(options.defaultId) : 0;
  const cancelId = isButton(options.cancelId) ? Number(options.cancelId) : last;
  // The cancelling button is highlighted only where it is the only one.
  const primaryId = defaultId === cancelId && last > 0 ? Number(cancelId === 0) : defaultId;
  return { buttons, defaultId, cancelId, primaryId };
}

/** Whatever goes wrong from here on counts as cancelling. */
function waitForAnswer(
  window: DesktopWindow,
  parent: DesktopWindow,
  data: ConsentDialogData,
): Promise<number> {
  return new Promise((resolve) => {
    let ended = false;
    const showTimer = setTimeout(() => {
      if (!window.state.visible) showAtHeight(window, FIRST_HEIGHT);
    }, SHOW_TIME);
    const cancel = () => end(data.cancelId);
    const leaveParent = parent.on("closed", cancel);
    const brighten = dimPage(parent);

    function end(answer: number): void {
      if (ended) return;
      ended = true;
      clearTimeout(showTimer);
      leaveParent();
      if (!parent.destroyed) brighten();
      window.destroy();
      resolve(answer);
    }

    window.on("closed", cancel);
    window.on("page-crashed", cancel);
    window.on("unresponsive", cancel);
    window.on("load-failed", ({ mainFrame }) => {
      if (mainFrame) cancel();
    });
    window.onMessage(async (text, { mainFrame }) => {
      const message = JSON.parse(text) as DialogMessage;
      if (!mainFrame || ended) return "null";
      if (message.channel === "consent:init") return JSON.stringify(data);
      if (message.channel === "consent:size") showAtHeight(window, message.value);
      if (message.channel === "consent:answer") {
        end(isIndex(message.value, data.buttons) ? message.value : data.cancelId);
      }
      return "null";
    });
  });
}

function showAtHeight(window: DesktopWindow, height: unknown): void {
  if (typeof height !== "number" || !Number.isFinite(height)) return;
  const fitting = Math.min(GREATEST_HEIGHT, Math.max(LEAST_HEIGHT, Math.round(height)));
  window.setContentSize(DIALOG_WIDTH, fitting);
  window.center();
  window.show();
  window.focus();
}

function isIndex(value: unknown, buttons: string[]): value is number {
  return Number.isInteger(value) && Number(value) >= 0 && Number(value) < buttons.length;
}

function createSystemBox({ desktop }: Shell, parent: DesktopWindow | undefined): SystemBox {
  return async ({ title = "", message = "", buttons = ["OK"], ...rest }) => {
    const owner = liveWindow(parent);
    const options = { ...rest, title, message, buttons, ...(owner ? { parent: owner } : {}) };
    return { response: await desktop.showMessage(options) };
  };
}

/** Dims the page as its own dialogs do. Answers what takes the veil away again. */
function dimPage(window: DesktopWindow): () => void {
  const run = (change: () => void) => void window.runScript(`(${change})()`).catch(() => undefined);
  run(drawVeil);
  return () => run(removeVeil);
}

function drawVeil(): void {
  const veil = document.createElement("div");
  veil.className = "question-veil";
  veil.style.cssText = "position: fixed; inset: 0; z-index: 9999; background: var(--scrim)";
  document.body.append(veil);
}

function removeVeil(): void {
  document.querySelector(".question-veil")?.remove();
}
