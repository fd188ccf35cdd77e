// The title bar: the window has no other one. Its free surfaces carry `data-window-drag`, by which
// the desktop moves the window and maximises it on a double click.
import { vrelkaAPI } from "../../bridge/page/api";
import { t } from "../../i18n/page/i18n";
import { applyThemeMode } from "../../looks/page/theme";
import { features } from "./features";
import { updateWikiSettings, wikiSetting } from "./live-config";
import { isPageLocked } from "./page-lock";
import { els } from "./state";

/** Only the window knows; the page shows its last report. */
let titlebarIsMaximized = false;

/** Called once, when the page loads. */
export function wireTitleBar(): void {
  els.btnWinMinimize.addEventListener("click", () => void vrelkaAPI.windowControls.minimize());
  els.btnWinMaximize.addEventListener(
    "click",
    () => void vrelkaAPI.windowControls.toggleMaximize(),
  );
  els.btnWinClose.addEventListener("click", () => void vrelkaAPI.windowControls.close());
  for (const button of [els.btnWinMinimize, els.btnWinMaximize, els.btnWinClose]) {
    // The work goes on where it was, as below any other window's buttons.
    button.addEventListener("mousedown", (event) => event.preventDefault());
  }
  vrelkaAPI.windowControls.isMaximized().then(setTitlebarMaximizeState, () => {});
  vrelkaAPI.windowControls.onMaximizedChanged(setTitlebarMaximizeState);

  forwardClicks(els.titlebarSidebarBtn, "burgerBtn");
  forwardClicks(els.titlebarSettingsBtn, "btnSettings");
  forwardClicks(els.titlebarSyncStatus, "btnSync");
  els.btnSync.addEventListener("click", () => features.sync.openSyncSettingsModal());
  features.sync.updateTitlebarSync();

  els.titlebarThemeBtn.addEventListener("click", () => void toggleThemeMode());
  document.addEventListener("vrelka-wiki:theme-changed", updateThemeButtonTitle);
}

/** Without an argument it only brings the texts into the current language. */
export function setTitlebarMaximizeState(isMaximized = titlebarIsMaximized): void {
  titlebarIsMaximized = isMaximized;
  const label = isMaximized ? t("titlebar.restore") : t("titlebar.maximize");
  els.btnWinMaximize.classList.toggle("is-maximized", isMaximized);
  els.btnWinMaximize.title = label;
  els.btnWinMaximize.setAttribute("aria-label", label);
}

export function showWikiName(): void {
  const name = wikiSetting("wikiName").trim();
  const text = name ? t("app.titlebar.wikiOf", { name }) : "Vrelka-Wiki";
  const element = document.getElementById("appTitlebarAppName");
  if (element) element.textContent = text;
  document
    .getElementById("titlebarWikiSwitchBtn")
    ?.setAttribute("aria-label", t("app.titlebar.wikiSwitchAria", { name: text }));
}

/** Names the mode that a click leads to. */
export function updateThemeButtonTitle(): void {
  els.titlebarThemeBtn.title = isLight() ? t("titlebar.themeToDark") : t("titlebar.themeToLight");
}

async function toggleThemeMode(): Promise<void> {
  if (isPageLocked()) return;
  const themeMode = isLight() ? "dark" : "light";
  applyThemeMode(themeMode);
  await updateWikiSettings({ themeMode });
}

const isLight = (): boolean => document.body.classList.contains("theme-light");

/** One handler for each action. A click made by code reaches controls that the lock has covered. */
function forwardClicks(button: HTMLElement, id: string): void {
  button.addEventListener("click", () => {
    if (!isPageLocked()) document.getElementById(id)?.click();
  });
}
