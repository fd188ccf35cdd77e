// The right page of the second design's start page: the inbox, the quick-access places and the most
// used tags.
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { formatRelativeTime, noteCountLabel } from "../../frame/page/format";
import { incomingRoute, tagRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import type { NoteNode } from "../../wiki/common/records";
import {
  D2_QUICK_ACCESS_MAX,
  type DashboardViewModel,
  dashboardNoteTitle,
} from "../common/dashboard-view-model";
import { buildTagCloudViewModel } from "../common/tags-data";
import { noteIcon } from "./home-design2-row";
import { openNote } from "./note-entry";

/**
 * Limits the list only; the number in the card's header counts all entries.
 */
const SHOWN_ENTRIES = 3;
/**
 * Tags beyond these are summed up in one last chip.
 */
const SHOWN_TAGS = 5;

/** `incoming` holds the entries of the inbox, newest first. */
export function homeRail(model: DashboardViewModel, incoming: readonly unknown[]): HTMLElement {
  // Each card is built even when it has nothing to list and then carries a sentence in place of
  // its list, so the rail keeps its three parts.
  return element(
    "aside",
    { class: "d2-dash-rail", id: "d2DashRail" },
    incomingCard(incoming),
    quickAccessCard(model.pinnedAll.slice(0, D2_QUICK_ACCESS_MAX)),
    tagsCard(model.notes),
  );
}

/**
 * Counts the whole inbox but turns only its first entries into buttons: four entries give the
 * number 4 and three buttons. An empty inbox gives a blank number and a sentence.
 */
export function incomingCard(entries: readonly unknown[]): HTMLElement {
  const toInbox = button("d2-dash-rail-link", () => navigateTo("#incoming"), t("home.processBtn"));
  toInbox.id = "d2DashIncomingLink";
  const count = element(
    "span",
    { class: "d2-dash-section-count", id: "d2DashIncomingCount" },
    entries.length > 0 ? String(entries.length) : "",
  );
  // Cut before the view model is built, so entries that aren't shown need no preparation. The list
  // must therefore arrive in its final order.
  const shown = features.inbox.buildIncomingViewModel(entries.slice(0, SHOWN_ENTRIES)).entries;
  const items = shown.map(({ id, title, typeLabel, createdAt }) => {
    const item = button(
      "d2-dash-incoming-item",
      () => navigateTo(incomingRoute(id ?? "")),
      element("span", { class: "d2-dash-incoming-title" }, title),
      element(
        "span",
        { class: "d2-dash-incoming-meta" },
        `${typeLabel} · ${formatRelativeTime(createdAt)}`,
      ),
    );
    // Takes the place of the button's content for screen readers, so it has to name the type as
    // well as the title.
    item.setAttribute("aria-label", t("app.dash.openIncomingAria", { type: typeLabel, title }));
    return item;
  });
  const none = items.length === 0 && emptyText(t("app.dash.noNewIncoming"));
  // Either the sentence or the buttons, inside the same element, so the list's id exists in both
  // cases.
  const list = element("div", { id: "d2DashIncomingList" }, ...(none ? [none] : items));
  const card = railCard("d2-dash-rail-incoming", [t("home.incomingSection"), count, toInbox], list);
  card.id = "d2DashIncomingCard";
  return card;
}

/**
 * The place in the list makes the slot number: the first note gets 1 and shows the Ctrl key with
 * 1. Another order of notes therefore changes the numbers on display.
 */
function quickAccessCard(notes: NoteNode[]): HTMLElement {
  const items = notes.map((note, index) => {
    const slot = String(index + 1);
    const title = dashboardNoteTitle(note);
    // The bare number and the key hint are decoration for the eye; the button's label already
    // names slot and title.
    const hidden = { "aria-hidden": "true" };
    const item = button(
      "d2-dash-quick-item",
      () => openNote(note),
      element("span", { class: "d2-dash-quick-slot", ...hidden }, slot),
      noteIcon("d2-dash-quick-icon", note, "pinned"),
      element("span", { class: "d2-dash-quick-title" }, title),
      element(
        "kbd",
        { class: "d2-dash-quick-kbd", ...hidden },
        `${t("shortcuts.ctrlKey")} ${slot}`,
      ),
    );
    item.dataset.relpath = note.relPath;
    item.setAttribute("aria-label", t("app.quickAccessAria", { slot, title }));
    return item;
  });
  return railCard(
    "d2-dash-rail-quick",
    [t("home.quickAccessTitle")],
    items.length > 0
      ? element("div", { id: "d2DashQuickList" }, ...items)
      : emptyText(t("home.noQuickAccessBody")),
  );
}

/**
 * Expects the view model's tags with the most used first, as it simply takes the front of the
 * list.
 */
function tagsCard(notes: NoteNode[]): HTMLElement {
  const { tags, totalTagCount } = buildTagCloudViewModel(notes);
  const chips = tags.slice(0, SHOWN_TAGS).map(({ name, count }) => {
    const number = element("span", { class: "d2-dash-tag-count" }, String(count));
    // The blank after the name keeps name and number apart in the text, as in "oft 5".
    const chip = button("d2-dash-tag-chip", () => navigateTo(tagRoute(name)), `${name} `, number);
    chip.setAttribute(
      "aria-label",
      t("app.dash.tagChipAria", { name, count: noteCountLabel(count) }),
    );
    return chip;
  });
  // Measured against the chips really made: 7 tags with 5 chips leave "+2", while 5 tags or fewer
  // leave 0 and no extra chip.
  const more = totalTagCount - chips.length;
  if (more > 0) {
    const chip = button("d2-dash-tag-chip", () => navigateTo("#tags"), `+${more}`);
    chip.classList.add("d2-dash-tag-chip-more");
    chip.setAttribute("aria-label", t("app.dash.moreTags", { count: more }));
    chips.push(chip);
  }
  return railCard(
    "d2-dash-rail-tags",
    [t("home.frequentTags")],
    chips.length > 0
      ? element("div", { class: "d2-dash-tag-chips", id: "d2DashTagChips" }, ...chips)
      : emptyText(t("home.noTagsAssigned")),
  );
}

/**
 * The first item of the list becomes the heading, and the others follow it in the header in their
 * order. A list without items gives an empty heading.
 */
function railCard(
  className: string,
  [title = "", ...beside]: (string | Node)[],
  content: HTMLElement,
): HTMLElement {
  return element(
    "section",
    { class: `d2-dash-rail-card ${className}` },
    element("header", { class: "d2-dash-section-header" }, element("h2", {}, title), ...beside),
    content,
  );
}

const emptyText = (text: string): HTMLElement =>
  element("p", { class: "d2-dash-rail-empty" }, text);

function button(
  className: string,
  act: () => unknown,
  ...content: (string | Node)[]
): HTMLButtonElement {
  const made = element("button", { type: "button", class: className }, ...content);
  // An action may return a promise; the click doesn't wait for it.
  made.addEventListener("click", () => void act());
  return made;
}
