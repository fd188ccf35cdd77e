// The page on which the draft of a note from the inbox is edited before anything is written.
import { vrelkaAPI } from "../../bridge/page/api";
import { moveEditor, type OpenTextOptions, openNoteDraftInEditor } from "../../editor/page/editor";
import { focusEditor, getEditorGeneration, handOverUnsaved } from "../../editor/page/open-text";
import { element } from "../../frame/page/element";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { incomingRoute, shownDraft, shownDraftId } from "../../frame/page/routes/route";
import { navigateTo, takeViewFocus } from "../../frame/page/routes/router";
import { setIncomingNoteDraft } from "../../frame/page/state";
import { getLanguage, t } from "../../i18n/page/i18n";
import {
  incomingDraftSaveInProgress,
  incomingDraftSourceLabel,
  keepIncomingDraft,
  type NoteDraft,
  prepareIncomingNoteDraft,
  resumeIncomingDraft,
} from "./incoming-drafts";
import { sourceFact } from "./incoming-entry";
import { imageAddress } from "./incoming-image";
import { saveIncomingNoteDraft, showDraftStatus } from "./save-draft";
import { showTextPage, showTextPageFailure, type TextPage } from "./text-page";

/**
 * What was drawn last, with the editor's generation and the language of that moment. The next
 * drawing compares these to decide whether it can keep the page, keep only the editor, or must
 * open the draft anew.
 */
interface ShownDraft {
  draft: NoteDraft;
  page: TextPage;
  generation: number;
  language: string;
}

/** Stays as it is while the same draft is drawn again, with its cursor and what can be undone. */
let shown: ShownDraft | null = null;

// The frame never draws a draft again that was edited.
document.addEventListener("vrelka-wiki:language-changed", () => {
  // A page that has left the document isn't drawn again. The language is then the only thing that
  // differs, as long as the editor still holds the draft, so the page is rebuilt around the
  // running editor.
  if (shown?.page.element.isConnected) void renderIncomingNoteDraft(shown.draft.incomingId);
});

export async function renderIncomingNoteDraft(id: string): Promise<void> {
  // Taken before the first await, so that the later checks speak of this drawing and not of a
  // newer one.
  const isCurrent = currentRender();
  setActiveNav();
  setBreadcrumb(t("incomingView.draftBreadcrumb"));
  const known = shown?.page.element.isConnected ? shown : null;
  // Its draft goes before its page does.
  if (incomingDraftSaveInProgress && known?.draft.incomingId === id) return;

  // A draft already held in the state wins. The entry is fetched only without one, and a draft is
  // prepared from it only when there is none to resume.
  let draft = shownDraft() as NoteDraft | null;
  if (!draft) {
    try {
      const entry = await vrelkaAPI.incoming.get(id);
      draft = (await resumeIncomingDraft(entry)) ?? (await prepareIncomingNoteDraft(entry));
    } catch (error) {
      // When the user has gone elsewhere meanwhile, the failure is dropped instead of covering the
      // page shown now.
      if (isCurrent()) showFailedPreparation(error);
      return;
    }
    // Without this check a slow answer would put its draft into the state and draw over a newer
    // page.
    if (!isCurrent()) return;
    setIncomingNoteDraft(draft);
  }
  // The draft is compared as an object, not by its id: a draft prepared anew from the same entry
  // can hold another text. The generation tells whether the editor has moved on to something else
  // since.
  const holdsDraft = known?.draft === draft && known.generation === getEditorGeneration();
  const continues = holdsDraft && known.language === getLanguage();
  // There are three cases: same draft and language keep the page, another language gets a new page
  // around the same editor, and anything else gets a new page and a newly opened editor.
  const page = continues ? known.page : drawDraft(draft, holdsDraft);
  if (continues) page.restoreFrame();
  showBreadcrumb(draft);
  // The generation is read again here, after drawDraft, which may have opened the editor anew.
  shown = { draft, page, generation: getEditorGeneration(), language: getLanguage() };
}

/** The draft's image exists only in memory; a preview leaves its place empty. */
export function renderIncomingDraftImagePreview(
  preview: HTMLElement,
  { image, incomingId }: Pick<NoteDraft, "image" | "incomingId">,
): void {
  for (const place of preview.querySelectorAll<HTMLImageElement>("[data-incoming-image-marker]")) {
    // Places with another marker stay empty, as does every place when the draft has no image.
    if (!image || place.dataset.incomingImageMarker !== image.marker) continue;
    place.src = imageAddress(incomingId, image.dataUrl);
    // Without its marker the place no longer matches the selector, so a later call on the same
    // preview passes it over.
    delete place.dataset.incomingImageMarker;
  }
}

