// The archive: what it lists, the way back out of it, and how each design shows it.

import { noteCategoryLabel } from "../../frame/page/categories";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { flattenNotes } from "../../frame/page/filesystem";
import { formatAbsoluteDate } from "../../frame/page/format";
import { fillLongList } from "../../frame/page/long-list";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { replaceContent, whileDisabled } from "../../frame/page/routes/replace-content";
import { els, state } from "../../frame/page/state";
import { countLabel, t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import type { NoteNode } from "../../wiki/common/records";
import { D4_ICONS, renderDashboardIcon } from "../common/dashboard-icons";
import { latestFirst, type NoteEntry, noteEntry, sorted } from "../common/dashboard-view-model";
import { excerptOf, isExcerptKnown, showExcerptsLater } from "./dashboard-data";
import { noteTagLabel } from "./dashboard-texts";
import { addSelectionCheckbox, buildDashboardRow, leadToNote, noteIcon } from "./note-rows";
import { design4EmptyPanel, design4Hero, emptyState, withDesign4Icon } from "./page-parts";

/**
 * Lists the archived notes, latest first, and draws them in the look of the chosen design. A
 * render function describes its design as an ArchiveLook and passes it to drawArchive, which
 * collects the entries from the tree, builds either the empty page or the frame, and fills the
 * list row by row. Excerpts not yet known are left blank and written in when they arrive, provided
 * the page is still the current one. Restoring goes through a button that the row builders share.
 */
interface ArchiveEntry extends NoteEntry {
  /** Null for a note that was archived by hand. */
  archivedAt: string | null;
}

/**
 * What differs between the designs. The excerpt selector must match an element that buildRow
 * makes, inside an element with data-relpath, or late texts find no place.
 */
interface ArchiveLook {
  /** Classes of the page. */
  page: string;
  /**
   * Stands in place of buildFrame, which is not called for an empty archive.
   */
  buildEmpty(): HTMLElement[];
  /** `count` is a number with its word. The list stands somewhere in what is answered. */
  buildFrame(count: string, list: HTMLElement): HTMLElement[];
  /**
   * Handed to element as the attributes of the list.
   */
  list: { class: string; id: string };
  /** Whether the list has a scroll bar of its own. */
  scrollsList?: boolean;
  buildRow(entry: ArchiveEntry, dateLabel: string): HTMLElement;
  /** Where a row shows the beginning of its text, and what stands there without any. */
  excerpt: string;
  /**
   * When left out, a note known to have no text simply shows nothing.
   */
  noExcerpt?: string;
}

/** Also serves the third design and downloaded ones. */
export const renderArchive = (): Promise<void> =>
  drawArchive({
    page: "overview-page",
    buildEmpty: emptyArchive,
    // The list gets a section around it and scrolls by itself, so it is also the scroll container
    // given to fillLongList.
    buildFrame: (count, list) => [
      ...archiveHead(count),
      element("section", { class: "dashboard-section all archive-section" }, list),
    ],
    list: { class: "dashboard-list", id: "archiveNotesList" },
    scrollsList: true,
    buildRow: buildClassicRow,
    excerpt: ".dr-excerpt",
  });

export const renderArchiveDesign2 = (): Promise<void> =>
  drawArchive({
    page: "archive-view-d2",
    buildEmpty: emptyArchive,
    buildFrame: (count, list) => [...archiveHead(count), list],
    list: { class: "d2-archive-list", id: "archiveNotesList" },
    buildRow: buildArchiveRowDesign2,
    excerpt: ".d2-archive-excerpt",
  });

export const renderArchiveDesign4 = (): Promise<void> =>
  drawArchive({
    page: "d4-dashboard-view d4-archive-view",
    // With nothing to count, the hero shows a fixed line where the count would stand.
    buildEmpty: () => [
      hero(t("archiveView.metaSub")),
      design4EmptyPanel("archive", "archiveView.emptyTitle", "archiveView.emptyBody"),
    ],
    buildFrame: (count, list) => [hero(count), list],
    list: { class: "d4-archive-list", id: "d4ArchiveList" },
    buildRow: buildCard,
    excerpt: ".d4-archive-excerpt",
    noExcerpt: t("app.dash.noExcerpt"),
  });

async function drawArchive(look: ArchiveLook): Promise<void> {
  // Taken at the start, so that texts arriving after another page was drawn are not written into
  // this one.
  const isCurrent = currentRender();
  setBreadcrumb(t("archiveView.title"));
  setActiveNav();
  const entries = archiveEntries();
  // Leaves before any excerpt handling, so an empty archive requests no texts.
  if (entries.length === 0) {
    replaceContent(element("div", { class: look.page }, ...look.buildEmpty()));
    return;
  }
  // The list goes into the frame while still empty; its rows are made in the callback given to
  // replaceContent.
  const list = element("div", look.list);
  const count = countLabel(entries.length, t("app.archivedNoteOne"), t("app.archivedNoteMany"));
  const page = element("div", { class: look.page }, ...look.buildFrame(count, list));
  const buildRow = (entry: ArchiveEntry) =>
    look.buildRow(entry, formatAbsoluteDate(entry.archivedAt));
  // Rows are filled against the element that really scrolls: the list itself, or the content area
  // around the page.
  replaceContent(page, () =>
    fillLongList(list, entries, buildRow, look.scrollsList ? list : els.contentScroll),
  );
  // Nothing above is awaited, so this handler is in place before a request that excerptOf has put
  // on a timer can be answered.
  showExcerptsLater(page, isCurrent, look.excerpt, look.noExcerpt);
}

/** What was archived last comes first; notes without a time come last. */
function archiveEntries(): ArchiveEntry[] {
  const archived = flattenNotes(state.tree).filter(({ frontmatter }) => isArchived(frontmatter));
  // A missing time is an empty string as sort key and becomes null in the entry, so the key can be
  // compared as text and the date label is made from null.
  return sorted(archived, { keyOf: timeOfArchiving, compare: latestFirst }).map((note) =>
    Object.assign(noteEntry(note, excerptOf), { archivedAt: timeOfArchiving(note) || null }),
  );
}

/**
 * Front matter may hold something other than text, so the value is made a string; null, undefined
 * and other falsy values become an empty one.
 */
const timeOfArchiving = ({ frontmatter }: NoteNode): string => String(frontmatter.archivedAt || "");

/**
 * The label differs by design, while the spoken name contains the title, so that the buttons of a
 * long list can be told apart.
 */
function restoreNoteButton(
  { relPath, title }: ArchiveEntry,
  className: string,
  label: string,
): HTMLElement {
  const button = element(
    "button",
    {
      type: "button",
      class: className,
      "data-restore": relPath,
      "aria-label": `${t("archiveView.restoreBtn")}: ${title}`,
    },
    label,
  );
  button.addEventListener("click", (event) => {
    // The row around it would open the note.
    event.stopPropagation();
    // Locked until the flow has ended, so a second click cannot start it again for the same note.
    void whileDisabled(button, () => features.note.restoreNoteFlow(relPath));
  });
  return button;
}

const emptyArchive = (): HTMLElement[] => [
  archiveHeading(),
  emptyState(D4_ICONS.archive, "archiveView.emptyStateClassic"),
];

/**
 * The count arrives with its word and gets a full stop here, as in "3 notes" becoming "3 notes."
 */
const archiveHead = (count: string): HTMLElement[] => [
  archiveHeading(),
  element("p", { class: "home-sub" }, `${count}.`),
];

const archiveHeading = (): HTMLElement =>
  element("h1", { class: "home-heading" }, t("archiveView.title"));

/**
 * Shared by the full and the empty page, which differ in meta alone.
 */
const hero = (meta: string): HTMLElement =>
  design4Hero({ title: t("archiveView.title"), badge: t("archiveView.badge"), meta });

function buildClassicRow(entry: ArchiveEntry, dateLabel: string): HTMLElement {
  const icon = renderDashboardIcon("notes");
  // Archive rows are never marked as recent, and the icon stands in for notes without one of their
  // own.
  const row = buildDashboardRow(entry.note, entry.excerpt, dateLabel, false, icon);
  row.classList.add("archive-row");
  // Appended as an element after the row's markup has been set, since setting innerHTML afterwards
  // would discard the button with its listener.
  row.append(restoreNoteButton(entry, "dr-restore", `↩ ${t("archiveView.restoreBtn")}`));
  return row;
}

function buildArchiveRowDesign2(entry: ArchiveEntry, dateLabel: string): HTMLElement {
  const { note, relPath, title, excerpt } = entry;
  // The path on the row is what ties the excerpt span to its note when the text comes later.
  const row = element("div", { class: "d2-archive-row", "data-relpath": relPath });
  addSelectionCheckbox(row, entry, "d2-selectable");
  row.append(
    noteIcon("d2-archive-icon", note, "notes"),
    element("span", { class: "d2-archive-title" }, title),
    element("span", { class: "d2-archive-excerpt" }, excerpt),
    element("span", { class: "d2-archive-meta" }, noteTagLabel(note)),
    element("span", { class: "d2-archive-date" }, dateLabel),
    restoreNoteButton(entry, "d2-archive-restore", t("archiveView.restoreBtn")),
  );
  leadToNote(row, entry);
  return row;
}

function buildCard(entry: ArchiveEntry, dateLabel: string): HTMLElement {
  const { note, relPath, title } = entry;
  // Three cases: a known text is shown, a note known to be without text gets the placeholder, and
  // one still being loaded stays blank.
  const excerpt = entry.excerpt || (isExcerptKnown(entry) ? t("app.dash.noExcerpt") : "");
  const category = noteCategoryLabel(note) || t("app.ui.archiveFallbackCategory");
  // An empty label leaves out the dot as well as the words.
  const date = dateLabel ? ` · ${t("app.ui.archivedOn", { date: dateLabel })}` : "";
  const label = t("archiveView.restoreBtn");
  const restore = withDesign4Icon(
    restoreNoteButton(entry, "d4-archive-restore-btn", label),
    "restore",
  );
  restore.title = label;

  const card = element("div", { class: "d4-archive-card", "data-relpath": relPath });
  addSelectionCheckbox(card, entry, "selectable-card");
  // The excerpt span is made even when blank, because late texts look for it. The date is its
  // sibling, so replacing the span's text does not wipe it.
  card.append(
    element("div", { class: "d4-archive-card-title" }, title),
    element(
      "div",
      { class: "d4-archive-card-sub" },
      element("span", { class: "d4-dash-cat-pill" }, category),
      element("span", {}, element("span", { class: "d4-archive-excerpt" }, excerpt), date),
    ),
    element("div", { class: "d4-archive-card-actions" }, restore),
  );
  leadToNote(card, entry);
  return card;
}
