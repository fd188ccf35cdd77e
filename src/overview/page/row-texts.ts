// Texts and markup that the rows of the trash and of knowledge care share in every design.
import { escapeHtml } from "../../editor/common/escape-html";
import { formatDateTime } from "../../frame/page/format";
import { t } from "../../i18n/page/i18n";
import type { TrashListItem } from "../../wiki/common/trash-records";

/**
 * The highest total that still goes without a filter: 8 entries give an empty string, 9 give the
 * field.
 */
const TRASH_ENTRIES_WITHOUT_FILTER = 8;

/** 100 is a wiki without flaws. Missing tags don't count. */
export function calculateKnowledgeHealthScore(notes: number, broken: number, empty: number) {
  // With 3 broken links and 4 empty notes this is 100 − 15 − 8 = 77. Thirty broken links would
  // give −50 and are held at 0. A wiki without notes is answered first, so its other counts don't
  // matter.
  return notes === 0 ? 100 : Math.max(0, 100 - 5 * broken - 2 * empty);
}

export function brokenTargetText(issue: { target: string; targetNoteCount: number }): string {
  const missing = t("knowledgeCareView.missingTargetPrefix", { target: issue.target });
  if (issue.targetNoteCount <= 1) return missing;
  return `${missing} · ${t("knowledgeCareView.inNotes", { count: issue.targetNoteCount })}`;
}

/** The folders that a trashed entry lay in. */
export function trashOriginLabel(originalRelPath: string): string {
  // Empty parts go before the last one is cut off, so a trailing slash can't stand in for the
  // entry's name. "Arbeit/Server/n.md" leaves "Arbeit / Server"; "Arbeit" leaves nothing and falls
  // through to the top level.
  const folders = originalRelPath.split("/").filter(Boolean).slice(0, -1);
  return folders.join(" / ") || t("contextMenu.topLevel");
}

export function trashOriginWithDate(
  item: Pick<TrashListItem, "originalRelPath" | "deletedAt">,
): string {
  const origin = t("trash.originallyIn", { origin: trashOriginLabel(item.originalRelPath) });
  // An empty date ends the text after the origin, so `formatDateTime` never gets an empty string.
  if (!item.deletedAt) return origin;
  return `${origin} · ${t("trash.deletedOn", { date: formatDateTime(item.deletedAt) })}`;
}

export function trashFilterHtml(total: number): string {
  if (total <= TRASH_ENTRIES_WITHOUT_FILTER) return "";
  const label = escapeHtml(t("trash.filterAria"));
  const placeholder = escapeHtml(t("trash.filterPlaceholder"));
  // The fixed id is what `replaceContent` looks for first when it returns the focus after a
  // redraw.
  return `<input type="search" id="trashFilter" class="trash-filter" autocomplete="off" aria-label="${label}" placeholder="${placeholder}">`;
}

export function trashRowSelectHtml(
  item: Pick<TrashListItem, "trashRelPath" | "title">,
  className: string,
): string {
  const title = escapeHtml(t("app.dash.selectTitle"));
  // Escaped after the title has been filled in, so the message and the title are both covered.
  const label = escapeHtml(t("app.dash.selectAria", { title: item.title }));
  return `<label class="${className}" title="${title}"><input type="checkbox" class="row-select-checkbox" data-select="${escapeHtml(item.trashRelPath)}" aria-label="${label}"></label>`;
}
