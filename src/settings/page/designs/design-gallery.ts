// The pictures of a design, one after the other, with the button that applies or downloads it.
import { dialogButton, openSmallDialog } from "../../../frame/page/dialogs/dialog";
import { element } from "../../../frame/page/element";
import { t } from "../../../i18n/page/i18n";
import type { PackRefusal } from "../../../looks/common/packs";

/**
 * Opens a dialog that shows pictures one at a time and, if the user confirms, runs the action
 * after the dialog has been answered. show does the paging for the buttons and the arrow keys: it
 * sets the place, loads the address if it isn't known yet and then puts up either the picture or a
 * message. The place shown and the addresses already loaded live as long as the call.
 */
interface Gallery {
  title: string;
  count: number;
  load(place: number): Promise<{ ok: true; image: string } | PackRefusal>;
  /** Without a label there is nothing to do. */
  action: { label: string; run(): unknown };
}

export async function openGallery({ title, count, load, action }: Gallery): Promise<void> {
  const picture = element("img", { alt: "" });
  const text = element("p", { role: "status" });
  const previous = arrow("previous", "‹", t("settingsWin.designs.galleryPrev"));
  const next = arrow("next", "›", t("settingsWin.designs.galleryNext"));
  const counter = element("span", { class: "design-gallery-count" });
  const close = dialogButton("cancel", t("settingsWin.designs.galleryClose"));
  // An empty label leaves act empty too, so there is no confirming button, the focus starts on
  // close and the answer can't become true.
  const act = action.label && dialogButton("ok", action.label, "primary");
  const { dialog, answer, answered } = openSmallDialog({
    content: [
      element("div", { class: "prompt-title" }, title),
      element("div", { class: "design-gallery-stage" }, picture, text),
      element("div", { class: "design-gallery-bar" }, previous, counter, next),
      element("div", { class: "prompt-actions" }, close, act),
    ],
    dismissed: false,
    className: "design-gallery",
    isBeyondPacks: true,
    closeOnBackdrop: true,
    initialFocus: act || close,
  });

  let shown = 0;
  // Holds successful loads only, so a place that was refused or failed is asked for again on the
  // next visit.
  const addresses = new Map<number, string>();
  const say = (message: string) => {
    text.textContent = message;
    // Text and picture take turns: a message hides the picture, and an empty message brings it
    // back.
    picture.hidden = message !== "";
  };
  const show = async (place: number) => {
    // The arrow keys don't heed the disabled buttons, so the range is checked here. With count 0
    // the limit is still 1, which lets place 0 through to the message that there are no pictures.
    if (place < 0 || place >= Math.max(count, 1)) return;
    shown = place;
    previous.disabled = place === 0;
    next.disabled = place >= count - 1;
    if (count === 0) return say(t("settingsWin.designs.galleryNone"));
    counter.textContent = t("settingsWin.designs.galleryCount", { n: place + 1, total: count });
    if (!addresses.has(place)) {
      say(t("settingsWin.designs.loading"));
      // A rejected request becomes null and ends like a refusal, in the error text below.
      const answer = await load(place).catch(() => null);
      if (answer?.ok) addresses.set(place, answer.image);
    }
    // The user may have moved on while this loaded. If place 1 arrives when place 2 is shown, its
    // address stays stored but the stage is left alone.
    if (shown !== place) return;
    const address = addresses.get(place);
    if (address === undefined) return say(t("settingsWin.designs.errFailed"));
    picture.src = address;
    say("");
  };
  // The address may be there and the picture not.
  picture.addEventListener("error", () => {
    // Forgotten so that coming back to this place loads the address anew instead of failing on the
    // same one.
    addresses.delete(shown);
    say(t("settingsWin.designs.errFailed"));
  });
  previous.addEventListener("click", () => void show(shown - 1));
  next.addEventListener("click", () => void show(shown + 1));
  dialog.addEventListener("keydown", ({ key }) => {
    if (key === "ArrowLeft") void show(shown - 1);
    if (key === "ArrowRight") void show(shown + 1);
  });
  close.addEventListener("click", () => answer(false));
  if (act) act.addEventListener("click", () => answer(true));
  void show(0);
  // Closing answers false and ends here. The promise of openGallery settles only after the action
  // has run, and an error from the action reaches its caller.
  if (await answered) await action.run();
}

/**
 * The sign alone says little when read aloud, so the label is set both as the accessible name and
 * as the tooltip.
 */
function arrow(action: string, sign: string, label: string): HTMLButtonElement {
  const button = dialogButton(action, sign);
  button.setAttribute("aria-label", label);
  button.title = label;
  return button;
}
