// The colours and fonts of the page, as plugins get them for their own pages.
import type { PluginTheme } from "./plugin-host";

/** A design can give panels colours of their own: "--vk-panel-" and the token's name. */
const TOKENS = {
  bg: "--bg-color",
  surface: "--bg-elev",
  surface2: "--bg-elev-2",
  text: "--text-main",
  muted: "--text-muted",
  border: "--border",
  accent: "--accent-color",
  onAccent: "--accent-contrast-text",
  accentText: "--accent-fg",
  mono: "--mono",
  sans: "--sans",
};

export function collectPanelTheme(): PluginTheme {
  const style = getComputedStyle(document.body);
  const read = (variable: string) => style.getPropertyValue(variable).trim();
  const tokens = Object.entries(TOKENS)
    .map(([token, variable]) => [token, read(`--vk-panel-${token}`) || read(variable)] as const)
    .filter(([, value]) => value !== "" && value.length <= 200);
  return { mode: isLight() ? "light" : "dark", tokens: Object.fromEntries(tokens) };
}

function isLight(): boolean {
  const { theme } = document.documentElement.dataset;
  return theme === undefined
    ? !matchMedia("(prefers-color-scheme: dark)").matches
    : theme === "light";
}
