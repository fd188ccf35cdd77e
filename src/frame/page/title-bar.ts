// The title bar: the window has no other one.
import { vrelkaAPI } from "../../bridge/page/api";
import { els } from "./state";

export function wireTitleBar(): void {
  const { minimize, toggleMaximize, close } = vrelkaAPI.windowControls;
  els.btnWinMinimize.addEventListener("click", () => void minimize());
  els.btnWinMaximize.addEventListener("click", () => void toggleMaximize());
  els.btnWinClose.addEventListener("click", () => void close());
}
