// What a page shows in place of a list without entries.
import { element } from "../../frame/page/element";
import type { MessageKey } from "../../i18n/page/i18n";
import { messageHtml } from "./markup";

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
