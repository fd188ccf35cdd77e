// Renames an entry of the wiki, and warns when links in other notes would lead nowhere afterwards.
import { findNotesLinkingToTitle, renameBreaksTitleLinks } from "../../editor/common/wikilink-refs";
import { showConfirmDialog } from "../../frame/page/dialog";
import { mutateEntryPath } from "../../frame/page/entry-mutation";
import type { EntryType } from "../../frame/page/features";
import { getSearchDocuments, renameEntry } from "../../frame/page/filesystem";
import { showPromptModal } from "../../frame/page/prompt-dialog";
import { countLabel, t } from "../../i18n/page/i18n";
import { focusEntryRow } from "./entry-focus";
import { nameOf } from "./entry-paths";

export interface RenameLinkDecision {
  proceed: boolean;
  /** Whether the user was asked. */
  prompted: boolean;
}

const NAMED_NOTES = 5;

export async function renameEntryFlow(relPath: string, type: EntryType): Promise<void> {
  const name = nameOf(relPath);
  const currentName = type === "note" ? name.replace(/\.md$/, "") : name;
  const newName = await showPromptModal({
    title: t("contextMenu.newNameTitle"),
    defaultValue: currentName,
  });
  if (newName === null || newName === currentName) return;
  if (type === "note") {
    const { proceed } = await confirmRenameDespiteLinks(relPath, currentName, newName);
    if (!proceed) return;
  }
  const renamed = await mutateEntryPath({
    sourceRelPath: relPath,
    actionLabel: t("common.rename"),
    mutate: () => renameEntry(relPath, newName),
  });
  if (renamed) focusEntryRow(renamed.relPath);
}

/** Links name a note by its title, so only notes need this. The links are never rewritten. */
export async function confirmRenameDespiteLinks(
  relPath: string,
  oldTitle: string,
  newTitle: string,
): Promise<RenameLinkDecision> {
  const unasked = { proceed: true, prompted: false };
  const documents = await getSearchDocuments().catch(() => null);
  if (!documents) return unasked;
  const own = documents.find((document) => document.relPath === relPath)?.title;
  const ownTitle = withoutEnding(own || oldTitle);
  const titles = [ownTitle, withoutEnding(oldTitle)];
  if (!titles.some((title) => renameBreaksTitleLinks(title, newTitle))) return unasked;

  const linking = titles.flatMap((title) => findNotesLinkingToTitle(documents, relPath, title));
  const notes = [...new Map(linking.map((note) => [note.relPath, note])).values()];
  if (notes.length === 0) return unasked;
  const unnamed = notes.length - NAMED_NOTES;
  const proceed = await showConfirmDialog({
    title: t("dialog.renameLinkedTitle"),
    message: t("dialog.renameLinkedMsg", {
      countDesc: countLabel(
        notes.length,
        t("contextMenu.linksSingular"),
        t("contextMenu.linksPlural"),
      ),
      title: ownTitle,
      shown: notes
        .slice(0, NAMED_NOTES)
        .map(({ title }) => `„${title}“`)
        .join(", "),
      more:
        unnamed > 0
          ? t("app.rename.andMore", { count: `${unnamed} ${t("app.rename.moreWord")}` })
          : "",
    }),
    confirmLabel: t("dialog.renameAnyway"),
    cancelLabel: t("dialog.cancel"),
  });
  return { proceed, prompted: true };
}

const withoutEnding = (title: string): string => title.replace(/\.md$/i, "");
