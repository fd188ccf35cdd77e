// The inbox in the fourth design: cards beside a preview of the chosen entry.
import { vrelkaAPI } from "../../bridge/page/api";
import { element } from "../../frame/page/element";
import { formatRelativeTime } from "../../frame/page/format";
import { fillGrowingList, fillLongList } from "../../frame/page/long-list";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { incomingRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { openSettingsWindow } from "../../frame/page/settings-opener";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { D4_ICONS } from "../../overview/common/dashboard-icons";
import type { IncomingEntry } from "../common/records";
import { convertToNewNote } from "./convert-entry";
import {
  buildIncomingViewModel,
  incomingFirstText,
  incomingSourceUrl,
  incomingType,
  incomingTypeLabel,
  sourceOf,
} from "./incoming-data";
import { incomingEditorContent } from "./incoming-drafts";
import { imageAddress } from "./incoming-image";
import { isInboxShown, loadInbox, startInboxDrawing } from "./incoming-list";
import { createIncomingSelection } from "./incoming-selection";

/** What a card and the preview say of an entry. */
interface Find {
  entry: IncomingEntry;
  /**
   * Null when the entry has no id that is a text; such an entry can be listed but not read in
   * full.
   */
  id: string | null;
  title: string;
  kind: string;
  time: string;
  address: string;
  /**
   * Empty when the address can't be parsed; the preview then shows the address itself.
   */
  host: string;
}

/**
 * One pane serves the whole page. Each call of show replaces what it held before.
 */
interface PreviewPane {
  element: HTMLElement;
  show(find: Find): void;
}

const BULK = {
  group: "d4-incoming-bulk-bar",
  status: { id: "d4IncSelectionStatus", class: "d4-incoming-selection-status" },
  button: "btn",
  selectAllId: "d4BtnSelectAllInc",
  clearId: "d4BtnClearInc",
  deleteId: "d4BtnDeleteSelectedInc",
};

/**
 * Cuts a text into pieces of at most 1000 characters: 2500 become 1000, 1000 and 500. The s flag
 * lets line breaks count as characters, and the u flag keeps a character made of two code units,
 * such as an emoji, in one piece.
 */
const PIECE = /.{1,1000}/gsu;

/**
 * Loads the entries and draws either the empty inbox or the cards with the preview. The function
 * given to loadInbox builds the page for the time of loading.
 */
export async function renderIncomingDesign4(): Promise<void> {
  const isCurrent = startInboxDrawing();
  try {
    const entries = await loadInbox(() => {
      const loading = element("p", { role: "status" }, t("incomingView.loading"));
      return buildPage(
        t("incomingView.inboxSub"),
        element("div", { class: "d4-dash-panel" }, loading),
      );
    });
    // A newer drawing may have begun during the loading, and this one must not overwrite it.
    if (!isCurrent()) return;
    if (entries.length === 0) replaceContent(buildEmptyInbox());
    else await showInbox(entries, isCurrent);
  } catch (error) {
    console.error("Eingang Fehler:", error);
  }
}

async function showInbox(entries: readonly unknown[], isCurrent: () => boolean): Promise<void> {
  const finds = buildIncomingViewModel(entries).entries.map(({ entry, id, title }) =>
    describe(entry, id, title),
  );
  // The choice outlives a new drawing through the old pane's data attribute, so it has to be read
  // before the page is replaced.
  const before = document.getElementById("d4IncomingPreview")?.dataset.entry;
  // An entry without an id is never matched here. If the chosen entry is gone, the first one takes
  // its place.
  let active = finds.find(({ id }) => id && id === before) ?? finds[0];
  const pane = createPreviewPane();
  // The pane is filled before the new page replaces the old one, so the page doesn't appear with
  // an empty preview.
  if (active) pane.show(await readWhole(active));
  // Reading the whole entry took time as well, so the drawing is checked a second time.
  if (!isCurrent()) return;

  // The function handed over draws the inbox again, but only if the user hasn't left it meanwhile.
  const selection = createIncomingSelection(BULK, finds, async () => {
    if (isInboxShown()) await renderIncomingDesign4();
  });
  const list = element("div", {
    id: "d4IncomingGrid",
    class: "d4-incoming-list",
    role: "list",
    "aria-label": t("incomingView.sectionTitle"),
  });
  /** Of a long list only the cards near the view are built. */
  const cards = new Map<Find, HTMLElement>();
  const mark = (find: Find, card: HTMLElement) => {
    card.classList.toggle("is-active", find === active);
    card.setAttribute("aria-current", String(find === active));
  };
  // The cards are marked at once and the preview follows when the entry is read. If A is chosen
  // and then B, and A's answer comes last, active is B by then and A's text is dropped.
  const choose = async (find: Find) => {
    active = find;
    for (const [listed, card] of cards) mark(listed, card);
    const whole = await readWhole(find);
    if (active === find) pane.show(whole);
  };
  // A card may be built long after the page, when it comes near the view. It therefore joins the
  // selection and takes its mark here, according to the choice of that moment.
  const buildListed = (find: Find) => {
    const { card, checkbox } = buildCard(find, () => void choose(find));
    selection.addRow(card, checkbox, find.id);
    cards.set(find, card);
    mark(find, card);
    return card;
  };
  const count = finds.length;
  const meta =
    count === 1
      ? t("incomingView.itemCountSingular", { count })
      : t("incomingView.itemCountPlural", { count });
  const split = element("div", { class: "d4-incoming-split" }, list, pane.element);
  replaceContent(buildPage(meta, selection.element, split), () => {
    fillLongList(list, finds, buildListed, els.contentScroll);
  });
}

/** The list holds only the beginning of long texts. */
async function readWhole({ entry, id, title }: Find): Promise<Find> {
  // If reading fails, the shortened entry from the list is shown instead. Id and title are taken
  // over from the list, so card and preview carry the same title.
  const whole = id ? await vrelkaAPI.incoming.get(id).catch(() => entry) : entry;
  return describe(whole, id, title);
}

function buildCard(
  { id, title, kind, time, host }: Find,
  show: () => void,
): { card: HTMLElement; checkbox: HTMLInputElement } {
  const checkbox = element("input", {
    type: "checkbox",
    class: "row-select-checkbox",
    "aria-label": t("incomingView.selectAria", { title }),
    "data-select": id ?? "",
  });
  const select = element("label", { class: "d4-incoming-select" }, checkbox);
  // Ticking an entry doesn't choose it for the preview.
  for (const type of ["click", "dblclick"]) {
    // The browser answers a click on the label with a second one on the checkbox, which also
    // bubbles through the label. Stopping both kinds here keeps either from reaching the card.
    select.addEventListener(type, (event) => event.stopPropagation());
  }
  const card = element(
    "div",
    { class: "d4-incoming-card", role: "listitem", tabindex: 0, "data-incoming-id": id ?? "" },
    select,
    element(
      "div",
      { class: "d4-incoming-card-main" },
      element("div", { class: "d4-incoming-card-title" }, title),
      element(
        "div",
        { class: "d4-incoming-card-sub" },
        element("span", { class: "d4-dash-cat-pill" }, kind),
        ...(host ? [element("span", { class: "d4-incoming-host" }, host)] : []),
      ),
    ),
    element("span", { class: "d4-incoming-time" }, time),
  );
  card.addEventListener("click", show);
  // A double click comes after two single ones, so the entry has already been chosen when its page
  // opens.
  card.addEventListener("dblclick", () => void navigateTo(incomingRoute(id ?? "")));
  card.addEventListener("keydown", (event) => {
    // Keys pressed on the checkbox bubble up to the card. Without the check of the target, the
    // space bar would choose the entry and no longer tick the box.
    if (event.target !== card || !["Enter", " "].includes(event.key)) return;
    // Otherwise the space bar would also scroll the list.
    event.preventDefault();
    show();
  });
  return { card, checkbox };
}

function buildEmptyInbox(): HTMLElement {
  const icon = element("span", { class: "d4-kpi-icon-box", "aria-hidden": "true" });
  icon.innerHTML = D4_ICONS.inbox;
  const settings = element(
    "button",
    { type: "button", id: "d4IncSettingsBtn", class: "btn primary" },
    t("incomingView.setupClipperBtn"),
  );
  settings.addEventListener("click", () => void openSettingsWindow("webclipper"));
  const panel = element(
    "div",
    { class: "d4-dash-panel" },
    icon,
    element("h2", {}, t("incomingView.emptyTitleD4")),
    element("p", {}, `${t("incomingView.emptyBodyD4")} ${t("incomingView.howToClip")}`),
    settings,
  );
  return buildPage(t("incomingView.inboxSub"), panel);
}

/**
 * The frame shared by the loading state, the empty inbox and the list; meta is the line under the
 * title, which holds the number of entries once there are some.
 */
function buildPage(meta: string, ...content: HTMLElement[]): HTMLElement {
  const badge = element("span", { class: "d4-dash-badge-brand" }, t("incomingView.webClipBadge"));
  const hero = element(
    "header",
    { class: "d4-dash-hero" },
    element(
      "div",
      { class: "d4-dash-hero-main" },
      element("h1", { class: "d4-dash-title" }, t("incomingView.title")),
      element(
        "div",
        { class: "d4-dash-meta" },
        badge,
        element("span", { class: "d4-dash-meta-item" }, meta),
      ),
    ),
  );
  return element("div", { class: "d4-dashboard-view d4-incoming-view" }, hero, ...content);
}

function describe(entry: IncomingEntry, id: string | null, title: string): Find {
  const address = incomingSourceUrl(entry);
  const source = typeof entry.source === "string" ? entry.source : sourceOf(entry).label;
  return {
    entry,
    id,
    title: title || t("incomingView.untitled"),
    kind: incomingFirstText(incomingTypeLabel(entry), source) || t("incomingView.sourceWebClip"),
    time: formatRelativeTime(incomingFirstText(entry.createdAt, entry.capturedAt, entry.created)),
    address,
    host: URL.canParse(address) ? new URL(address).hostname.replace(/^www\./, "") : "",
  };
}

function createPreviewPane(): PreviewPane {
  // The find shown last. An image that is still loading is compared with it before it is put in.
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
      // The next drawing reads this to find the chosen entry again.
      pane.dataset.entry = find.id ?? "";
      const image = element("div", { class: "d4-incoming-image" });
      const text = element("div", { class: "d4-incoming-text" });
      // By its id a clip that arrives leaves the reader at the same place.
      const attributes = { id: `d4IncomingText-${find.id}`, class: "d4-incoming-preview-body" };
      const body = element("div", attributes, image, text);
      pane.replaceChildren(buildTop(find), body, buildFoot(find));
      const content = incomingEditorContent(find.entry) || t("app.incoming.noPreview");
      // A whole clip can be megabytes, which take half a minute to lay out.
      const pieces = content.match(PIECE) ?? [];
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
  // Only web addresses become links. Any other, such as one that begins with "file:", is shown as
  // plain text.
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

/**
 * The entry comes from readWhole, so a new note is made from the whole text and not from the
 * beginning that the list holds, unless the reading failed.
 */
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
  // A failed request counts as no image: the slot stays empty and the rest of the preview is
  // unaffected.
  const image = await vrelkaAPI.incoming.getImagePreview(id ?? "").catch(() => null);
  // Asked after the await, since another entry may have been chosen while the image was loading.
  if (image?.dataUrl && isWanted()) {
    const src = imageAddress(id ?? "", image.dataUrl);
    slot.replaceChildren(element("img", { src, alt: title, decoding: "sync" }));
  }
}
