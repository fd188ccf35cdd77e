// Filters the rows of the section that is shown, and points to other sections when nothing is left.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import type { SettingsSection } from "./settings-sections";
import { findJumpTargets } from "./settings-sections";

interface SearchPlace {
  sections: readonly SettingsSection[];
  active: SettingsSection;
  onJump: (section: SettingsSection) => void;
}

/**
 * Judges every row anew on each call, so a shorter term brings back what a longer one has hidden.
 */
export function applySearchFilter(body: HTMLElement, term: string, place: SearchPlace): void {
  const needle = term.trim().toLowerCase();
  const rows = [...body.querySelectorAll<HTMLElement>("[data-search]")];
  // `row` writes this attribute in lower case, hence the lower-case needle. An empty needle lies
  // in every string and shows all rows.
  for (const row of rows) row.hidden = !row.dataset.search?.includes(needle);
  for (const card of body.querySelectorAll<HTMLElement>(".vks-group")) {
    const own = [...card.querySelectorAll<HTMLElement>("[data-search]")];
    // A card without searchable rows stays visible, since `every` would be true for an empty list.
    card.hidden = own.length > 0 && own.every((row) => row.hidden);
  }
  // Hits inside a closed `details` would stay unseen. Clearing the term does not close them again.
  if (needle !== "") for (const card of body.querySelectorAll("details")) card.open = true;
  // Taken away before the check below, so that notices neither pile up nor outlast their search.
  body.querySelector(".vks-search-empty")?.remove();
  if (needle === "" || rows.some((row) => !row.hidden)) return;
  body.prepend(emptyNotice(term.trim(), needle, place));
}

function emptyNotice(term: string, needle: string, { sections, active, onJump }: SearchPlace) {
  const notice = element(
    "div",
    { class: "vks-search-empty", role: "status" },
    element("p", {}, t("settingsWin.search.empty", { term, section: t(active.label) })),
  );
  // May be empty; then the notice stands without the hint and its buttons.
  const targets = findJumpTargets(sections, needle, active.id);
  if (targets.length === 0) return notice;
  const buttons = targets.map((section) => {
    const jump = element(
      "button",
      { type: "button", class: "vks-btn2", "data-jump": section.id },
      t(section.label),
    );
    jump.addEventListener("click", () => onJump(section));
    return jump;
  });
  notice.append(
    element("p", { class: "vks-search-empty-hint" }, t("settingsWin.search.hint")),
    element("div", { class: "vks-inline" }, ...buttons),
  );
  return notice;
}
