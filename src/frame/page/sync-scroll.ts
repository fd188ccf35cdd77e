// The button that lets editor and preview scroll together, on every page that has both.
import { setSyncScrollEnabled } from "../../editor/page/editor";
import { wikiSetting } from "./live-config";

/** The choice stays while another view mode makes it meaningless. */
export function wireSyncScroll(
  button: HTMLElement,
  onChoice: (enabled: boolean) => void = () => {},
): void {
  let enabled = wikiSetting("syncScrollEnabled");
  const show = () => {
    setSyncScrollEnabled(enabled);
    button.classList.toggle("active", enabled);
    button.setAttribute("aria-pressed", String(enabled));
  };
  show();
  button.addEventListener("click", () => {
    enabled = !enabled;
    show();
    onChoice(enabled);
  });
}
