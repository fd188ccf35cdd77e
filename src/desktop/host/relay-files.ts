// Gives pages the files that are dropped on them or pasted, which the engine leaves out: the page
// gets the standard events again, with `dataTransfer.files` or `clipboardData.files` as they should be.
import type { FileFacts, OfferedFile, WindowRequest } from "../page/relay-names";
import { DRAGGED } from "../page/relay-names";

type AskHost = (request: WindowRequest) => Promise<unknown>;

export function completeFileEvents(askHost: AskHost): void {
  let dragged: FileFacts[] = [];
  document.addEventListener(DRAGGED, (event) => {
    dragged = (event as CustomEvent<FileFacts[]>).detail;
  });

  for (const type of ["dragenter", "dragover", "dragleave"] as const) {
    addListener(type, (event) => {
      if (dragged.length === 0) return;
      event.stopImmediatePropagation();
      // The files themselves come with the drop; until then their names and types must do.
      const files = dragged.map((file) => new File([], file.name, { type: file.type }));
      if (repeatDrag(event, files)) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = "copy";
    });
  }
  addListener("drop", (event) => {
    if (dragged.length === 0) return;
    dragged = [];
    event.stopImmediatePropagation();
    event.preventDefault();
    void askHost({ kind: "dropped-files" })
      .then(fetchFiles)
      .then((files) => repeatDrag(event, files));
  });
  addListener("paste", (event) => {
    const given = event.clipboardData;
    // Text wins over a picture of it. Among the types it is missing where a program gives it another name.
    if (!event.isTrusted || !given || given.getData("text/plain")) return;
    const clipboardData = copyTexts(given);
    const { target } = event;
    // Of a table's cells the engine keeps the text from pages, because a picture lies beside it.
    const isText = hasWords(clipboardData.getData("text/html"));
    // Fields get it all the same.
    if (isText && isField(target)) return;
    event.stopImmediatePropagation();
    event.preventDefault();
    void (async () => {
      const text = isText ? String(await askHost({ kind: "pasted-text" })) : "";
      if (text) clipboardData.setData("text/plain", text);
      const files = text ? [] : await fetchFiles(await askHost({ kind: "pasted-files" }));
      for (const file of files) clipboardData.items.add(file);
      const init = { clipboardData, bubbles: true, cancelable: true, composed: true };
      target?.dispatchEvent(new ClipboardEvent("paste", init));
    })();
  });
}

const isField = (target: EventTarget | null) =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

/** A picture that a browser has copied has none. */
const hasWords = (html: string) =>
  new DOMParser().parseFromString(html, "text/html").body.textContent.trim() !== "";

/** Before every listener of the page; only for what the user does, not for the repeated events. */
function addListener<K extends keyof WindowEventMap>(
  type: K,
  listener: (event: WindowEventMap[K]) => void,
): void {
  window.addEventListener(type, (event) => event.isTrusted && listener(event), { capture: true });
}

/** False when the page takes the files. */
function repeatDrag(event: DragEvent, files: File[]): boolean {
  const dataTransfer = new DataTransfer();
  for (const file of files) dataTransfer.items.add(file);
  const { clientX, clientY, screenX, screenY, relatedTarget } = event;
  const { ctrlKey, shiftKey, altKey, metaKey } = event;
  const place = { clientX, clientY, screenX, screenY, relatedTarget };
  const keys = { ctrlKey, shiftKey, altKey, metaKey };
  const init = { dataTransfer, bubbles: true, cancelable: true, composed: true };
  return (
    event.target?.dispatchEvent(new DragEvent(event.type, { ...init, ...place, ...keys })) ?? true
  );
}

function copyTexts(given: DataTransfer): DataTransfer {
  const copy = new DataTransfer();
  for (const type of given.types) copy.setData(type, given.getData(type));
  return copy;
}

async function fetchFiles(offered: unknown): Promise<File[]> {
  return Promise.all(
    (offered as OfferedFile[]).map(async ({ name, type, address }) => {
      const response = await fetch(address);
      return new File([await response.blob()], name, { type });
    }),
  );
}
