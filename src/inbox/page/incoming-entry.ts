// The page of one entry of the inbox, which can be read and turned into a note.
import { vrelkaAPI } from "../../bridge/page/api";
import { openIncomingInEditor } from "../../editor/page/editor";
import { getEditorGeneration } from "../../editor/page/open-text";
import { element } from "../../frame/page/element";
import { readableIpcErrorMessage } from "../../frame/page/entry-mutation";
import { formatAbsoluteDate } from "../../frame/page/format";
import { setActiveNav } from "../../frame/page/routes/active-nav";
import { setBreadcrumb } from "../../frame/page/routes/breadcrumb";
import { currentRender } from "../../frame/page/routes/render";
import { incomingDraftRoute } from "../../frame/page/routes/route";
import { navigateAfterEntryMutation } from "../../frame/page/routes/router";
import { getLanguage, t } from "../../i18n/page/i18n";
import type { IncomingEntry, IncomingImagePreview } from "../common/records";
import { convertEntry } from "./convert-entry";
import {
  incomingDisplayTitle,
  incomingFirstText,
  incomingSourceUrl,
  incomingType,
  incomingTypeLabel,
} from "./incoming-data";
import { incomingEditorContent } from "./incoming-drafts";
import { imageAddress } from "./incoming-image";
import { showTextPage, showTextPageFailure, type TextPage } from "./text-page";

/** Stays as it is while the same entry is drawn again, with its place in the text. */
let shown: { page: TextPage; generation: number; drawnWith: string } | null = null;

/**
 * Each await gives the user time to go elsewhere, so isCurrent is taken before the first one and
 * asked after the entry and again after the image. Without these checks a slow answer would draw
 * over the page that was opened meanwhile.
 */
export async function renderIncomingEntry(id: string): Promise<void> {
  const isCurrent = currentRender();
  setActiveNav();
  setBreadcrumb(t("incomingView.title"));
  let entry: IncomingEntry;
  try {
    entry = await vrelkaAPI.incoming.get(id);
  } catch (error) {
    if (!isCurrent()) return;
    const reason = readableIpcErrorMessage(error) || t("incomingView.draftPrepareErrorBody");
    showTextPageFailure(t("incomingView.title"), t("incomingView.entryOpenErrorTitle"), reason);
    return;
  }
  if (!isCurrent()) return;
  // An entry with a draft isn't shown for reading: control goes to the route of the draft, before
  // any image is loaded.
  if (entry.draft) {
    await navigateAfterEntryMutation(incomingDraftRoute(id), { replace: true });
    return;
  }
  // A failed image comes back as null, not as an error, so the entry is drawn all the same.
  const image = incomingType(entry) === "image" ? await loadImage(id) : null;
  if (!isCurrent()) return;

  const title = incomingDisplayTitle(entry);
  setBreadcrumb(t("incomingView.draftBreadcrumbSub", { mode: title }));
  // Sums up what the page was drawn from, so that a change to the language or to the entry leads
  // to a new drawing. Of the image just the name goes in, not its long data URL. If the image
  // failed at first and loads the next time, null turns into a name and the page is drawn again.
  const drawnWith = JSON.stringify([getLanguage(), entry, image?.fileName]);
  // An equal key isn't enough: the page must still be in the document, and the editor must still
  // have the generation noted when it was drawn.
  const isShown = shown?.page.element.isConnected && shown.generation === getEditorGeneration();
  if (isShown && shown?.drawnWith === drawnWith) {
    shown.page.restoreFrame();
    return;
  }
  const page = drawEntry(entry, title, image);
  // The generation is read after drawEntry, because opening the entry in the editor belongs to the
  // drawing. A number taken earlier could already be out of date when it is compared.
  shown = { page, generation: getEditorGeneration(), drawnWith };
}

function drawEntry(
  entry: IncomingEntry,
  title: string,
  image: IncomingImagePreview | null,
): TextPage {
  const source = incomingSourceUrl(entry);
  const convert = element(
    "button",
    { type: "button", id: "btnProcessIncoming", class: "btn primary" },
    t("incomingView.convertToNote"),
  );
  convert.addEventListener("click", () => void convertEntry(entry));
  const titleField = element("input", {
    class: "note-title-input",
    value: title,
    readonly: true,
    "aria-label": t("editor.titleAria"),
  });
  // The last change counts before the creation; a text takes the place of a date that is missing
  // or can't be formatted.
  const date =
    formatAbsoluteDate(incomingFirstText(entry.updatedAt, entry.createdAt)) ||
    t("incomingView.timeNotAvailable");
  const page = showTextPage(
    {
      title: titleField,
      facts: [
        t("incomingView.title"),
        incomingTypeLabel(entry),
        ...(source ? [sourceFact(source)] : []),
      ],
      actions: [convert],
      readOnlyHint: t("incomingView.readOnlyHint"),
    },
    `${t("incomingView.title")} · ${date}`,
  );
  // For an image kept as a managed file this is a line such as "Bild-Anhang: Rose.png"; for other
  // entries it is the first text found, down to the address.
  const content = incomingEditorContent(entry);
  page.count(content);
  openIncomingInEditor({
    ...page.editorOptions,
    content,
    // The figure takes the place of the rendered text once the preview is there. Without image
    // data the text stays, so the page isn't empty.
    onPreviewRendered: (preview) => {
      if (image?.dataUrl) preview.replaceChildren(buildFigure(image, entry, title));
    },
  });
  return page;
}

/** Cut where the line has no room; the tooltip says it in full. */
export function sourceFact(source: string): HTMLElement {
  const attributes = { class: "note-meta-pair incoming-source", title: source };
  return element("span", attributes, t("incomingView.draftSourcePrefix", { source }));
}

function buildFigure(
  { dataUrl, fileName }: IncomingImagePreview,
  { id }: IncomingEntry,
  title: string,
): HTMLElement {
  // A PNG of 10,000 by 6,000 has 60 million points, more than the 50 million allowed, and gets the
  // address under incoming-images; smaller ones keep their data URL.
  const src = imageAddress(String(id), dataUrl);
  return element(
    "figure",
    { class: "preview-content incoming-figure" },
    element("img", { src, alt: title, decoding: "sync" }),
    element("figcaption", {}, fileName || title),
  );
}

/** Without its image the page still shows what the entry says. */
async function loadImage(id: string): Promise<IncomingImagePreview | null> {
  try {
    // The await has to stay: if the promise were returned as it is, its rejection would pass by
    // this catch and reach renderIncomingEntry.
    return await vrelkaAPI.incoming.getImagePreview(id);
  } catch (error) {
    console.error("[Vrelka Wiki] Bild-Eingang konnte nicht dargestellt werden", error);
    return null;
  }
}
