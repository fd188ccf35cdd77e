// The inbox as a list of rows, as the classic and the second design share it.
import { showMessageDialog } from "../../frame/page/dialog";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { formatAbsoluteDate } from "../../frame/page/format";
import { incomingRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import { isInboxShown, showInboxLoading, showInboxPage, startInboxDrawing } from "./inbox-drawing";
import { buildIncomingViewModel, type IncomingRow, incomingListIconSrc } from "./incoming-data";
import { type BulkLook, createIncomingSelection } from "./incoming-selection";

export interface IncomingListLook {
  page: string;
  buildHead(title: HTMLElement, subtitle: HTMLElement): HTMLElement[];
  section: string;
  header: string;
  list: { id: string; class: string };
  bulk: BulkLook;
  buildRow(row: IncomingRow, dateLabel: string): HTMLElement;
}

export interface RowLook {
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

export async function drawIncomingList(look: IncomingListLook): Promise<void> {
  const isCurrent = startInboxDrawing();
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

  showInboxLoading(
    buildPage(header(sectionTitle), element("p", { role: "status" }, t("incomingView.loading"))),
  );
  let entries: unknown[];
  try {
    entries = await features.navigation.loadIncomingWithSidebarCount();
  } catch (error) {
    if (!isCurrent()) return;
    console.error("[Vrelka Wiki] Eingang konnte nicht geladen werden", error);
    const failure = emptyState(t("incomingView.loadErrorTitle"), t("incomingView.loadErrorBody"));
    showInboxPage(buildPage(header(sectionTitle), failure));
    return;
  }
  if (!isCurrent()) return;

  const model = buildIncomingViewModel(entries);
  const selection = createIncomingSelection(look.bulk, async (failures) => {
    if (isInboxShown()) await drawIncomingList(look);
    if (failures > 0) await tellOfFailures(failures);
  });
  const list = element("div", look.list);
  for (const row of model.entries) {
    const date = formatAbsoluteDate(row.createdAt) || t("incomingView.timeNotAvailable");
    const made = look.buildRow(row, date);
    const checkbox = made.querySelector("input");
    if (checkbox) selection.addRow(made, checkbox, row.id);
    list.append(made);
  }
  if (model.totalCount === 0) {
    list.append(emptyState(t("incomingView.emptyTitle"), t("incomingView.emptyBody")));
  }
  selection.update();
  const count = `${sectionTitle} · ${model.totalCount}`;
  showInboxPage(buildPage(header(count, selection.element), list));
}

/** Checkbox and button are two targets; the row itself does nothing. */
export function buildIncomingRow(
  { entry, id, title, typeLabel, preview }: IncomingRow,
  dateLabel: string,
  look: RowLook,
): HTMLElement {
  const checkbox = element("input", {
    type: "checkbox",
    class: `row-select-checkbox ${look.checkbox}`,
    "aria-label": t("incomingView.selectAria", { title }),
  });
  const tooltip = (text: string) => (look.hasTooltips ? { title: text } : {});
  const icon = element("img", { class: "lib-icon", src: incomingListIconSrc(entry), alt: "" });
  const open = element(
    "button",
    {
      type: "button",
      class: look.open,
      "aria-label": t("incomingView.openAria", { type: typeLabel, title }),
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
    { class: look.row, "data-incoming-id": id ?? "" },
    element("label", { class: look.select }, checkbox),
    open,
  );
}

function emptyState(title: string, body: string): HTMLElement {
  return element(
    "div",
    { class: "empty-state" },
    element("h3", { class: "empty-state-title" }, title),
    element("p", { class: "empty-state-body" }, body),
  );
}

function tellOfFailures(count: number): Promise<void> {
  return showMessageDialog({
    title: t("incomingView.deleteFailuresTitle"),
    message:
      count === 1
        ? t("incomingView.deleteFailuresMsgSingle")
        : t("incomingView.deleteFailuresMsgMultiple", { count }),
  });
}
