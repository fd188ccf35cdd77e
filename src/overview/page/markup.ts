// Texts on their way into markup, and markup on its way into the page.
import { escapeHtml } from "../../editor/common/escape-html";
import { element } from "../../frame/page/element";
import { type MessageKey, t, tLines } from "../../i18n/page/i18n";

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
