// Texts that the page's script puts into elements. Those that come from a message key follow the
// language, as long as nothing else takes their place.
import { type MessageKey, t } from "../../i18n/page/i18n";

export function showKey(element: HTMLElement, key: MessageKey): void {
  element.dataset.dflt = key;
  element.textContent = t<string>(key);
}

export function showText(element: HTMLElement, text: string): void {
  delete element.dataset.dflt;
  element.textContent = text;
}

export function translateShownKeys(): void {
  for (const element of document.querySelectorAll<HTMLElement>("[data-dflt]")) {
    element.textContent = t<string>(element.dataset.dflt ?? "");
  }
}

/** A line below a control that shows only while it has something to say. */
export function showLine(element: HTMLElement, message: { key: MessageKey } | { text: string }) {
  if ("key" in message) showKey(element, message.key);
  else showText(element, message.text);
  element.classList.add("show");
}

export function clearLine(element: HTMLElement): void {
  showText(element, "");
  element.classList.remove("show");
}
