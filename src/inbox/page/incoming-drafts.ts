// What every way from an inbox entry to a note has in common.
import { flattenNotes } from "../../frame/page/filesystem";
import type { PickerEntry } from "../../frame/page/picker-dialog";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import type { IncomingSourceMetadata } from "../common/records";
import { incomingFirstText } from "./incoming-data";

/** It becomes part of notes, and therefore stays the same in every language. */
const CAPTURED_HEADING = "## Erfasster Inhalt";

export let incomingDraftSaveInProgress = false;

/** Answers null at once while another draft is being saved. */
export async function saveDraftOnce<Saved>(save: () => Promise<Saved>): Promise<Saved | null> {
  if (incomingDraftSaveInProgress) return null;
  incomingDraftSaveInProgress = true;
  try {
    return await save();
  } finally {
    incomingDraftSaveInProgress = false;
  }
}

/** Stands for the image of an unsaved draft: in its text as the target of a Markdown image. */
export const incomingImageDraftMarker = (incomingId: unknown): string =>
  `incoming-image:${String(incomingId ?? "").trim()}`;

/** Variables of the template are resolved before; those in the captured text never are. */
export function mergeTemplateWithIncomingContent(
  resolvedTemplateBody: string | null | undefined,
  incomingContent: string | null | undefined,
): string {
  const template = (resolvedTemplateBody ?? "").trimEnd();
  const content = incomingContent ?? "";
  return template ? [template, CAPTURED_HEADING, content].join("\n\n") : content;
}

/** The notes that an image can be appended to. */
export function incomingAppendNoteOptions(): PickerEntry[] {
  return flattenNotes(state.tree).map(({ relPath, name, frontmatter }) => ({
    relPath,
    label: String(frontmatter.title || name.replace(/\.md$/i, "")),
  }));
}

export function incomingDraftSourceLabel(draft: {
  source?: IncomingSourceMetadata | null;
}): string {
  const { sourceLabel, fileName, sourceUrl } = draft.source ?? {};
  return incomingFirstText(sourceLabel, fileName, sourceUrl) || t("app.ed.inboxFallback");
}
