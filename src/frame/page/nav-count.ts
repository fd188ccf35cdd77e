// The small count at a link or button that leads to a list: it is seen, and part of the name.
import { t } from "../../i18n/page/i18n";

interface CountLabels {
  title: string;
  singular: string;
  plural: string;
}

export function updateFixedNavCount(
  link: HTMLElement | null,
  countElement: HTMLElement | null,
  count: number,
  { title, singular, plural }: CountLabels,
): void {
  if (!link || !countElement) return;
  const shown = Number.isInteger(count) && count > 0 ? count : 0;
  const noun = shown === 1 ? singular : plural;
  countElement.textContent = shown > 0 ? String(shown) : "";
  countElement.hidden = shown === 0;
  link.title = shown > 0 ? `${title} (${shown} ${noun})` : title;
  link.setAttribute(
    "aria-label",
    shown > 0 ? t("app.nav.countAria", { title, count: shown, noun }) : title,
  );
}
