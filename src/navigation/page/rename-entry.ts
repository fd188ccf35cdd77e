// Renames an entry of the wiki, and warns when links in other notes would lead nowhere afterwards.

import { nameOf } from "../../basics/common/paths";
import { vrelkaAPI } from "../../bridge/page/api";
import { renameBreaksTitleLinks } from "../../editor/common/wikilink-refs";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { showPromptModal } from "../../frame/page/dialogs/prompt-dialog";
import { mutateEntryPath } from "../../frame/page/entry-mutation";
import type { EntryType } from "../../frame/page/features";
import { findNode, renameEntry, textsRevision } from "../../frame/page/filesystem";
import { nameTitles } from "../../frame/page/format";
import { showEntryInTree } from "../../frame/page/routes/active-nav";
import { state } from "../../frame/page/state";
import { countLabel, t } from "../../i18n/page/i18n";
import { noteTitle, withoutEnding } from "../../wiki/common/notes";
import { focusEntryRow } from "./entry-focus";

/**
 * Asks for a new name, renames the entry and then shows and focuses it at its new path. For a note
 * the confirm step calls confirmRenameDespiteLinks, which looks up linking notes and asks only if
 * their links would break. Other entries pass without that question. A cancelled prompt, an
 * unchanged name or a missing result of mutateEntryPath ends the flow.
 */
export async function renameEntryFlow(relPath: string, type: EntryType): Promise<void> {
  const name = nameOf(relPath);
  // The prompt shows a note's name without its ending, so the comparison with newName has to leave
  // it out too.
  const currentName = type === "note" ? withoutEnding(name) : name;
  const newName = await showPromptModal({
    title: t("contextMenu.newNameTitle"),
    defaultValue: currentName,
  });
  if (newName === null || newName === currentName) return;
  const renamed = await mutateEntryPath({
    sourceRelPath: relPath,
    actionLabel: t("common.rename"),
    confirm: async () =>
      type !== "note" || confirmRenameDespiteLinks(relPath, currentName, newName),
    mutate: () => renameEntry(relPath, newName),
  });
  if (!renamed) return;
  // The row is shown before it gets the focus, and both use the path from the result, not one put
  // together from newName.
  showEntryInTree(renamed.relPath);
  focusEntryRow(renamed.relPath);
}

/** Answers false when the user keeps the title. Links name notes only, and are never rewritten. */
export async function confirmRenameDespiteLinks(
  relPath: string,
  oldTitle: string,
  newTitle: string,
): Promise<boolean> {
  const stored = findNode(state.tree, relPath);
  const ownTitle =
    stored?.type === "note" ? noteTitle(stored, { bare: true }) : withoutEnding(oldTitle);
  // Links may use the note's title or its file name, so both are tested. For a note that is not in
  // the tree the two are equal.
  const titles = [ownTitle, withoutEnding(oldTitle)];
  // One breaking title is enough to go on; if none breaks, the search is not run at all.
  if (!titles.some((title) => renameBreaksTitleLinks(title, newTitle))) return true;

  // A failed search counts as no links, so the renaming goes on without a warning.
  const notes = await vrelkaAPI.texts
    .findLinkingNotes(textsRevision(), relPath, titles)
    .catch(() => []);
  if (notes.length === 0) return true;
  // For seven linking notes the message counts 7, names five and sums up the other 2.
  return showConfirmDialog({
    title: t("dialog.renameLinkedTitle"),
    message: t("dialog.renameLinkedMsg", {
      countDesc: countLabel(
        notes.length,
        t("contextMenu.linksSingular"),
        t("contextMenu.linksPlural"),
      ),
      title: ownTitle,
      ...nameTitles(notes.map(({ title }) => title)),
    }),
    confirmLabel: t("dialog.renameAnyway"),
    cancelLabel: t("dialog.cancel"),
  });
}
