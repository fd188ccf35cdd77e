// What every drawing of the inbox's list begins with and ends with.
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { currentSlug } from "../../frame/page/current-route";
import { currentRender } from "../../frame/page/render";
import { els } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";

export const isInboxShown = (): boolean => currentSlug() === "incoming";

let newestDrawing = 0;

/** A clip that arrives draws the list anew. Answers whether this drawing is still the newest. */
export function startInboxDrawing(): () => boolean {
  newestDrawing += 1;
  const drawing = newestDrawing;
  const isCurrentRender = currentRender();
  setBreadcrumb(t("incomingView.title"));
  setActiveNav();
  return () => drawing === newestDrawing && isCurrentRender() && isInboxShown();
}

/** The loading state would only flicker over a list that is there already. */
export function showInboxLoading(page: HTMLElement): void {
  const isShown = els.contentScroll.firstElementChild?.className === page.className;
  if (!isShown) els.contentScroll.replaceChildren(page);
}

/** The focus stays on the same control, or on the same control of the same entry. */
export function showInboxPage(page: HTMLElement): void {
  const focused = document.activeElement;
  const entry = focused?.closest<HTMLElement>("[data-incoming-id]");
  const selector = focused?.id
    ? `#${CSS.escape(focused.id)}`
    : entry && `[data-incoming-id="${CSS.escape(entry.dataset.incomingId ?? "")}"]`;
  const wasInside = els.contentScroll.contains(focused);
  els.contentScroll.replaceChildren(page);
  if (!wasInside || !selector || !focused) return;
  const same = page.querySelector<HTMLElement>(selector);
  const control = same?.matches(focused.localName)
    ? same
    : same?.querySelector<HTMLElement>(focused.localName);
  control?.focus({ preventScroll: true });
}
