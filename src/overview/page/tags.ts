// The overview of tags: the cloud, and below it the notes with the chosen tag and what can be done with
// it.
import { escapeHtml } from "../../basics/common/escape-html";
import { element } from "../../frame/page/element";
import { flattenNotes } from "../../frame/page/filesystem";
import { formatAbsoluteDate } from "../../frame/page/format";
import { FIRST_PORTION, fillGrowingList, fillLongList } from "../../frame/page/long-list";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { tagRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { els, state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import { CLASSIC_DASH_ICONS, renderDashboardIcon } from "../common/dashboard-icons";
import {
  buildTagCloudViewModel,
  buildTagEntriesViewModel,
  selectNotesForTag,
  similarTags,
  type TagCloudViewModel,
  type TagCount,
  type TagEntry,
} from "../common/tags-data";
import { excerptOf, showExcerptsLater } from "./dashboard-data";
import { noteTagLabel, tagChipName } from "./dashboard-texts";
import { buildDashboardRow, leadToNote, noteIcon } from "./note-rows";
import { elementsOf, emptyState, messageHtml, noMatchLine } from "./page-parts";
import { type TagActionsLook, tagActions } from "./tag-actions";

/**
 * Draws the tags page for the designs from one procedure, drawTags, which each exported function
 * calls with its own classes, ids and row builder. The notes in the shared state give the tag
 * counts, and these decide between a placeholder, the cloud alone, and the cloud with actions and
 * a list for the chosen tag. The page is put together first; cloud and list are filled in the
 * callback of replaceContent, because the filter field is looked up in the document. A click on a
 * chip navigates to the route of its tag and does not redraw here.
 */
interface TagCloudLook {
  /** Classes. */
  cloud: string;
  chip: string;
  count: string;
}

interface TagsLook extends TagCloudLook {
  /** Class of the page. */
  page: string;
  actions: TagActionsLook;
  /**
   * Passed to element() as it stands, so its keys have to be attribute names.
   */
  list: { class: string; id: string };
  /** Class of an element around the list, which then has a scroll bar of its own. */
  listFrame?: string;
  /**
   * Has to place an element that `excerpt` matches.
   */
  buildRow(entry: TagEntry, dateLabel: string): HTMLElement;
  /** Where a row shows the beginning of its text. */
  excerpt: string;
}

/**
 * The largest cloud without a filter: 12 tags have none, 13 have one.
 */
const TAGS_WITHOUT_FILTER = 12;
/**
 * How many groups of look-alikes the hint names. Of 7 groups it names 5 and mentions 2 more.
 */
const SHOWN_SIMILAR = 5;

/** Serves every design but the second. */
export const renderTagsOverview = (activeTag?: string): Promise<void> =>
  drawTags(
    {
      page: "overview-page",
      cloud: "tag-cloud",
      chip: "tag-chip",
      count: "tag-count",
      actions: { button: "btn small", dangerButton: "btn danger small", idEnd: "" },
      list: { class: "dashboard-list", id: "tagNotesList" },
      listFrame: "dashboard-section all tags-section",
      buildRow,
      excerpt: ".dr-excerpt",
    },
    activeTag,
  );

/**
 * It gives no `listFrame`, so the list scrolls with the content area and not by itself.
 */
export const renderTagsOverviewDesign2 = (activeTag?: string): Promise<void> =>
  drawTags(
    {
      page: "tags-view-d2",
      cloud: "d2-tag-cloud",
      chip: "d2-tag-chip",
      count: "d2-tag-count",
      actions: {
        button: "d2-tag-action-btn",
        dangerButton: "d2-tag-action-btn danger",
        idEnd: "D2",
      },
      list: { class: "d2-tags-list", id: "tagNotesListD2" },
      buildRow: buildTagRowDesign2,
      excerpt: ".d2-tags-excerpt",
    },
    activeTag,
  );

async function drawTags(look: TagsLook, activeTag = ""): Promise<void> {
  // Taken before anything is drawn and handed to showExcerptsLater at the end, so that the
  // excerpts are tied to this drawing and not to a later one.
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
  // the placeholder.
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

  // Set only when a list follows below; from here on the cloud counts as its own scroller.
  cloudEl.classList.add("is-low");
  const list = element("div", look.list);
  page.append(sectionHeader(look, activeTag, cloud));
  page.append(look.listFrame ? element("section", { class: look.listFrame }, list) : list);
  const { entries } = buildTagEntriesViewModel({
    taggedNotes: selectNotesForTag(notes, activeTag),
    excerptOf,
  });
  // The list functions pass on an entry alone, so the date label is added here and the row
  // builders need not format it.
  const buildRow = (entry: TagEntry) => look.buildRow(entry, formatAbsoluteDate(entry.sourceDate));
  // fillTagCloud searches the document for the filter field and would not find it before the page
  // is in place.
  replaceContent(page, () => {
    fillTagCloud(cloudEl, cloud, { look, activeTag, scroller: cloudEl });
    // The scroller has to be the element that really scrolls: the list itself inside a frame,
    // otherwise the content area.
    fillLongList(list, entries, buildRow, look.listFrame ? list : els.contentScroll);
  });
  showExcerptsLater(page, isCurrent, look.excerpt);
}

function sectionHeader(look: TagsLook, tag: string, cloud: TagCloudViewModel): HTMLElement {
  return element(
    "header",
    { class: "trash-header" },
    element("h2", { class: "tag-section-heading" }, t("app.tag.notesWith", { tag })),
    tagActions(tag, cloud, look.actions),
  );
}

/** Markup of the filter and of the hint. A short cloud without look-alikes has neither. */
function tagOverviewExtrasHtml(cloud: TagCloudViewModel): string {
  const filter =
    cloud.totalTagCount > TAGS_WITHOUT_FILTER
      ? `<input type="search" id="tagOverviewFilter" class="tag-overview-filter" autocomplete="off" aria-label="${messageHtml("search.tagFilterAria")}" placeholder="${messageHtml("search.tagFilterPlaceholder")}">`
      : "";
  // Each element is a group of names, joined below with a slash, as in "linux / Linux".
  const similar = similarTags(cloud);
  // Zero or negative when all groups fit, and then no remainder is mentioned.
  const more = similar.length - SHOWN_SIMILAR;
  const tags = [
    ...similar.slice(0, SHOWN_SIMILAR).map((names) => names.join(" / ")),
    ...(more > 0 ? [t("app.tag.similarMore", { count: more })] : []),
  ].join("; ");
  // Escaped after the names are put in, since they come from the notes and may hold characters
  // that mean something in markup.
  const hint = escapeHtml(t("app.tag.similarHint", { tags }));
  // With no look-alikes `tags` is the empty string and is itself what gets added, so no paragraph
  // appears.
  return filter + (tags && `<p class="tag-similar-hint" role="note">${hint}</p>`);
}

/** For a cloud that is on the page already. `scroller` is what scrolls it. */
function fillTagCloud(
  cloudEl: HTMLElement,
  cloud: TagCloudViewModel,
  { look, activeTag, scroller }: { look: TagCloudLook; activeTag: string; scroller: HTMLElement },
): void {
  // The chosen one would lie out of sight among a thousand.
  const isChosen = ({ name }: TagCount) => name === activeTag;
  // Two filters instead of a sort: the chosen tag moves to the front and the others keep their
  // order. If no tag has that name, the list is unchanged.
  const tags = [...cloud.tags.filter(isChosen), ...cloud.tags.filter((tag) => !isChosen(tag))];
  const chip = (tag: TagCount) => buildChip(tag, look, tag.name === activeTag);
  fillGrowingList(cloudEl, tags, chip, scroller);
  // Null in a cloud of up to 12 tags, which has no filter; the listener below is then left out.
  const field = document.querySelector<HTMLInputElement>("#tagOverviewFilter");
  const none = noMatchLine();
  cloudEl.after(none);
  field?.addEventListener("input", () => {
    // Lower case is formed by German rules, here and for the names, so that both sides compare
    // alike.
    const sought = field.value.trim().toLocaleLowerCase("de");
    const isSought = (name = "") => name.toLocaleLowerCase("de").includes(sought);
    // Asks all tags and not only the chips built so far. An empty search is contained in each
    // name, so it hides this line and brings all chips back.
    none.hidden = tags.some(({ name }) => isSought(name));
    // Of a cloud this long not all chips need be on the page, so hiding the present ones would
    // miss matches. It is emptied and filled again from the matching tags; the chips are built
    // anew, with the chosen one still marked.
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
    // In a shorter cloud the chips stay and are only hidden, each recognised by the name in its
    // `data-tag`.
    for (const shown of cloudEl.children as HTMLCollectionOf<HTMLElement>) {
      shown.hidden = !isSought(shown.dataset.tag);
    }
  });
}

/**
 * `data-tag` holds the bare name, which the filter reads back; the visible text has the count
 * added to it.
 */
function buildChip({ name, count }: TagCount, look: TagCloudLook, isActive: boolean): HTMLElement {
  const chip = element(
    "button",
    {
      type: "button",
      class: isActive ? `${look.chip} active` : look.chip,
      "data-tag": name,
      "aria-label": tagChipName(name, count),
      "aria-current": isActive && "true",
    },
    `${name} `,
    element("span", { class: look.count }, String(count)),
  );
  // tagRoute makes the route, so names with slashes or percent signs need no care here.
  chip.addEventListener("click", () => void navigateTo(tagRoute(name)));
  return chip;
}

function buildRow(entry: TagEntry, dateLabel: string): HTMLElement {
  const icon = renderDashboardIcon("notes");
  const row = buildDashboardRow(entry.note, entry.excerpt, dateLabel, false, icon);
  // The row comes from the dashboard's builder; only its tag text is replaced, to add the mark of
  // an archived note.
  row.querySelector(".dr-tag")?.replaceChildren(tagEntryLabel(entry));
  return row;
}

function buildTagRowDesign2(entry: TagEntry, dateLabel: string): HTMLElement {
  const { note, relPath, title, excerpt } = entry;
  const row = element(
    "div",
    { class: "d2-tags-row", "data-relpath": relPath },
    noteIcon("d2-tags-icon", note, "notes"),
    element("span", { class: "d2-tags-title" }, title),
    element("span", { class: "d2-tags-excerpt" }, excerpt),
    element("span", { class: "d2-tags-meta" }, tagEntryLabel(entry)),
    element("span", { class: "d2-tags-date" }, dateLabel),
  );
  // Called with the whole entry and once the row is complete.
  leadToNote(row, entry);
  return row;
}

/** The mark of an archived note stands in front, so that it is cut last. */
const tagEntryLabel = ({ note }: TagEntry): string =>
  [isArchived(note.frontmatter) ? t("app.tag.archivedLabel") : "", noteTagLabel(note)]
    .filter(Boolean)
    .join(" · ");
