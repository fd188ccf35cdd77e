// The pane beside the fourth design's list of the inbox: one entry with its text or its image.
import { element } from "../../frame/page/element";
import { getIncomingImagePreview } from "../../frame/page/incoming";
import { fillGrowingList } from "../../frame/page/long-list";
import { incomingRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import { D4_ICONS } from "../../overview/common/dashboard-icons";
import { convertToNewNote } from "./convert-entry";
import { isInboxShown } from "./inbox-drawing";
import { incomingType } from "./incoming-data";
import type { Find } from "./incoming-design4";
import { incomingEditorContent } from "./incoming-drafts";

/**
 * Fills one lasting section anew for every entry it is given: kind, time, title and address at the
 * top, text and image in the middle, two buttons at the foot. The text goes in at once, through a
 * list that takes it in chunks, while an image is fetched afterwards and put into a slot that
 * waits above the text. The entry shown last is remembered, so that a late image can tell whether
 * its place still belongs to it. Chunks hold up to 1000 code points, line breaks included, so 2500
 * of them give 1000, 1000 and 500.
 */
const PIECE = /.{1,1000}/gsu;

export interface PreviewPane {
  element: HTMLElement;
  show(find: Find): void;
}

export function createPreviewPane(): PreviewPane {
  let shown: Find | null = null;
  const pane = element("section", {
    id: "d4IncomingPreview",
    class: "d4-incoming-preview",
    "aria-label": t("editor.viewPreview"),
  });
  return {
    element: pane,
    show(find) {
      shown = find;
      const image = element("div", { class: "d4-incoming-image" });
      const text = element("div", { class: "d4-incoming-text" });
      const body = element("div", { class: "d4-incoming-preview-body" }, image, text);
      pane.replaceChildren(buildTop(find), body, buildFoot(find));
      // Empty content falls through to the placeholder text, so the match below has something to
      // cut.
      const content = incomingEditorContent(find.entry) || t("app.incoming.noPreview");
      // A whole clip can be megabytes, which take half a minute to lay out.
      const pieces = content.match(PIECE) ?? [];
      // The spans follow each other without a separator, so the chunks read as the uncut text.
      fillGrowingList(text, pieces, (piece) => element("span", {}, piece), body);
      if (incomingType(find.entry) === "image") {
        // A slow image never lands beside another entry.
        void showImage(find, image, () => shown === find && isInboxShown());
      }
    },
  };
}

function buildTop({ title, kind, time, address, host }: Find): HTMLElement {
  const name = host || address;
  const attributes = { href: address, target: "_blank", rel: "noopener noreferrer" };
  // Only http and https addresses can be clicked, in upper or lower case. Any other address, such
  // as a file path, is shown as plain text.
  const link = /^https?:\/\//i.test(address)
    ? element("a", attributes, `${name} ↗`)
    : element("span", {}, name);
  return element(
    "header",
    {},
    element(
      "div",
      { class: "d4-incoming-card-sub" },
      element("span", { class: "d4-dash-cat-pill" }, kind),
      element("span", { class: "d4-incoming-time" }, time),
    ),
    element("h2", {}, title),
    ...(address ? [element("div", { class: "d4-incoming-link" }, link)] : []),
  );
}

function buildFoot({ entry, id }: Find): HTMLElement {
  const open = element(
    "button",
    { type: "button", id: "d4BtnOpenIncDetail", class: "btn" },
    t("incomingView.editDraft"),
  );
  open.addEventListener("click", () => void navigateTo(incomingRoute(id ?? "")));
  const convert = element(
    "button",
    { type: "button", id: "d4BtnConvertPreview", class: "btn primary" },
    t("incomingView.convertToNote"),
  );
  // The icon goes in front of the label that is already there; setting the content instead would
  // drop the label.
  convert.insertAdjacentHTML("afterbegin", D4_ICONS.flash);
  convert.addEventListener("click", () => void convertToNewNote(entry));
  return element("footer", {}, open, convert);
}

/** The entry's text says enough without it. */
async function showImage(
  { id, title }: Find,
  slot: HTMLElement,
  isWanted: () => boolean,
): Promise<void> {
  // A failed fetch counts as no image, so the call nobody waits for can't reject and the slot just
  // stays empty.
  const image = await getIncomingImagePreview(id ?? "").catch(() => null);
  // Asked only after the fetch, because another entry may have been shown while it ran.
  if (image?.dataUrl && isWanted()) {
    slot.replaceChildren(element("img", { src: image.dataUrl, alt: title, decoding: "sync" }));
  }
}
