// Knowledge care as three lists: links, organisation and content. The designs without a score show it
// this way.
import { element, makeKeyboardActivatable } from "../../frame/page/element";
import { fillLongList } from "../../frame/page/long-list";
import { replaceContent } from "../../frame/page/routes/replace-content";
import { els } from "../../frame/page/state";
import { countLabel, type MessageKey, t } from "../../i18n/page/i18n";
import { CLASSIC_DASH_ICONS, D4_ICONS } from "../common/dashboard-icons";
import type {
  BrokenLinkEntry,
  CareNoteEntry,
  KnowledgeCareViewModel,
} from "../common/knowledge-care-data";
import { brokenTargetText, drawKnowledgeCare } from "./knowledge-care";
import { openNote } from "./note-rows";

/** Markup. */
const KC_ICON_LINK_SVG = D4_ICONS.link;
const KC_ICON_TAG_SVG = CLASSIC_DASH_ICONS.tags;
const KC_ICON_NOTE_SVG = CLASSIC_DASH_ICONS.notes;

/**
 * What a row shows, whichever list it stands in, so that a design needs just one row builder.
 * `icon` is markup and lands in innerHTML, so it must come from the icon constants, not from note
 * text.
 */
interface CareRow {
  icon: string;
  title: string;
  excerpt: string;
  /** Without it the excerpt is shown whole. */
  meta?: string;
  /** The note that it opens. */
  relPath: string;
}

interface SectionsLook {
  /** Classes; the first one of the page is its own. */
  page: string;
  section: string;
  list: string;
  /** Ends the ids of the sections and of their lists. */
  idEnd: string;
  buildHeader(text: string): HTMLElement;
  buildRow(row: CareRow): HTMLElement;
}

interface Section {
  id: string;
  listId: string;
  name: MessageKey;
  checking: MessageKey;
  allGood: MessageKey;
  failed: MessageKey;
  one: MessageKey;
  many: MessageKey;
  rows(model: KnowledgeCareViewModel): Rows;
}

/**
 * Hides the entry type, so that showResult can treat links and notes alike.
 */
interface Rows {
  count: number;
  fill(list: HTMLElement, buildRow: (row: CareRow) => HTMLElement): void;
}

/**
 * Their order here is the order on the page. Texts are kept as keys and looked up at each draw.
 */
const SECTIONS: readonly Section[] = [
  {
    id: "knowledgeLinksSection",
    listId: "brokenWikiLinksList",
    name: "knowledgeCareView.sectionLinks",
    checking: "knowledgeCareView.checkingLinks",
    allGood: "knowledgeCareView.brokenLinksIntact",
    failed: "knowledgeCareView.linksCheckFailed",
    one: "knowledgeCareView.brokenWikilinkSingular",
    many: "knowledgeCareView.brokenWikilinkPlural",
    rows: ({ brokenLinks }) => rowsOf(brokenLinks, linkRow),
  },
  {
    id: "knowledgeOrganisationSection",
    listId: "notesWithoutTagsList",
    name: "knowledgeCareView.sectionOrg",
    checking: "knowledgeCareView.checkingOrg",
    allGood: "knowledgeCareView.untaggedAllGood",
    failed: "knowledgeCareView.orgCheckFailed",
    one: "knowledgeCareView.untaggedSingularNote",
    many: "knowledgeCareView.untaggedPluralNotes",
    rows: ({ notesWithoutTags }) => rowsOf(notesWithoutTags, untaggedRow),
  },
  {
    id: "knowledgeContentSection",
    listId: "emptyNotesList",
    name: "knowledgeCareView.sectionContent",
    checking: "knowledgeCareView.checkingContent",
    allGood: "knowledgeCareView.emptyDocsAllGood",
    failed: "knowledgeCareView.contentCheckFailed",
    one: "knowledgeCareView.emptyNoteSingularDoc",
    many: "knowledgeCareView.emptyNotePluralDocs",
    rows: ({ emptyNotes }) => rowsOf(emptyNotes, emptyRow),
  },
];

/** Also serves the third design and downloaded ones. */
export const renderKnowledgeCare = (): Promise<void> =>
  drawCareSections({
    page: "knowledge-care-page overview-page",
    section: "dashboard-section",
    list: "dashboard-list",
    idEnd: "",
    buildHeader: (text) =>
      element(
        "header",
        { class: "dashboard-section-header" },
        element("h2", { class: "dashboard-section-title" }, text),
      ),
    // `end` is made anew for each row: an element has one place in the document, so a shared one
    // would move from row to row and stay in the last.
    buildRow: (row) =>
      buildCareRow(row, "dashboard-row", {
        icon: "dr-icon",
        title: "dr-title",
        excerpt: "dr-excerpt",
        meta: "dr-tag",
        end: element("span", { class: "dr-date" }, t("knowledgeCareView.openLabel")),
      }),
  });

export const renderKnowledgeCareDesign2 = (): Promise<void> =>
  drawCareSections({
    page: "knowledge-care-view-d2",
    section: "d2-kc-section",
    list: "d2-kc-list",
    idEnd: "D2",
    buildHeader: (text) =>
      element(
        "header",
        { class: "d2-kc-section-header" },
        element("h2", {}, text),
        element("span", { class: "d2-kc-section-rule", "aria-hidden": "true" }),
      ),
    buildRow: buildKnowledgeCareRowDesign2,
  });

