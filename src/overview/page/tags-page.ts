// The overview of tags, as far as the designs share it: the cloud, and below it the notes with the
// chosen tag and what can be done with it.
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { element } from "../../frame/page/element";
import { flattenNotes } from "../../frame/page/filesystem";
import { formatAbsoluteDate } from "../../frame/page/format";
import { fillLongList } from "../../frame/page/long-list";
import { stripMarkdownSyntax } from "../../frame/page/markdown-text";
import { currentRender } from "../../frame/page/render";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { CLASSIC_DASH_ICONS } from "../common/dashboard-icons";
import {
  buildTagCloudViewModel,
  buildTagEntriesViewModel,
  selectNotesForTag,
  type TagCloudViewModel,
  type TagEntry,
} from "../common/tags-data";
import { bodyByRelPath, showExcerptsLater } from "./dashboard-data";
import { emptyState } from "./empty-state";
import { elementsOf } from "./markup";
import { replaceContent } from "./replace-content";
import { type TagActionsLook, tagActions } from "./tag-actions";
import { fillTagCloud, type TagCloudLook, tagOverviewExtrasHtml } from "./tag-cloud";

/**
 * Draws the tags page from a look that a design supplies: classes, ids and a row builder. drawTags
 * counts the tags of the notes in the shared state and then takes one of three ways: a placeholder
 * if there are no tags, the cloud with a hint if none is chosen, or the cloud with a header and a
 * list of notes. The page is put together first and handed to replaceContent, whose callback fills
 * the cloud and the list.
 */
export interface TagsLook extends TagCloudLook {
  /** Class of the page. */
  page: string;
  actions: TagActionsLook;
  /**
   * Passed to element() as it stands, so its keys have to be attribute names.
   */
  list: { class: string; id: string };
  /** Class of an element around the list, which then has a scroll bar of its own. */
  listFrame?: string;
  buildRow(entry: TagEntry, dateLabel: string): HTMLElement;
  /** Where a row shows the beginning of its text. */
  excerpt: string;
}

export async function drawTags(look: TagsLook, activeTag = ""): Promise<void> {
  // Taken before anything is drawn and handed on at the end, so that the excerpts are tied to this
  // drawing and not to a later one.
  const isCurrent = currentRender();
  setBreadcrumb(activeTag ? t("app.tag.breadcrumb", { tag: activeTag }) : t("search.tagsHeading"));
  setActiveNav();
  const notes = flattenNotes(state.tree);
  const cloud = buildTagCloudViewModel(notes);
  const page = element(
    "div",
    { class: look.page },
    element("h1", { class: "home-heading" }, t("search.tagsHeading")),
  );
  // This comes before the look at `activeTag`: in a wiki without tags even a chosen tag leads to
  // the placeholder, with neither header nor list.
  if (cloud.totalTagCount === 0) {
    page.append(emptyState(CLASSIC_DASH_ICONS.tags, null, "app.tag.noneYet"));
    replaceContent(page);
    return;
  }
  const cloudEl = element("div", { class: look.cloud, id: "tagCloud" });
  page.append(...elementsOf(tagOverviewExtrasHtml(cloud)), cloudEl);
  if (!activeTag) {
    page.append(element("p", { class: "home-sub" }, t("app.tagsHint")));
    replaceContent(page, () =>
      fillTagCloud(cloudEl, cloud, { look, activeTag, scroller: els.contentScroll }),
    );
    return;
  }

  cloudEl.classList.add("is-low");
  const list = element("div", look.list);
  page.append(sectionHeader(look, activeTag, cloud));
  page.append(look.listFrame ? element("section", { class: look.listFrame }, list) : list);
  const { entries } = buildTagEntriesViewModel({
    taggedNotes: selectNotesForTag(notes, activeTag),
    bodyByRelPath,
    stripMarkdown: stripMarkdownSyntax,
  });
  const buildRow = (entry: TagEntry) => look.buildRow(entry, formatAbsoluteDate(entry.sourceDate));
  replaceContent(page, () => {
    // With a tag chosen the cloud scrolls by itself; without one, above, it scrolls with the
    // content area.
    fillTagCloud(cloudEl, cloud, { look, activeTag, scroller: cloudEl });
    // The scroller has to be the element that really scrolls: the list itself inside a frame,
    // otherwise the content area.
    fillLongList(list, entries, buildRow, look.listFrame ? list : els.contentScroll);
  });
  // Not awaited, so the promise of drawTags settles without waiting for the excerpts.
  void showExcerptsLater(page, isCurrent, look.excerpt);
}

function sectionHeader(look: TagsLook, tag: string, cloud: TagCloudViewModel): HTMLElement {
  return element(
    "header",
    { class: "trash-header" },
    element("h2", { class: "tag-section-heading" }, t("app.tag.notesWith", { tag })),
    tagActions(tag, cloud, look.actions),
  );
}
