// The overview of tags in the classic look, which serves every design but the second.

import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import { renderDashboardIcon } from "../common/dashboard-icons";
import type { TagEntry } from "../common/tags-data";
import { buildDashboardRow } from "./dashboard-row";
import { noteTagLabel } from "./dashboard-texts";
import { drawTags } from "./tags-page";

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

/** The mark of an archived note stands in front, so that it is cut last. */
export const tagEntryLabel = ({ note }: TagEntry): string =>
  [isArchived(note.frontmatter) ? t("app.tag.archivedLabel") : "", noteTagLabel(note)]
    .filter(Boolean)
    .join(" · ");

function buildRow(entry: TagEntry, dateLabel: string): HTMLElement {
  const icon = renderDashboardIcon("notes");
  const row = buildDashboardRow(entry.note, entry.excerpt, dateLabel, false, icon);
  row.querySelector(".dr-tag")?.replaceChildren(tagEntryLabel(entry));
  return row;
}
