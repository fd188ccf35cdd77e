// The inbox as a list of rows, in the classic and the second design; at the end, what every drawing of
// the inbox begins and ends with.

import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { formatAbsoluteDate } from "../../frame/page/format";
import { fillLongList } from "../../frame/page/long-list";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { currentSlug, incomingRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { D4_ICONS } from "../../overview/common/dashboard-icons";
import { buildIncomingViewModel, type IncomingRow, incomingListIconSrc } from "./incoming-data";
import { incomingPreview } from "./incoming-preview";
import { type BulkLook, createIncomingSelection } from "./incoming-selection";

/**
 * What sets one design apart from another: classes, ids and the builders of head and row. Loading,
 * selection and failures are the same for both and stay in drawIncomingList. A row can be ticked
 * if buildRow puts an input into it.
 */
interface IncomingListLook {
  page: string;
  buildHead(title: HTMLElement, subtitle: HTMLElement): HTMLElement[];
  section: string;
  header: string;
  list: { id: string; class: string };
  bulk: BulkLook;
  buildRow(row: IncomingRow, dateLabel: string): HTMLElement;
}

/**
 * The classes for the parts of a row, so that one builder serves both designs.
 */
interface RowLook {
  row: string;
  select: string;
  checkbox: string;
  open: string;
  icon: string;
  title: string;
  preview: string;
  type: string;
  date: string;
  /** Says the texts in full that the row cuts. */
  hasTooltips?: boolean;
}

/**
 * Goes up by one with each drawing of the inbox; a drawing that finds a higher number than its own
 * has been overtaken.
 */
let newestDrawing = 0;
/**
 * Null means that nothing was read ahead. An empty array is a valid answer and stands for an empty
 * inbox.
 */
let entriesAhead: unknown[] | null = null;

/** Also serves the third design and downloaded ones. */
export const renderIncoming = (): Promise<void> =>
  drawIncomingList({
    page: "overview-page incoming-view",
    buildHead: (title, subtitle) => [
      element("header", { class: "home-header-row" }, element("div", {}, title, subtitle)),
    ],
    section: "dashboard-section",
    header: "dashboard-section-header",
    list: { id: "incomingList", class: "dashboard-list" },
    bulk: {
      group: "incoming-bulk-actions",
      status: { id: "incomingSelectionStatus", class: "incoming-selection-status" },
      button: "btn",
      selectAllId: "btnSelectAllIncoming",
      clearId: "btnClearIncomingSelection",
      deleteId: "btnDeleteSelectedIncoming",
    },
    buildRow: (row, dateLabel) =>
      buildIncomingRow(row, dateLabel, {
        row: "dashboard-row incoming-row",
        select: "incoming-row-select",
        checkbox: "incoming-select-checkbox",
        open: "incoming-row-open",
        icon: "dr-icon",
        title: "dr-title",
        preview: "dr-excerpt",
        type: "dr-tag",
        date: "dr-date",
        hasTooltips: true,
      }),
  });

export const renderIncomingDesign2 = (): Promise<void> =>
  drawIncomingList({
    page: "incoming-view-d2",
    // Title and subtitle go straight into the page here, without the header element that the
    // classic design puts around them.
    buildHead: (title, subtitle) => [title, subtitle],
    section: "d2-incoming-section",
    header: "d2-incoming-section-header",
    list: { id: "incomingListD2", class: "d2-incoming-list" },
    bulk: {
      group: "d2-incoming-bulk-actions",
      status: { id: "incomingSelectionStatusD2", class: "d2-incoming-selection-status" },
      button: "d2-incoming-action-btn",
      selectAllId: "btnSelectAllIncomingD2",
      clearId: "btnClearIncomingSelectionD2",
      deleteId: "btnDeleteSelectedIncomingD2",
    },
    buildRow: buildIncomingRowDesign2,
  });

/**
 * Draws the inbox from start to end: it loads the entries, builds the selection and the rows, and
 * replaces the content. After a deletion it calls itself with the same look, which reads the
 * entries afresh.
 */
async function drawIncomingList(look: IncomingListLook): Promise<void> {
  const isCurrent = startInboxDrawing();
  // The waiting page, the failure and the list all get the same outer class from here. loadInbox
  // compares that class to see whether the inbox is already on the page, so the three must not
  // differ in it.
  const buildPage = (...content: HTMLElement[]) =>
    element(
      "div",
      { class: look.page },
      ...look.buildHead(
        element("h1", { class: "home-heading" }, t("incomingView.title")),
        element("p", { class: "home-sub" }, t("incomingView.subtitle")),
      ),
      element(
        "section",
        { class: look.section, "aria-label": t("incomingView.sectionTitle") },
        ...content,
      ),
    );
  const header = (text: string, ...more: HTMLElement[]) =>
    element("header", { class: look.header }, element("h2", {}, text), ...more);
  const sectionTitle = t("incomingView.sectionTitle");

  // A function and not an element, since with entries read ahead no waiting page is needed.
  const buildWaiting = () =>
    buildPage(header(sectionTitle), element("p", { role: "status" }, t("incomingView.loading")));
  let entries: unknown[];
  try {
    entries = await loadInbox(buildWaiting);
  } catch (error) {
    // A drawing that was overtaken keeps quiet about its failure too, or it would replace the
    // newer list with an error.
    if (!isCurrent()) return;
    console.error("[Vrelka Wiki] Eingang konnte nicht geladen werden", error);
    const failure = emptyState(t("incomingView.loadErrorTitle"), t("incomingView.loadErrorBody"));
    replaceContent(buildPage(header(sectionTitle), failure));
    return;
  }
  if (!isCurrent()) return;

  const model = buildIncomingViewModel(entries);
  // Runs after a deletion. The list is drawn first, so that the message about failures stands over
  // what is really left. Someone who has gone to another page meanwhile gets the message but no
  // inbox drawn over that page.
  const selection = createIncomingSelection(look.bulk, model.entries, async (failures) => {
    if (isInboxShown()) await drawIncomingList(look);
    if (failures > 0) await tellOfFailures(failures);
  });
  const list = element("div", look.list);
  const buildRow = (row: IncomingRow) => {
    const date = formatAbsoluteDate(row.createdAt) || t("incomingView.timeNotAvailable");
    const made = look.buildRow(row, date);
    // The first input in the row is taken as its checkbox; a row without one is shown but takes no
    // part in the selection.
    const checkbox = made.querySelector("input");
    if (checkbox) selection.addRow(made, checkbox, row.id);
    return made;
  };
  if (model.totalCount === 0) {
    const body = `${t("incomingView.emptyBody")} ${t("incomingView.howToClip")}`;
    const nothing = emptyState(t("incomingView.emptyTitle"), body);
    const icon = element("span", { class: "empty-state-icon", "aria-hidden": "true" });
    // The icon is markup and has to be parsed; as plain text its tags would be visible.
    icon.innerHTML = D4_ICONS.inbox;
    nothing.prepend(icon);
    list.append(nothing);
  }
  const count = `${sectionTitle} · ${model.totalCount}`;
  // The rows are made in the callback and not along with the page. fillLongList gets the scrolling
  // element as well as the entries, and the row builder to call for them.
  replaceContent(buildPage(header(count, selection.element), list), () => {
    fillLongList(list, model.entries, buildRow, els.contentScroll);
  });
}

/** Checkbox and button are two targets; the row itself does nothing. */
function buildIncomingRow(
  { entry, id, title, typeLabel }: IncomingRow,
  dateLabel: string,
  look: RowLook,
): HTMLElement {
  // The label around the checkbox makes the target larger, as a click on it ticks the box. It
  // stands beside the button and not inside it, so ticking doesn't open the entry.
  const checkbox = element("input", {
    type: "checkbox",
    class: `row-select-checkbox ${look.checkbox}`,
    "aria-label": t("incomingView.selectAria", { title }),
    "data-select": id ?? "",
  });
  // Without tooltips this is an empty object, and spreading it adds no attribute. The classic
  // design asks for them, the second doesn't.
  const tooltip = (text: string) => (look.hasTooltips ? { title: text } : {});
  const preview = incomingPreview(entry);
  // The icon is kept from screen readers by its empty alternative text and the hidden span, since
  // the label of the type says it in words.
  const icon = element("img", { class: "lib-icon", src: incomingListIconSrc(entry), alt: "" });
  const open = element(
    "button",
    {
      type: "button",
      class: look.open,
      "data-incoming-id": id ?? "",
    },
    element("span", { class: look.icon, "aria-hidden": "true" }, icon),
    element("span", { class: look.title, ...tooltip(title) }, title),
    element("span", { class: look.preview, ...tooltip(preview) }, preview),
    element("span", { class: look.type }, typeLabel),
    element("span", { class: look.date }, dateLabel),
  );
  open.addEventListener("click", () => void navigateTo(incomingRoute(id ?? "")));
  return element(
    "div",
    { class: look.row },
    element("label", { class: look.select }, checkbox),
    open,
  );
}

const buildIncomingRowDesign2 = (row: IncomingRow, dateLabel: string): HTMLElement =>
  buildIncomingRow(row, dateLabel, {
    row: "d2-incoming-row",
    select: "d2-incoming-row-select",
    checkbox: "d2-incoming-checkbox",
    open: "d2-incoming-open",
    icon: "d2-incoming-icon",
    title: "d2-incoming-title",
    preview: "d2-incoming-excerpt",
    type: "d2-incoming-meta",
    date: "d2-incoming-date",
  });

/**
 * Serves two cases, an inbox without entries and one that couldn't be loaded; the icon is added
 * for the first by the caller.
 */
function emptyState(title: string, body: string): HTMLElement {
  return element(
    "div",
    { class: "empty-state" },
    element("h3", { class: "empty-state-title" }, title),
    element("p", { class: "empty-state-body" }, body),
  );
}

/**
 * One failure has a sentence of its own without a number. Zero would get the plural, so the caller
 * asks for more than none before it calls.
 */
function tellOfFailures(count: number): Promise<void> {
  return showMessageDialog({
    title: t("incomingView.deleteFailuresTitle"),
    message:
      count === 1
        ? t("incomingView.deleteFailuresMsgSingle")
        : t("incomingView.deleteFailuresMsgMultiple", { count }),
  });
}

/**
 * Reads the address at the moment of the call, so the answer can change while a drawing waits.
 */
export const isInboxShown = (): boolean => currentSlug() === "incoming";

/** A clip that arrives draws the list anew. Answers whether this drawing is still the newest. */
export function startInboxDrawing(): () => boolean {
  newestDrawing += 1;
  // The number is kept for the check below. If drawing 1 still waits when a clip starts drawing 2,
  // then 1 no longer equals newestDrawing and the first gives up, even if its entries arrive last.
  // The check also fails once the route has been left.
  const drawing = newestDrawing;
  const isCurrentRender = currentRender();
  setBreadcrumb(t("incomingView.title"));
  setActiveNav();
  return () => drawing === newestDrawing && isCurrentRender() && isInboxShown();
}

/** Reads the entries while the page before still stands. */
export async function prepareInbox(): Promise<void> {
  // A failure here is dropped and leaves null. loadInbox then reads again by itself, and its
  // caller can show the error if that fails too.
  entriesAhead = await features.navigation.loadIncomingWithSidebarCount().catch(() => null);
  // By then others may have arrived.
  setTimeout(() => {
    // The timer runs after the code that waited for prepareInbox has gone on, so a drawing started
    // right then still gets the entries. Anything later reads anew: a list prepared with A doesn't
    // hide a B that came afterwards.
    entriesAhead = null;
  });
}

/** The waiting page would only flicker over a list that is there already. */
export async function loadInbox(buildWaiting: () => HTMLElement): Promise<unknown[]> {
  const ahead = entriesAhead;
  // A clip that came meanwhile draws the list once more, with new entries.
  entriesAhead = null;
  // An empty array is truthy, so an inbox found empty isn't read a second time.
  if (ahead) return ahead;
  const waiting = buildWaiting();
  // On a page without content the left side is undefined, which equals no class, so the waiting
  // page is shown. If the inbox is there already, the old list stays until the new one replaces
  // it.
  const isShown = els.contentScroll.firstElementChild?.className === waiting.className;
  if (!isShown) replaceContent(waiting);
  // The rejection isn't caught here; it goes to the caller, which decides what to show for it.
  return features.navigation.loadIncomingWithSidebarCount();
}
