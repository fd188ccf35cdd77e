// What the start pages show of a wiki without notes: the way to the first one.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import { renderDashboardIcon } from "../common/dashboard-icons";
import { emptyState } from "./empty-state";

/** The button starts the flow of the sidebar's button for new notes. */
export function emptyWiki(): HTMLElement {
  const area = emptyState(
    renderDashboardIcon("topics"),
    "home.emptyWikiTitle",
    "home.emptyWikiBody",
  );
  const attributes = { class: "btn primary empty-state-cta", "data-action": "first-note" };
  area.append(element("button", { type: "button", ...attributes }, t("home.firstNoteBtn")));
  return area;
}
