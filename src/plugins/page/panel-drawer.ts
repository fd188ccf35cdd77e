// The side bar that shows the panel of a plugin. Its head is the application's own: no plugin can change
// or cover it, and the names in it are plain text.
import type { ChildViews } from "../../desktop/page/child-views";
import { element } from "../../frame/page/element";
import { focusElement, focusedElement } from "../../frame/page/focus";
import { focusAgain } from "../../frame/page/focus-keeper";
import { t } from "../../i18n/page/i18n";
import { openNoteTitle } from "./current-note";
import { createPanelHole, type PanelHole } from "./panel-hole";
import type { PanelContainer, PanelInfo } from "./plugin-host";
import { pluginDisplayName } from "./plugin-lists";

export interface PanelDrawer extends PanelContainer, Pick<PanelHole, "lendFocus"> {
  /** In the current language; without a title the panel keeps its own. */
  relabel(title?: string): void;
}

export function createPanelDrawer(views: ChildViews, onClose: () => void): PanelDrawer {
  const title = element("h2", { class: "plugin-panel-title", id: "pluginPanelTitle" });
  const source = element("span", { class: "plugin-panel-source" });
  const close = element("button", { type: "button", class: "plugin-panel-close" }, "×");
  const header = element(
    "header",
    { class: "plugin-panel-head" },
    element("div", { class: "plugin-panel-heading" }, title, source),
    close,
  );
  const drawer = element(
    "aside",
    { class: "plugin-panel-drawer", "aria-labelledby": title.id, tabindex: -1, hidden: true },
    header,
  );
  const hole = createPanelHole(views, drawer, () => focusElement(close, { byKey: true }));
  const loading = element("p", { class: "plugin-panel-loading", role: "status" });
  hole.element.append(loading);
  drawer.append(hole.element);
  document.body.append(drawer);

  /** Before the first of several panels. */
  let focusBefore: HTMLElement | null = null;
  let shown: (PanelInfo & { viewKey: string }) | null = null;

  close.addEventListener("click", onClose);
  header.addEventListener("keydown", (event) => {
    if (event.key !== "Escape") return;
    event.preventDefault();
    onClose();
  });

  function relabel(newTitle = shown?.title ?? ""): void {
    close.ariaLabel = t("app.plugUi.ppn.closeAria");
    close.title = t("app.plugUi.ppn.closeTitle");
    if (!shown) return;
    shown.title = newTitle;
    title.textContent = newTitle;
    loading.textContent = t("app.plugUi.ppn.loading");
    const note = openNoteTitle();
    source.textContent = note
      ? t("app.plugUi.ppn.related", { title: note })
      : pluginDisplayName(shown.pluginId);
  }

  return {
    relabel,
    lendFocus: hole.lendFocus,
    show(info, viewKey, drawn) {
      if (drawer.hidden) focusBefore = focusedElement();
      shown = { ...info, viewKey };
      relabel();
      drawer.classList.add("is-loading");
      void drawn.then(() => {
        if (shown?.viewKey === viewKey) drawer.classList.remove("is-loading");
      });
      drawer.hidden = false;
      document.body.classList.add("plugin-panel-open");
      hole.show(viewKey);
      hole.focus();
    },
    hide() {
      if (drawer.hidden) return;
      // A plugin can end at any time, and somebody may be writing in the note.
      const isElsewhere = document.hasFocus() && !drawer.contains(focusedElement() ?? drawer);
      hole.hide();
      drawer.hidden = true;
      document.body.classList.remove("plugin-panel-open");
      if (!isElsewhere) focusAgain(focusBefore);
      focusBefore = null;
    },
  };
}
