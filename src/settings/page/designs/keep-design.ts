// Asks whether a pack's design stays. Who can't read or answer it gets the former design back.
import { dialogButton, openSmallDialog } from "../../../frame/page/dialogs/dialog";
import { element } from "../../../frame/page/element";
import { isPageLocked } from "../../../frame/page/page-lock";
import { t } from "../../../i18n/page/i18n";

const KEEP_SECONDS = 10;

export async function askKeepDesign(label: string): Promise<boolean> {
  let seconds = KEEP_SECONDS;
  const text = element("p", { class: "dialog-message" });
  const count = () => {
    text.textContent = t("settingsWin.designs.keepText", { label, seconds });
  };
  count();
  const revert = dialogButton("cancel", t("settingsWin.designs.revertButton"));
  const keep = dialogButton("ok", t("settingsWin.designs.keepButton"), "primary");
  const { answer, answered } = openSmallDialog({
    content: [
      element("div", { class: "prompt-title" }, t("settingsWin.designs.keepTitle")),
      text,
      element("div", { class: "prompt-actions" }, revert, keep),
    ],
    dismissed: false,
    className: "design-keep",
    isBeyondPacks: true,
    initialFocus: keep,
  });
  revert.addEventListener("click", () => answer(false));
  keep.addEventListener("click", () => answer(true));
  // The emergency exit, or the end of the pack, leaves nothing to ask.
  const end = () => answer(false);
  document.addEventListener("vrelka-wiki:pack-design-changed", end);
  const timer = setInterval(() => {
    // Behind the lock screen nobody can answer.
    if (isPageLocked()) return;
    seconds -= 1;
    if (seconds > 0) count();
    else answer(false);
  }, 1000);
  const keeps = await answered;
  clearInterval(timer);
  document.removeEventListener("vrelka-wiki:pack-design-changed", end);
  return keeps;
}
