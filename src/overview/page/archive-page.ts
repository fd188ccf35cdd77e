// The archive, as far as the designs share it: what it lists, and the way back out of it.
import { setActiveNav } from "../../frame/page/active-nav";
import { setBreadcrumb } from "../../frame/page/breadcrumb";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { flattenNotes } from "../../frame/page/filesystem";
import { formatAbsoluteDate } from "../../frame/page/format";
import { fillLongList } from "../../frame/page/long-list";
import { stripMarkdownSyntax } from "../../frame/page/markdown-text";
import { currentRender } from "../../frame/page/render";
import { els, state } from "../../frame/page/state";
import { countLabel, t } from "../../i18n/page/i18n";
import {
  type ArchiveEntry,
  buildArchiveViewModel,
  selectArchivedNotes,
} from "../common/archive-data";
import { bodyByRelPath, showExcerptsLater } from "./dashboard-data";
import { replaceContent, whileDisabled } from "./replace-content";

export interface ArchiveLook {
  /** Classes of the page. */
  page: string;
  buildEmpty(): HTMLElement[];
  /** `count` is a number with its word. The list stands somewhere in what is answered. */
  buildFrame(count: string, list: HTMLElement): HTMLElement[];
  list: { class: string; id: string };
  /** Whether the list has a scroll bar of its own. */
  scrollsList?: boolean;
  buildRow(entry: ArchiveEntry, dateLabel: string): HTMLElement;
  /** Where a row shows the beginning of its text, and what stands there without any. */
  excerpt: string;
  noExcerpt?: string;
}

export async function drawArchive(look: ArchiveLook): Promise<void> {
  const isCurrent = currentRender();
  setBreadcrumb(t("archiveView.title"));
  setActiveNav();
  const archivedNotes = selectArchivedNotes(flattenNotes(state.tree));
  if (archivedNotes.length === 0) {
    replaceContent(element("div", { class: look.page }, ...look.buildEmpty()));
    return;
  }
  const { entries, totalCount } = buildArchiveViewModel({
    archivedNotes,
    bodyByRelPath,
    stripMarkdown: stripMarkdownSyntax,
  });
  const list = element("div", look.list);
  const count = countLabel(totalCount, t("app.archivedNoteOne"), t("app.archivedNoteMany"));
  const page = element("div", { class: look.page }, ...look.buildFrame(count, list));
  const buildRow = (entry: ArchiveEntry) =>
    look.buildRow(entry, formatAbsoluteDate(entry.archivedAt));
  replaceContent(page, () =>
    fillLongList(list, entries, buildRow, look.scrollsList ? list : els.contentScroll),
  );
  void showExcerptsLater(page, isCurrent, look.excerpt, look.noExcerpt);
}

export function restoreNoteButton(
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
    void whileDisabled(button, () => features.note.restoreNoteFlow(relPath));
  });
  return button;
}
