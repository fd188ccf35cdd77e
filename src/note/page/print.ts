// On paper a note stands dark on white, whatever the window looks like.
import { markTheme } from "../../looks/page/theme";

let wasDark = false;

window.addEventListener("beforeprint", () => {
  wasDark = !document.body.classList.contains("theme-light");
  markTheme("light");
});
window.addEventListener("afterprint", () => {
  if (wasDark) markTheme("dark");
});
