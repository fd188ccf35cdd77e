// The cloud of all tags, with the field that filters it and a hint at tags that look alike.
import { escapeHtml } from "../../editor/common/escape-html";
import { element } from "../../frame/page/element";
import { noteCountLabel } from "../../frame/page/format";
import { FIRST_PORTION, fillGrowingList } from "../../frame/page/long-list";
import { tagRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import { similarTags, type TagCloudViewModel, type TagCount } from "../common/tags-data";
import { messageHtml } from "./markup";

/**
 * Supplies the markup around a tag cloud and fills the cloud with chips that lead to their tags.
 * The markup of tagOverviewExtrasHtml has to be in the document before fillTagCloud runs, because
 * that looks up the filter field by its id and goes without filtering if there is none. Typing
 * then either hides chips or builds the list anew, depending on how many tags there are.
 */
const TAGS_WITHOUT_FILTER = 12;

export interface TagCloudLook {
  /** Classes. */
  cloud: string;
  chip: string;
  count: string;
}

/** Markup of the filter and of the hint. A short cloud without look-alikes has neither. */
export function tagOverviewExtrasHtml(cloud: TagCloudViewModel): string {
  const filter =
    cloud.totalTagCount > TAGS_WITHOUT_FILTER
      ? `<input type="search" id="tagOverviewFilter" class="tag-overview-filter" autocomplete="off" aria-label="${messageHtml("search.tagFilterAria")}" placeholder="${messageHtml("search.tagFilterPlaceholder")}">`
      : "";
  // Two groups of look-alikes read like "a / A; b / B". With no group the string is empty, and the
  // hint is dropped below.
  const tags = similarTags(cloud)
    .map((names) => names.join(" / "))
    .join("; ");
  // Escaped as a whole, since the names of tags come from the notes.
  const hint = escapeHtml(t("app.tag.similarHint", { tags }));
  return filter + (tags && `<p class="tag-similar-hint" role="note">${hint}</p>`);
}

/** For a cloud that is on the page already. `scroller` is what scrolls it. */
export function fillTagCloud(
  cloudEl: HTMLElement,
  { tags }: TagCloudViewModel,
  { look, activeTag, scroller }: { look: TagCloudLook; activeTag: string; scroller: HTMLElement },
): void {
  const chip = (tag: TagCount) => buildChip(tag, look, tag.name === activeTag);
  fillGrowingList(cloudEl, tags, chip, scroller);
  const field = document.querySelector<HTMLInputElement>("#tagOverviewFilter");
  field?.addEventListener("input", () => {
    // An empty field matches each tag, because every string includes the empty one, so clearing it
    // brings the full cloud back.
    const sought = field.value.trim().toLocaleLowerCase("de");
    const isSought = (name = "") => name.toLocaleLowerCase("de").includes(sought);
    // A longer list may not have all its chips on the page yet, and hiding would miss the rest. So
    // it is filled again from the matching tags.
    if (tags.length > FIRST_PORTION) {
      cloudEl.replaceChildren();
      fillGrowingList(
        cloudEl,
        tags.filter(({ name }) => isSought(name)),
        chip,
        scroller,
      );
      return;
    }
    // Here the chips are kept and merely hidden, matched by the name that buildChip stored in
    // data-tag.
    for (const shown of cloudEl.children as HTMLCollectionOf<HTMLElement>) {
      shown.hidden = !isSought(shown.dataset.tag);
    }
  });
}

function buildChip({ name, count }: TagCount, look: TagCloudLook, isActive: boolean): HTMLElement {
  const chip = element(
    "button",
    {
      type: "button",
      class: isActive ? `${look.chip} active` : look.chip,
      "data-tag": name,
      "aria-label": t("app.dash.tagChipAria", { name, count: noteCountLabel(count) }),
      "aria-current": isActive && "true",
    },
    `${name} `,
    element("span", { class: look.count }, String(count)),
  );
  chip.addEventListener("click", () => void navigateTo(tagRoute(name)));
  return chip;
}
