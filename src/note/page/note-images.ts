// Brings pictures into the open note: dropped, pasted or chosen. The wiki stores them, and the text
// names them by their stored name alone.
import { type InsertLater, insertLater } from "../../editor/page/editor";
import { focusEditor, moveEditorCursorToCoords } from "../../editor/page/open-text";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { showFailure } from "../../frame/page/entry-mutation";
import { saveAttachment } from "../../frame/page/filesystem";
import { finishBeforeLeaving } from "../../frame/page/routes/leave-guard";
import { t } from "../../i18n/page/i18n";

export const MAX_IMAGE_BYTES = 20 * 1024 * 1024;

/**
 * They go where the cursor is now, one after the other, while the user writes on. A picture that fails
 * is reported and holds up none of the others.
 */
function insertImageFiles(files: readonly File[]): Promise<void> {
  return finishBeforeLeaving(insertLater((insert) => storeAndInsert(files, insert)));
}

async function storeAndInsert(files: readonly File[], insert: InsertLater): Promise<void> {
  for (const file of files) {
    if (file.size > MAX_IMAGE_BYTES) {
      const size = (file.size / 1024 / 1024).toFixed(1);
      await showMessageDialog({
        title: t("app.ed.imageTooBigTitle"),
        message: t("app.ed.imageTooBigBody", { name: file.name, size }),
      });
      continue;
    }
    try {
      const data = new Uint8Array(await file.arrayBuffer());
      const { fileName } = await saveAttachment(file.name, data);
      const description = file.name.replace(/\.[^.]*$/, "").replace(/[\\[\]]/g, "\\$&");
      const isInserted = await insert(`\n![${description}](attachment:${fileName})\n`);
      if (!isInserted) throw new Error(t("app.ed.imageNoteClosed", { name: fileName }));
    } catch (error) {
      console.error("[Vrelka Wiki] Bild einfügen fehlgeschlagen:", error);
      await showFailure(t("app.ed.imageFailedTitle"), error);
    }
  }
}

export function pickImageFilesForNote(): void {
  const input = element("input", { type: "file", accept: "image/*", multiple: true, hidden: true });
  input.addEventListener("cancel", () => input.remove());
  input.addEventListener("change", () => {
    const images = imagesAmong(input.files);
    input.remove();
    focusEditor();
    void insertImageFiles(images);
  });
  document.body.append(input);
  input.click();
}

/** Everything else that is dropped or pasted is left to the editor, which sees the events later. */
export function wireImageDrop(editorContainer: HTMLElement): void {
  editorContainer.addEventListener("dragover", (event) => {
    if (event.dataTransfer?.types.includes("Files")) event.preventDefault();
  });
  const options = { capture: true };
  editorContainer.addEventListener(
    "drop",
    (event) => {
      const images = imagesAmong(event.dataTransfer?.files);
      if (images.length === 0) return;
      event.preventDefault();
      // The editor's own mark of the place would stay.
      event.target?.dispatchEvent(new DragEvent("dragend", { bubbles: true }));
      moveEditorCursorToCoords(event.clientX, event.clientY, { keepSelection: false });
      focusEditor();
      void insertImageFiles(images);
    },
    options,
  );
  editorContainer.addEventListener(
    "paste",
    (event) => {
      const images = imagesAmong(event.clipboardData?.files);
      const hasText = event.clipboardData?.getData("text/plain").trim();
      if (images.length === 0 || hasText) return;
      event.preventDefault();
      void insertImageFiles(images);
    },
    options,
  );
}

function imagesAmong(files: FileList | null | undefined): File[] {
  return [...(files ?? [])].filter(({ type }) => type.startsWith("image/"));
}