function drawCareSections(look: SectionsLook): Promise<void> {
  // Builds the page when there is no result to show: picks one text of each section and puts it
  // where the rows would be. These lists carry no id; showResult sets it on its own.
  const withText = (text: (section: Section) => MessageKey) => () =>
    buildPage(
      look,
      SECTIONS.map((section) =>
        buildSection(look, section, t(section.name), buildList(look, t(text(section)))),
      ),
    );
  // `page` must be a single class here, since it serves to find the page: of "knowledge-care-page
  // overview-page" the first is taken. split gives at least one part, so the empty string is there
  // for the type alone.
  return drawKnowledgeCare({
    page: look.page.split(" ")[0] ?? "",
    buildWaiting: withText(({ checking }) => checking),
    buildFailure: withText(({ failed }) => failed),
    showResult: (model) => showResult(look, model),
  });
}

function showResult(look: SectionsLook, model: KnowledgeCareViewModel): void {
  const sections = SECTIONS.map((section) => {
    const rows = section.rows(model);
    // A section without findings gets its all-good line here; otherwise the list starts empty and
    // waits for fill.
    const list = buildList(look, rows.count === 0 ? t(section.allGood) : "");
    // For the second design brokenWikiLinksList becomes brokenWikiLinksListD2.
    list.id = section.listId + look.idEnd;
    const count = countLabel(rows.count, t(section.one), t(section.many));
    const built = buildSection(look, section, `${t(section.name)} · ${count}`, list);
    return { built, fill: () => rows.fill(list, look.buildRow) };
  });
  const page = buildPage(
    look,
    sections.map(({ built }) => built),
  );
  // Rows are added in the callback and not while the sections are built, so all three frames exist
  // first.
  replaceContent(page, () => {
    for (const { fill } of sections) fill();
  });
}

function buildPage(look: SectionsLook, sections: HTMLElement[]): HTMLElement {
  return element(
    "div",
    { class: look.page },
    element("h1", { class: "home-heading" }, t("knowledgeCareView.title")),
    element("p", { class: "home-sub" }, t("knowledgeCareView.subtitle")),
    ...sections,
  );
}

function buildSection(
  look: SectionsLook,
  { id, name }: Section,
  heading: string,
  list: HTMLElement,
): HTMLElement {
  // The label stays the plain name, while the heading may carry the count as well.
  const attributes = { class: look.section, id: id + look.idEnd, "aria-label": t(name) };
  return element("section", attributes, look.buildHeader(heading), list);
}

function buildList(look: SectionsLook, text: string): HTMLElement {
  // An empty text means no paragraph at all, which showResult relies on when rows are to come.
  const lines = text ? [element("p", { class: "empty-state" }, text)] : [];
  return element("div", { class: look.list }, ...lines);
}

/**
 * Ties the entries to the function that turns them into rows while their types are still known;
 * after that the caller sees just a count and fill.
 */
function rowsOf<Entry>(entries: readonly Entry[], toRow: (entry: Entry) => CareRow): Rows {
  return {
    count: entries.length,
    // Each entry passes through toRow and then the design's buildRow inside the callback, so no
    // row is made before fill is called.
    fill: (list, buildRow) =>
      fillLongList(list, entries, (entry) => buildRow(toRow(entry)), els.contentScroll),
  };
}

/**
 * Leaves out `meta`, so buildCareRow shows the broken target whole.
 */
const linkRow = (link: BrokenLinkEntry): CareRow => ({
  icon: KC_ICON_LINK_SVG,
  title: link.sourceTitle,
  excerpt: brokenTargetText(link),
  relPath: link.sourceRelPath,
});

/**
 * The excerpt is the same for each such note; title and category tell them apart.
 */
const untaggedRow = ({ relPath, title, category }: CareNoteEntry): CareRow => ({
  icon: KC_ICON_TAG_SVG,
  title,
  excerpt: t("knowledgeCareView.untaggedSingularNote"),
  meta: category,
  relPath,
});

const emptyRow = ({ relPath, title, category }: CareNoteEntry): CareRow => ({
  icon: KC_ICON_NOTE_SVG,
  title,
  excerpt: t("knowledgeCareView.emptyNoteSingularDoc"),
  meta: category,
  relPath,
});

const buildKnowledgeCareRowDesign2 = (row: CareRow): HTMLElement =>
  buildCareRow(row, "d2-kc-row", {
    icon: "d2-kc-icon",
    title: "d2-kc-title",
    excerpt: "d2-kc-excerpt",
    meta: "d2-kc-meta",
  });

/**
 * Class names for the parts of a row; `end` is an element instead and may be left out.
 */
interface RowClasses {
  icon: string;
  title: string;
  excerpt: string;
  meta: string;
  end?: HTMLElement;
}

/**
 * Whether `meta` is undefined decides the layout: without it the excerpt gets the class is-whole,
 * with it a tag follows the excerpt. An empty string still counts as meta and gives an empty tag.
 */
function buildCareRow(
  { icon, title, excerpt, meta, relPath }: CareRow,
  className: string,
  classes: RowClasses,
): HTMLElement {
  const sign = element("span", { class: classes.icon, "aria-hidden": "true" });
  sign.innerHTML = icon;
  const row = element(
    "div",
    { class: className, "data-relpath": relPath },
    sign,
    element("span", { class: classes.title }, title),
    ...(meta === undefined
      ? [element("span", { class: `is-whole ${classes.excerpt}` }, excerpt)]
      : [
          element("span", { class: classes.excerpt }, excerpt),
          element("span", { class: classes.meta }, meta),
        ]),
    ...(classes.end ? [classes.end] : []),
  );
  // The whole row opens the note. A div has no keyboard handling of its own, hence
  // makeKeyboardActivatable.
  row.addEventListener("click", () => openNote({ relPath }));
  makeKeyboardActivatable(row);
  return row;
}
