// Speaks short messages to users of a screen reader.
import { t } from "../../i18n/page/i18n";

const REFILL_DELAY_MS = 50;

/**
 * Only the text of the page's one live region changes: screen readers often miss regions that are
 * added later. Emptying it first lets a repeated message be heard again.
 */
export function announceStatus(message: string): void {
  const region = document.getElementById("a11yAnnouncer");
  if (!region || !message) return;
  region.textContent = "";
  setTimeout(() => {
    region.textContent = message;
  }, REFILL_DELAY_MS);
}

/** Called once, when the page loads. */
export function wireEditorAnnouncements(): void {
  document.addEventListener("vrelka-wiki:announce", ({ detail }) => {
    const { type, count } = detail;
    if (type !== "completions") return;
    announceStatus(count > 0 ? t("app.ed.completionCount", { count }) : t("app.ed.completionNone"));
  });
}
