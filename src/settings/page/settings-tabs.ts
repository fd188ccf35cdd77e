// The column of tabs on the left of the settings window.
import { t } from "../../i18n/page/i18n";
import type { SettingsSection } from "./settings-sections";

/**
 * The tabs have no label and no selected state until `show` is called for the first time.
 */
export interface TabColumn {
  /** Shows which section is on, and every label in the current language. */
  show(active: SettingsSection): void;
  firstTab(): HTMLElement | undefined;
}

export function buildTabs(
  list: HTMLElement,
  sections: readonly SettingsSection[],
  onSelect: (section: SettingsSection) => void,
): TabColumn {
  // Same order and length as `sections`; `show` relies on this when it pairs them by index.
  const tabs = sections.map((section) => {
    const tab = document.createElement("button");
    tab.type = "button";
    tab.id = `vksTab-${section.id}`;
    tab.dataset.section = section.id;
    tab.setAttribute("role", "tab");
    tab.setAttribute("aria-controls", "vksBody");
    // The label stays empty here and is filled by `show` as text, so a translation is not read as
    // markup.
    tab.innerHTML = `<span class="vks-tab-icon">${section.icon}</span><span class="vks-tab-label"></span>`;
    tab.addEventListener("click", () => onSelect(section));
    return tab;
  });
  list.append(...tabs);
  list.addEventListener("keydown", (event) => {
    const next = nextTab(tabs, event);
    if (!next) return;
    event.preventDefault();
    // Just one tab is in the Tab order, so the Tab key leaves the column instead of walking
    // through it.
    for (const tab of tabs) tab.tabIndex = tab === next ? 0 : -1;
    next.focus();
  });
  return {
    firstTab: () => tabs[0],
    show(active) {
      for (const [index, tab] of tabs.entries()) {
        const section = sections[index];
        // Compares the objects themselves: `active` has to come from `sections`, as a copy would
        // leave no tab selected or reachable by Tab.
        const isActive = section === active;
        // Replaces the whole class attribute; a class added elsewhere is lost here.
        tab.className = isActive ? "vks-tab is-active active" : "vks-tab";
        tab.setAttribute("aria-selected", String(isActive));
        tab.tabIndex = isActive ? 0 : -1;
        const label = tab.querySelector(".vks-tab-label");
        if (label && section) label.textContent = t(section.label);
      }
    },
  };
}

/** Keys move the focus alone; Enter or the space bar then selects. */
function nextTab(tabs: HTMLElement[], { key, target }: KeyboardEvent): HTMLElement | undefined {
  const at = tabs.indexOf(target as HTMLElement);
  const count = tabs.length;
  if (key === "ArrowDown" || key === "ArrowRight") return tabs[(at + 1) % count];
  // With nine tabs, going up from the first gives (0 - 1 + 9) % 9 = 8, the last. Without adding
  // the count the index would be -1.
  if (key === "ArrowUp" || key === "ArrowLeft") return tabs[(at - 1 + count) % count];
  if (key === "Home") return tabs[0];
  return key === "End" ? tabs[count - 1] : undefined;
}