/** In another language the editor goes on as it is. */
function drawDraft(draft: NoteDraft, keepsEditor: boolean): TextPage {
  const mode = modeLabel(draft);
  const status = element("span", { id: "incomingDraftStatus", role: "status" });
  const cancel = button("btnCancelIncomingDraft", "btn", t("common.cancel"));
  const save = button("btnSaveIncomingDraft", "btn primary", t("editor.save"));
  save.title = t("incomingView.draftSaveBtnTitle");
  // Cancelling only goes back to the entry; nothing here discards the draft.
  cancel.addEventListener("click", () => void navigateTo(incomingRoute(draft.incomingId)));
  save.addEventListener("click", () => void saveIncomingNoteDraft());

  const page = showTextPage(
    {
      title: buildTitleField(draft),
      facts: [mode, sourceFact(incomingDraftSourceLabel(draft))],
      actions: [status, cancel, save],
      foot: [element("span", { class: "incoming-badge" }, t("incomingView.draftFooterBadge"))],
    },
    `${mode} · ${t("incomingView.draftNotSavedYet")}`,
  );
  showDraftStatus(t("editor.unsaved"), "is-dirty", t("app.ed.dirtyStatus"));
  page.count(draft.content);
  const editor: OpenTextOptions = {
    ...page.editorOptions,
    content: draft.content,
    onChange(_dirty, text) {
      // A report without a text, or with the text the draft already has, doesn't count as an edit.
      if (text === undefined || text === draft.content) return;
      // The draft is changed in place and never replaced, because the handlers here and the
      // comparison in renderIncomingNoteDraft rely on it being the same object.
      Object.assign(draft, { content: text, hasUnsavedChanges: true });
      keepIncomingDraft(draft);
      showDraftStatus(t("app.ed.dirtyDot"), "is-dirty", t("app.ed.dirtyStatus"));
      page.count(text);
    },
    onPreviewRendered: (preview) => renderIncomingDraftImagePreview(preview, draft),
  };
  // An editor that goes on only gets the new page's options. Opening it, handing over unsaved
  // changes and setting the focus are left out.
  if (keepsEditor) {
    moveEditor(editor);
    return page;
  }
  openNoteDraftInEditor(editor);
  // A draft that comes back with earlier edits is kept and handed over at once, without waiting
  // for the next keystroke.
  if (draft.hasUnsavedChanges) {
    keepIncomingDraft(draft);
    void handOverUnsaved();
  }
  // By the next frame another page may be shown, so both the route and the page are checked.
  // takeViewFocus comes last and isn't called for a page that is gone.
  requestAnimationFrame(() => {
    const isShown = shownDraftId() === draft.incomingId && page.element.isConnected;
    if (isShown && takeViewFocus()) focusEditor();
  });
  return page;
}

function buildTitleField(draft: NoteDraft): HTMLElement {
  // A draft with a target is appended to a note, so its title can be read but not changed.
  const appends = draft.target !== undefined;
  const field = element("input", {
    id: "incomingDraftTitle",
    class: "note-title-input",
    value: draft.title,
    readonly: appends,
    "aria-label": t(
      appends ? "incomingView.draftTitleAriaAppend" : "incomingView.draftTitleAriaNew",
    ),
  });
  field.addEventListener("input", () => {
    Object.assign(draft, { title: field.value, hasUnsavedChanges: true });
    keepIncomingDraft(draft);
    showDraftStatus(t("editor.unsaved"), "is-dirty", t("app.ed.dirtyStatus"));
    // Only the breadcrumb trims the title: " Beet " is shown as "Beet" while the draft keeps the
    // blanks. A title of nothing but blanks is shown as a new note.
    const mode = field.value.trim() || t("incomingView.draftNewNote");
    setBreadcrumb(t("incomingView.draftBreadcrumbSub", { mode }));
  });
  return field;
}

const showBreadcrumb = (draft: NoteDraft): void =>
  setBreadcrumb(t("incomingView.draftBreadcrumbSub", { mode: modeLabel(draft) }));

const modeLabel = ({ target }: NoteDraft): string =>
  target ? t("incomingView.draftAppendNote") : t("incomingView.draftNewNote");

const button = (id: string, look: string, label: string): HTMLButtonElement =>
  element("button", { type: "button", id, class: look }, label);

function showFailedPreparation(error: unknown): void {
  const reason = readableIpcErrorMessage(error) || t("incomingView.draftPrepareErrorBody");
  const title = t("incomingView.draftPrepareErrorTitle");
  // No draft exists at this point, so its target is unknown and the header speaks of a new note.
  showTextPageFailure(t("incomingView.draftNewNote"), title, reason);
}
