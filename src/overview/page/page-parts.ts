// What the pages of the overview are put together from: messages as markup, what stands in place of an
// empty list, and the head and drawings of the fourth design.
import { escapeHtml } from "../../basics/common/escape-html";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { wikiSetting } from "../../frame/page/live-config";
import { type MessageKey, t, tLines } from "../../i18n/page/i18n";
import { D4_ICONS, renderDashboardIcon } from "../common/dashboard-icons";

interface Hero {
  title: string;
  badge: string;
  isDanger?: boolean;
  meta: string;
  actions?: HTMLElement;
}

/** A message as markup. Its marked line breaks stay; nothing else of it can turn into elements. */
export function messageHtml(key: MessageKey, parameters?: Parameters<typeof t>[1]): string {
  if (!parameters) return tLines<string>(key).map(escapeHtml).join(" <br>");
  return escapeHtml(t<string>(key, parameters));
}

export function elementsOf(markup: string): HTMLElement[] {
  const holder = element("div");
  holder.innerHTML = markup;
  return [...holder.children] as HTMLElement[];
}

/** `icon` is markup. */
export function emptyState(icon: string, title: MessageKey | null, body?: MessageKey): HTMLElement {
  const area = element("div", { class: "empty-state" });
  area.innerHTML = [
    `<span class="empty-state-icon" aria-hidden="true">${icon}</span>`,
    title ? `<h2 class="empty-state-title">${messageHtml(title)}</h2>` : "",
    body ? `<p class="empty-state-body">${messageHtml(body)}</p>` : "",
  ].join("");
  return area;
}

/** Stands below a list with a filter, and shows when nothing in the list matches. */
export function noMatchLine(): HTMLElement {
  const line = element("p", { class: "no-match", role: "status", hidden: true });
  line.textContent = t("dialog.noneFound");
  return line;
}

/** The button starts the flow of the sidebar's button for new notes. */
export function emptyWiki(): HTMLElement {
  const area = emptyState(
    renderDashboardIcon("topics"),
    "home.emptyWikiTitle",
    "home.emptyWikiBody",
  );
  const attributes = { class: "btn primary empty-state-cta", "data-action": "first-note" };
  area.append(
    element("button", { type: "button", ...attributes }, t("home.firstNoteBtn")),
    ...syncOffer(),
  );
  return area;
}

/** For an empty wiki whose notes may lie on a server. */
export function syncOffer(): HTMLElement[] {
  if (!wikiSetting("sync").url) return [];
  const attributes = { type: "button", class: "btn empty-state-cta", "data-action": "open-sync" };
  const button = element("button", attributes, t("home.openSyncBtn"));
  button.addEventListener("click", () => features.sync.openSyncSettingsModal());
  return [button];
}

export function design4Hero({ title, badge, isDanger, meta, actions }: Hero): HTMLElement {
  const badgeClass = isDanger ? "d4-dash-badge-brand d4-badge-danger" : "d4-dash-badge-brand";
  const main = element(
    "div",
    { class: "d4-dash-hero-main" },
    element("h1", { class: "d4-dash-title" }, title),
    element(
      "div",
      { class: "d4-dash-meta" },
      element("span", { class: badgeClass }, badge),
      element("span", { class: "d4-dash-meta-item" }, meta),
    ),
  );
  return element("header", { class: "d4-dash-hero" }, main, ...(actions ? [actions] : []));
}

export function design4EmptyPanel(
  icon: keyof typeof D4_ICONS,
  title: MessageKey,
  body: MessageKey,
): HTMLElement {
  const panel = element("div", { class: "d4-dash-panel" }, design4Icon(icon, "d4-kpi-icon-box"));
  panel.insertAdjacentHTML(
    "beforeend",
    `<h2>${messageHtml(title)}</h2><p>${messageHtml(body)}</p>`,
  );
  return panel;
}

/** A drawing that screen readers pass over. */
export function design4Icon(icon: keyof typeof D4_ICONS, className: string): HTMLElement {
  const slot = element("span", { class: className, "aria-hidden": "true" });
  slot.innerHTML = D4_ICONS[icon];
  return slot;
}

/** A button or label that begins with a drawing. */
export function withDesign4Icon<Made extends HTMLElement>(
  made: Made,
  icon: keyof typeof D4_ICONS,
): Made {
  made.insertAdjacentHTML("afterbegin", D4_ICONS[icon]);
  return made;
}
