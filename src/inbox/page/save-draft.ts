// Saves the shown draft as a note and says how far that has come. The entry leaves the inbox only after
// the note was confirmed.
import { vrelkaAPI } from "../../bridge/page/api";
import { focusEditor, forgetUnsaved } from "../../editor/page/open-text";
import { claimFocus } from "../../frame/page/attention";
import { collectSubCategories } from "../../frame/page/categories";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showCategoryPickerModal } from "../../frame/page/dialogs/prompt-dialog";
import { showFailure } from "../../frame/page/entry-mutation";
import {
  createNote,
  deleteAttachment,
  readNote,
  saveAttachment,
  saveNote,
} from "../../frame/page/filesystem";
import { refreshAll } from "../../frame/page/refresh";
import { noteRoute, shownDraft } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { setIncomingNoteDraft, setIncomingProcessing, state } from "../../frame/page/state";
import { setGlobalEditorSaveStatus } from "../../frame/page/status-bar";
import { t } from "../../i18n/page/i18n";
import type { FrontMatter } from "../../wiki/common/records";
import type { AppendTarget } from "../common/records";
import {
  type DraftImage,
  incomingDraftSaveInProgress,
  type NoteDraft,
  saveDraftOnce,
} from "./incoming-drafts";

/**
 * Takes the shown draft through a fixed order: a place is chosen, the note is written and read
 * back, the entry is deleted, the view is refreshed, and the page moves on to the note. A failure
 * up to the reading back keeps both entry and draft; after that the note counts as saved, and
 * failures of deleting or refreshing are logged. An image is stored before the note, whose text
 * has to name the file, and is deleted again if writing the note throws. Other drafts may be
 * opened during the waits, so the draft is compared by identity before it is discarded or its page
 * is released.
 */
interface SavedDraft {
  relPath: string;
  frontmatter: FrontMatter;
}

/**
 * Accepts base64 images without further parameters and captures just the data:
 * "data:image/png;base64,AAEC" gives "AAEC".
 */
const IMAGE_DATA_URL = /^data:image\/[a-z0-9.+-]+;base64,([a-z0-9+/]+={0,2})$/i;

/** Answers the note, or null when nothing was saved; the user has been told why. */
export async function saveIncomingNoteDraft(): Promise<SavedDraft | null> {
  const draft = shownDraft() as NoteDraft | null;
  // Checked before the category is asked for, so a second press during a save opens no dialog.
  if (!draft || incomingDraftSaveInProgress) return null;
  const category = draft.target ? null : await chooseCategory();
  // A null category means two things: not needed when a note is extended, cancelled when a new one
  // is made. The target tells them apart.
  const isChosen = draft.target !== undefined || category !== null;
  // The choice may have taken a while; if another draft is shown by now, nothing is saved.
  return isChosen && shownDraft() === draft ? saveDraftOnce(() => save(draft, category)) : null;
}

async function chooseCategory(): Promise<string | null> {
  const categories = collectSubCategories(state.tree);
  // With a single category there is nothing to ask, and it is taken straight away. With none, the
  // user is told that one is needed first.
  if (categories.length > 1) return showCategoryPickerModal(categories, t("app.ed.saveNoteIn"));
  if (categories[0]) return categories[0].relPath;
  await showMessageDialog({
    title: t("app.plug.needSubTitle"),
    message: t("app.ed.needSubFirst"),
  });
  return null;
}

async function save(draft: NoteDraft, category: string | null): Promise<SavedDraft | null> {
  const isShown = () => shownDraft() === draft;
  // Claimed before the first wait and handed to the navigation at the very end.
  const claim = claimFocus();
  showDraftStatus(t("app.ui.saving"));
  setDraftBusy(true);
  let note: SavedDraft;
  try {
    note = await writeDraft(draft, category);
  } catch (error) {
    console.error("[Vrelka Wiki] Eingang-Entwurf konnte nicht gespeichert werden", error);
    // The error is marked on the page only while this draft is still the shown one; the dialog
    // below appears either way.
    if (isShown()) showDraftStatus(t("app.ed.saveFailedStatus"), "has-error");
    const fallback = t(draft.target ? "app.ed.appendFailed" : "app.ed.newSaveFailed");
    await showFailure(t("app.ed.noteSaveFailedTitle"), error, fallback);
    // Asked again, since the draft may have been left while the dialog was open.
    if (isShown()) {
      setDraftBusy(false);
      focusEditor();
    }
    return null;
  }

  // From here on the note is confirmed, so the text no longer counts as unsaved.
  forgetUnsaved();
  const isRemoved = await removeEntry(draft.incomingId);
  // Another draft may have been opened meanwhile.
  if (state.incomingNoteDraft === draft) setIncomingNoteDraft(null);
  setIncomingProcessing(null);
  try {
    // A failed refresh must not look like a failed save, so it is only logged and the navigation
    // still follows.
    await refreshAll();
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Ansicht konnte nach der Eingang-Verarbeitung nicht vollständig aktualisiert werden",
      error,
    );
  }
  void navigateTo(noteRoute(note.relPath), { claim });
  // Put off to a later task, so that the navigation has been started before the message opens.
  if (!isRemoved) setTimeout(tellOfKeptEntry);
  return note;
}

async function removeEntry(id: string): Promise<boolean> {
  try {
    // Another device may have removed it before.
    await vrelkaAPI.incoming.delete(id);
    // Success and failure are answered as a value. A thrown error would make the caller skip the
    // clean-up and the navigation although the note is saved.
    return true;
  } catch (error) {
    console.error(
      "[Vrelka Wiki] Verarbeiteter Eingang konnte nach erfolgreichem Speichern nicht gelöscht werden",
      error,
    );
    return false;
  }
}

