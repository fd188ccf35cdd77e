// What the start pages show of a wiki without notes: the way to the first one.
import { element } from "../../frame/page/element";
import { renderDashboardIcon } from "../common/dashboard-icons";
import { messageHtml } from "./markup";

/** The button starts the flow of the sidebar's button for new notes. */
export function emptyWiki(): HTMLElement {
  const area = element("div", { class: "empty-state" });
  area.innerHTML = [
    `<span class="empty-state-icon">${renderDashboardIcon("topics")}</span>`,
    `<h2 class="empty-state-title">${messageHtml("home.emptyWikiTitle")}</h2>`,
    `<p class="empty-state-body">${messageHtml("home.emptyWikiBody")}</p>`,
    `<button type="button" class="btn primary empty-state-cta" data-action="first-note">${messageHtml("home.firstNoteBtn")}</button>`,
  ].join("");
  return area;
}
