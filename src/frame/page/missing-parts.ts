// Stands in for features that this version of the application does not have yet, so that no link and
// no button leads nowhere. A feature that is connected later takes the place of its stand-in.
import { type MessageKey, t } from "../../i18n/page/i18n";
import { setActiveNav } from "./active-nav";
import { setBreadcrumb } from "./breadcrumb";
import { showMessageDialog } from "./dialog";
import { element } from "./element";
import type { ConnectedFeatures, View } from "./features";
import { lineIcon } from "./line-icons";
import { navigateTo } from "./router";
import { els } from "./state";

/** For every icon of the library. */
const SHEET =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 24 24' fill='none' stroke='%237d8796' stroke-width='1.75' stroke-linejoin='round'%3E%3Cpath d='M14 2H6a2 2 0 0 0-2 2v16a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V8zM14 2v6h6M8 13h8M8 17h8'/%3E%3C/svg%3E";

/**
 * One view serves all five keys below, because `page` only hands back a function. Nothing is drawn
 * and no text is looked up until one of them is called.
 */
const incoming = page("incomingView.title");

export const MISSING_PARTS: ConnectedFeatures = {
  inbox: {
    renderIncoming: incoming,
    renderIncomingDesign2: incoming,
    renderIncomingDesign4: incoming,
    renderIncomingEntry: incoming,
    renderIncomingNoteDraft: incoming,
  },
  note: {
    showIconPicker: notice("contextMenu.changeIcon"),
    // Only an id with a slash gets the drawn sheet: "set/star" does, "star" doesn't.
    resolveIconLibraryPath: (id) => (id.includes("/") ? SHEET : ""),
  },
  settings: { showSettingsWindow: notice("settings.title") },
};

/**
 * The title is kept as a key and translated at each call, so a page drawn later has the wording
 * that holds by then.
 */
function page(title: MessageKey): View {
  return async () => {
    setBreadcrumb(t(title));
    setActiveNav();
    const toStart = element(
      "button",
      { type: "button", class: "btn empty-state-cta" },
      t("app.missing.toStart"),
    );
    toStart.addEventListener("click", () => void navigateTo("#home"));
    // Within this function the name hides the `notice` function further down.
    const notice = element(
      "div",
      { class: "empty-state" },
      element("span", { class: "empty-state-icon" }, lineIcon("info")),
      element("h2", { class: "empty-state-title" }, t(title)),
      element("p", { class: "empty-state-body" }, t("app.missing.page")),
      toStart,
    );
    // Takes away whatever the previous page had in the content area, and comes last so that the
    // new page appears complete.
    els.contentScroll.replaceChildren(element("div", { class: "overview-page" }, notice));
  };
}

/**
 * Works like `page`: the texts are looked up when the function is called, and the caller gets the
 * promise of the dialog.
 */
function notice(title: MessageKey): () => Promise<void> {
  return () => showMessageDialog({ title: t(title), message: t("app.missing.function") });
}
