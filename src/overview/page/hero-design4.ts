// The head of the fourth design's pages, and what they show in place of an empty list.
import { element } from "../../frame/page/element";
import type { MessageKey } from "../../i18n/page/i18n";
import { D4_ICONS } from "../common/dashboard-icons";
import { messageHtml } from "./markup";

/**
 * The texts of the head. `isDanger` changes only the look of the badge, and `actions` stands
 * beside the main part.
 */
interface Hero {
  title: string;
  badge: string;
  isDanger?: boolean;
  meta: string;
  actions?: HTMLElement;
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
  // Without actions an empty list is spread, so the header gets no second child.
  return element("header", { class: "d4-dash-hero" }, main, ...(actions ? [actions] : []));
}

export function design4EmptyPanel(
  icon: keyof typeof D4_ICONS,
  title: MessageKey,
  body: MessageKey,
): HTMLElement {
  const panel = element("div", { class: "d4-dash-panel" }, design4Icon(icon, "d4-kpi-icon-box"));
  // Added behind the icon box, which stays as it is; setting innerHTML here would remove it.
  panel.insertAdjacentHTML(
    "beforeend",
    `<h2>${messageHtml(title)}</h2><p>${messageHtml(body)}</p>`,
  );
  return panel;
}

/** A drawing that screen readers pass over. */
export function design4Icon(icon: keyof typeof D4_ICONS, className: string): HTMLElement {
  // The class comes from the caller, so one drawing can serve in places of different size.
  const slot = element("span", { class: className, "aria-hidden": "true" });
  slot.innerHTML = D4_ICONS[icon];
  return slot;
}

/** A button or label that begins with a drawing. */
export function withDesign4Icon<Made extends HTMLElement>(
  made: Made,
  icon: keyof typeof D4_ICONS,
): Made {
  // Puts the drawing before the existing content without rebuilding it, so children and their
  // listeners stay. The same element is returned in its own type, which lets a call be wrapped
  // around its creation.
  made.insertAdjacentHTML("afterbegin", D4_ICONS[icon]);
  return made;
}