const tellOfKeptEntry = (): Promise<void> =>
  showMessageDialog({ title: t("app.ed.inboxKeptTitle"), message: t("app.ed.inboxKeptBody") });

export function showDraftStatus(
  text: string,
  look: "is-dirty" | "has-error" | "" = "",
  barText = text,
): void {
  const label = document.getElementById("incomingDraftStatus");
  // The label exists only while a draft's page is drawn; the status bar is set in any case.
  if (label) {
    // A live region would speak an unchanged text again.
    if (label.textContent !== text) label.textContent = text;
    label.className = `dirty-label ${look}`.trim();
  }
  const statuses = { "is-dirty": "dirty", "has-error": "error", "": "saved" } as const;
  setGlobalEditorSaveStatus(barText, statuses[look]);
}

/** While a draft is being saved nothing can be typed that the note would lack. */
function setDraftBusy(busy: boolean): void {
  // The page is found through the status label. If that is gone, there is nothing to block or
  // release.
  const page = document.getElementById("incomingDraftStatus")?.closest<HTMLElement>(".note-page");
  if (page) page.inert = busy;
  document.getElementById("btnSaveIncomingDraft")?.toggleAttribute("disabled", busy);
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
  // An image whose marker was deleted from the text is not stored. This step stands outside the
  // try block because a failure here leaves no attachment to remove.
  const attachment = image && draft.content.includes(image.marker) ? await store(image) : null;
  // The marker gives way to the name under which the file was really stored, everywhere in the
  // text: "Rose-1.png" becomes "attachment:Rose-1.png".
  const content =
    image && attachment
      ? draft.content.replaceAll(image.marker, `attachment:${attachment}`)
      : draft.content;
  let written: SavedDraft;
  // Stays null for a new note, for which only the path is compared later.
  let expected: string | null = null;
  try {
    if (target) {
      const note = await readNote(target.relPath);
      if (!note?.relPath) throw new Error(t("app.ed.appendTargetLoadFailed"));
      // The note is read afresh right before writing, so the text is joined to its present body
      // and not to the one the draft began with. A conflict throws here, before anything is
      // written.
      expected = extendBody(content, target, note);
      // The version just read goes along with the text it was built from.
      written = await saveNote(note.relPath, expected, null, note.version);
    } else {
      const title = draft.title.trim() || t("app.ed.newNote");
      const options = { literalBody: true, frontmatterPatch: incomingDraftFrontmatter(draft) };
      written = await createNote(categoryRelPath ?? "", title, content, options);
    }
  } catch (error) {
    // Only failures up to the writing undo the image. Once the note is written it may refer to the
    // attachment, so a failed confirmation leaves the file alone.
    if (attachment) await removeAttachment(attachment);
    throw error;
  }
  const stored = await readNote(written.relPath);
  // An extended note must come back character for character as it was sent, line breaks included.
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
  // Both sides are brought to line feeds first, or a note with Windows line breaks would never
  // match the beginning of the draft.
  const text = withLineFeeds(content);
  const base = withLineFeeds(target.body);
  const isSame = note.version === target.version;
  // The draft has changed the old part. If the file is still at the same version, the draft
  // replaces it whole; otherwise one side's changes would be lost, so it throws.
  if (!text.startsWith(base)) {
    if (!isSame) throw new Error(t("app.ed.targetChanged"));
    return text;
  }
  const body = note.body.trimEnd();
  // With the old body "Salat\nMais" and the draft "Salat\nMais\n\n## Rose\n" this leaves "\n\n##
  // Rose\n".
  const added = text.slice(base.length);
  // The added part brings its own blank line, and the file's closing line breaks were trimmed so
  // that they don't add to it.
  if (isSame) return body + added;
  // The file's body is a different one now, so the gap is set anew: exactly one blank line, or
  // none if the note has become empty.
  return body ? `${body}\n\n${added.trimStart()}` : added.trimStart();
}

/** Remembers where a new note comes from. */
function incomingDraftFrontmatter({ incomingId, source }: NoteDraft): FrontMatter {
  const facts = {
    source: source.sourceLabel,
    sourceUrl: source.sourceUrl,
    imageUrl: source.imageUrl,
    pageTitle: source.pageTitle,
    fileName: source.fileName,
    importType: source.importType,
    capturedAt: source.capturedAt,
  };
  // Facts that are empty or missing are left out, so the front matter holds no blank fields.
  const known = Object.entries(facts).filter(([, fact]) => fact);
  const origin = { type: "incoming", incomingId: incomingId || null };
  return { origin: { ...origin, ...Object.fromEntries(known) } };
}

function incomingImageDataUrlToArrayBuffer(dataUrl: string): Uint8Array {
  const base64 = IMAGE_DATA_URL.exec(dataUrl)?.[1];
  if (!base64) throw new Error(t("app.ed.imageDataInvalid"));
  // Decoding gives a string with one character per byte, whose codes are the bytes: "AAEC" becomes
  // 0, 1, 2.
  return Uint8Array.from(atob(base64), (character) => character.charCodeAt(0));
}

async function store({ fileName, dataUrl }: DraftImage): Promise<string> {
  const bytes = incomingImageDataUrlToArrayBuffer(dataUrl);
  const stored = await saveAttachment(fileName || "Bild.png", bytes);
  if (!stored?.fileName) throw new Error(t("app.ed.imageAttachFailed"));
  // The stored name may differ from the one asked for, so the text has to use this one.
  return stored.fileName;
}

/**
 * Swallows its own failure, so that the caller can pass on the error that made the removal
 * necessary.
 */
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

/**
 * A pair of carriage return and line feed counts as one break, and a lone carriage return as well:
 * "a\r\nb\rc" becomes "a\nb\nc".
 */
const withLineFeeds = (text: string): string => text.replace(/\r\n?/g, "\n");
