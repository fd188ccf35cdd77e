// Writes a draft into the wiki: its image becomes an attachment, its text a note or part of one.
import {
  createNote,
  deleteAttachment,
  readNote,
  saveAttachment,
  saveNote,
} from "../../frame/page/filesystem";
import { t } from "../../i18n/page/i18n";
import type { FrontMatter } from "../../wiki/common/records";
import type { AppendTarget, DraftImage, NoteDraft } from "./incoming-drafts";

const IMAGE_DATA_URL = /^data:image\/[a-z0-9.+-]+;base64,([a-z0-9+/]+={0,2})$/i;

export interface SavedDraft {
  relPath: string;
  frontmatter: FrontMatter;
}

/**
 * Completes once the note was read back. After a failure before that the wiki is as it was. A new note
 * goes into `categoryRelPath`.
 */
export async function writeDraft(
  draft: NoteDraft,
  categoryRelPath: string | null,
): Promise<SavedDraft> {
  const { image, target } = draft;
  const attachment = image && draft.content.includes(image.marker) ? await store(image) : null;
  const content =
    image && attachment
      ? draft.content.replaceAll(image.marker, `attachment:${attachment}`)
      : draft.content;
  let written: SavedDraft;
  let expected: string | null = null;
  try {
    if (target) {
      const note = await readNote(target.relPath);
      if (!note?.relPath) throw new Error(t("app.ed.appendTargetLoadFailed"));
      expected = extendBody(content, target, note);
      written = await saveNote(note.relPath, expected, null, note.version);
    } else {
      const title = draft.title.trim() || t("app.ed.newNote");
      const options = { literalBody: true, frontmatterPatch: incomingDraftFrontmatter(draft) };
      written = await createNote(categoryRelPath ?? "", title, content, options);
    }
  } catch (error) {
    if (attachment) await removeAttachment(attachment);
    throw error;
  }
  const stored = await readNote(written.relPath);
  const isConfirmed =
    stored?.relPath === written.relPath && (expected === null || stored.body === expected);
  if (!isConfirmed) {
    throw new Error(t(target ? "app.ed.appendedUnconfirmed" : "app.ed.createdUnconfirmed"));
  }
  return written;
}

/**
 * What others wrote into the note since the draft was prepared stays. The editor knows only line
 * feeds, so the note's own part is taken from the file, as long as the draft has left it alone.
 */
export function extendBody(
  content: string,
  target: AppendTarget,
  note: { body: string; version: string },
): string {
  const text = withLineFeeds(content);
  const base = withLineFeeds(target.body);
  const isSame = note.version === target.version;
  if (!text.startsWith(base)) {
    if (!isSame) throw new Error(t("app.ed.targetChanged"));
    return text;
  }
  const body = note.body.trimEnd();
  const added = text.slice(base.length);
  if (isSame) return body + added;
  return body ? `${body}\n\n${added.trimStart()}` : added.trimStart();
}

/** Remembers where a new note comes from. */
export function incomingDraftFrontmatter({ incomingId, source }: NoteDraft): FrontMatter {
  const facts = {
    source: source.sourceLabel,
    sourceUrl: source.sourceUrl,
    imageUrl: source.imageUrl,
    pageTitle: source.pageTitle,
    fileName: source.fileName,
    importType: source.importType,
    capturedAt: source.capturedAt,
  };
  const known = Object.entries(facts).filter(([, fact]) => fact);
  const origin = { type: "incoming", incomingId: incomingId || null };
  return { origin: { ...origin, ...Object.fromEntries(known) } };
}

export function incomingImageDataUrlToArrayBuffer(dataUrl: string): Uint8Array {
  const base64 = IMAGE_DATA_URL.exec(dataUrl)?.[1];
  if (!base64) throw new Error(t("app.ed.imageDataInvalid"));
  return Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
}

async function store({ fileName, dataUrl }: DraftImage): Promise<string> {
  const bytes = incomingImageDataUrlToArrayBuffer(dataUrl);
  const stored = await saveAttachment(fileName || "Bild.png", bytes);
  if (!stored?.fileName) throw new Error(t("app.ed.imageAttachFailed"));
  return stored.fileName;
}

async function removeAttachment(fileName: string): Promise<void> {
  try {
    await deleteAttachment(fileName);
  } catch (error) {
    console.warn(
      "[Vrelka Wiki] Vorbereiteter Bild-Anhang konnte nach fehlgeschlagenem Speichern nicht entfernt werden",
      error,
    );
  }
}

const withLineFeeds = (text: string): string => text.replace(/\r\n?/g, "\n");
