// Reads from the main window how the active design draws its own dialogs.
import { setTimeout as delay } from "node:timers/promises";
import type { DesktopWindow } from "../../desktop/desktop";

/** A page that hangs must not hold up a question. */
const THEME_TIMEOUT_MS = 500;

export interface MeasuredDesign {
  light: boolean;
  colors: Record<string, string>;
}

/** Answers nothing for a page that can't be measured in time. */
export async function measureDesign(window: DesktopWindow): Promise<MeasuredDesign | undefined> {
  const measured = window.runScript(`(${readDesign})()`).catch(() => undefined);
  const answer = await Promise.race([measured, delay(THEME_TIMEOUT_MS)]);
  return answer as MeasuredDesign | undefined;
}

/** Runs in the page as text, so it can use nothing from outside. */
function readDesign(): MeasuredDesign {
  const { body } = document;
  const bodyStyle = getComputedStyle(body);
  const property = (name: string) => bodyStyle.getPropertyValue(name).trim();
  const pixel = document.createElement("canvas").getContext("2d");
  /** Colours that are worked out from others are told in notations of their own. */
  const plain = (color: string) => {
    if (!pixel || !CSS.supports("color", color)) return color;
    pixel.clearRect(0, 0, 1, 1);
    pixel.fillStyle = color;
    pixel.fillRect(0, 0, 1, 1);
    const [red, green, blue, opacity] = pixel.getImageData(0, 0, 1, 1).data;
    return opacity === 255 ? `rgb(${red}, ${green}, ${blue})` : color;
  };
  const colors: Record<string, string> = {
    surface: property("--bg-elev"),
    text: property("--text-main"),
    accent: property("--accent-color"),
    border: property("--border"),
    warning: property("--amber"),
  };
  // Designs may keep the colours of their dialogs anywhere, so one is drawn out of sight.
  const probe = document.createElement("div");
  try {
    probe.className = "prompt-overlay";
    probe.setAttribute("aria-hidden", "true");
    probe.style.cssText =
      "position: fixed; inset: auto; left: -10000px; top: -10000px; width: 400px; visibility: hidden; pointer-events: none; animation: none";
    probe.innerHTML = `<div class="prompt-modal dialog-surface" data-dialog-surface>
      <div class="prompt-title dialog-title"></div>
      <p class="dialog-message dialog-description"></p>
      <div class="prompt-actions dialog-actions">
        <button type="button" class="btn" data-dialog-action="secondary"></button>
        <button type="button" class="btn primary" data-dialog-action="primary"></button>
      </div>
    </div>`;
    body.append(probe);
    const styleOf = (selector: string) =>
      getComputedStyle(probe.querySelector(selector) as Element);
    const surface = styleOf(".prompt-modal");
    const primary = styleOf(".primary");
    const secondary = styleOf(".btn");
    Object.assign(colors, {
      surface: surface.backgroundColor || colors.surface,
      text: surface.color || colors.text,
      accent: primary.backgroundColor || colors.accent,
      border: surface.borderTopColor || colors.border,
      onAccent: primary.color,
      secondaryBg: secondary.backgroundColor,
      secondaryText: secondary.color,
      radius: surface.borderTopLeftRadius,
      buttonRadius: primary.borderTopLeftRadius,
      font: surface.fontFamily,
    });
  } catch {
    // The colours of the body do.
  }
  probe.remove();
  for (const [name, value] of Object.entries(colors)) colors[name] = plain(value);
  return { light: body.classList.contains("theme-light"), colors };
}
