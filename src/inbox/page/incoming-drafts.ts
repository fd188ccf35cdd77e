// Prepares notes from entries of the inbox. Nothing is written before the user saves the draft.

import { vrelkaAPI } from "../../bridge/page/api";
import { keepUnsaved } from "../../editor/page/open-text";
import type { PickerEntry } from "../../frame/page/dialogs/prompt-dialog";
import { readNote, resolveTemplateVariables } from "../../frame/page/filesystem";
import { shownDraft } from "../../frame/page/routes/route";
import type { IncomingNoteDraft } from "../../frame/page/state";
import { noteIndex } from "../../frame/page/writing-page";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import type { AppendTarget, IncomingEntry, IncomingSourceMetadata } from "../common/records";
import {
  attachmentOf,
  incomingDisplayTitle,
  incomingFirstText,
  incomingSourceUrl,
  incomingType,
  sourceOf,
} from "./incoming-data";

/** They become part of notes, and therefore stay the same in every language. */
const CAPTURED_HEADING = "## Erfasster Inhalt";
const IMAGE_TEXT = "Bild-Anhang";

/** The page keeps the record up to date with everything that is typed. */
export interface NoteDraft extends IncomingNoteDraft {
  title: string;
  content: string;
  source: IncomingSourceMetadata;
  image: DraftImage | null;
  /** Missing for a new note. */
  target?: AppendTarget;
}

export interface DraftImage {
  /** Stands for the image in the text until the note is saved. */
  marker: string;
  fileName: string;
  mimeType: string;
  dataUrl: string;
}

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

/** Without a template the content stands alone. */
export async function prepareIncomingNoteDraft(
  entry: IncomingEntry,
  template: { body: string } | null = null,
): Promise<NoteDraft> {
  const image = incomingType(entry) === "image" ? await loadDraftImage(entry) : null;
  const content = image ? imageLine(image.marker) : incomingEditorContent(entry);
  const title = incomingDisplayTitle(entry);
  const frame = template?.body ? await resolveTemplateVariables(template.body, title) : "";
  return {
    ...startOfDraft(entry),
    title,
    content: mergeTemplateWithIncomingContent(frame, content),
    image,
  };
}

/** Goes on with what was typed when the page ended without a word. */
export async function resumeIncomingDraft(entry: IncomingEntry): Promise<NoteDraft | null> {
  if (!entry.draft) return null;
  const image = incomingType(entry) === "image" ? await loadDraftImage(entry) : null;
  return { ...startOfDraft(entry), ...entry.draft, image, hasUnsavedChanges: true };
}

/** Call at every change, so that it doesn't go with the page. */
export function keepIncomingDraft(draft: NoteDraft): void {
  keepUnsaved(async () => {
    if (shownDraft() !== draft || !draft.hasUnsavedChanges) return;
    const { incomingId, title, content, target } = draft;
    await vrelkaAPI.incoming.keepDraft(incomingId, { title, content, target });
  });
}

/** Only images can be appended to a note. */
export async function prepareIncomingAppendDraft(
  entry: IncomingEntry,
  targetRelPath: string,
): Promise<NoteDraft> {
  if (incomingType(entry) !== "image") throw new Error(t("app.ed.appendUnsupported"));
  const note = await readNote(targetRelPath);
  if (!note?.relPath) throw new Error(t("app.ed.noteLoadFailed"));
  const image = await loadDraftImage(entry);
  const body = note.body.trimEnd();
  return {
    ...startOfDraft(entry),
    title: noteTitle(note),
    content: `${body && `${body}\n\n`}${incomingImageAppendBlock(entry, image.marker)}\n`,
    image,
    target: { relPath: note.relPath, body, version: note.version },
  };
}

/** The text that an entry brings into a draft. */
export function incomingEditorContent(entry: IncomingEntry): string {
  const attachment = attachmentOf(entry);
  if (incomingType(entry) === "image" && attachment.kind === "managed-file") {
    const name = incomingFirstText(entry.fileName, attachment.fileName, entry.title);
    return name ? `${IMAGE_TEXT}: ${name}` : IMAGE_TEXT;
  }
  const { text, content, excerpt, url, sourceUrl } = entry;
  return incomingFirstText(text, content, excerpt, url, sourceUrl, sourceOf(entry).url);
}

export function incomingSourceMetadata(entry: IncomingEntry): IncomingSourceMetadata {
  const source = sourceOf(entry);
  const sourceUrl = incomingSourceUrl(entry) || null;
  const pageTitle = incomingFirstText(entry.pageTitle, source.title) || null;
  const fileName =
    incomingFirstText(entry.fileName, entry.filename, source.fileName, source.filename) || null;
  const label = incomingFirstText(entry.source, pageTitle, source.label, fileName, sourceUrl);
  return {
    incomingId: textOrNull(entry.id),
    importType: textOrNull(entry.type),
    sourceUrl,
    imageUrl: incomingFirstText(entry.imageUrl, source.imageUrl) || null,
    pageTitle,
    fileName,
    sourceLabel: label || null,
    capturedAt: textOrNull(entry.capturedAt || entry.createdAt),
  };
}

export function incomingImageAppendBlock(entry: IncomingEntry, marker: string): string {
  const { sourceUrl, imageUrl } = incomingSourceMetadata(entry);
  return [
    `## ${incomingDisplayTitle(entry)}`,
    "",
    imageLine(marker),
    ...(sourceUrl ? ["", `Quelle: ${sourceUrl}`] : []),
    ...(imageUrl && imageUrl !== sourceUrl ? [`Bildquelle: ${imageUrl}`] : []),
  ].join("\n");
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
  return noteIndex().map(({ relPath, title }) => ({ relPath, label: title }));
}

export function incomingDraftSourceLabel(draft: {
  source?: IncomingSourceMetadata | null;
}): string {
  const { sourceLabel, fileName, sourceUrl } = draft.source ?? {};
  return incomingFirstText(sourceLabel, fileName, sourceUrl) || t("app.ed.inboxFallback");
}

const startOfDraft = (entry: IncomingEntry) => ({
  incomingId: String(entry.id ?? ""),
  source: incomingSourceMetadata(entry),
  hasUnsavedChanges: false,
});

async function loadDraftImage({ id }: IncomingEntry): Promise<DraftImage> {
  const { fileName, mimeType, dataUrl } = await vrelkaAPI.incoming.getImagePreview(
    String(id ?? ""),
  );
  if (!dataUrl || !fileName) throw new Error(t("app.ed.imageAttachmentFailed"));
  return { marker: incomingImageDraftMarker(id), fileName, mimeType: mimeType || "", dataUrl };
}

const imageLine = (marker: string): string => `![Bild](${marker})`;

const textOrNull = (value: unknown): string | null => (value ? String(value) : null);
