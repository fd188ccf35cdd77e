// Pins the note, so that it stands among the favourites.
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import { tryWriteFrontMatter } from "./front-matter-writes";
import type { HeaderPart, ShownNote } from "./shown-note";

/** `onStored` runs after every change that is on disk. */
export function pinButton(note: ShownNote, onStored: () => void): HeaderPart {
  const button = element("button", { type: "button", id: "btnPinNote" });
  // Read from the front matter on each call and not kept in a variable, so `show` follows changes
  // made elsewhere too.
  const isPinned = () => Boolean(note.frontmatter.pinned);
  const show = () => {
    const name = t(isPinned() ? "editor.unpin" : "editor.pin");
    button.className = isPinned() ? "pin-btn active" : "pin-btn";
    button.textContent = isPinned() ? "★" : "☆";
    button.title = name;
    button.setAttribute("aria-label", name);
    button.setAttribute("aria-pressed", String(isPinned()));
  };
  button.addEventListener("click", async () => {
    // Unpinning writes null, not false. When the write doesn't succeed, the button keeps its look
    // and `onStored` doesn't run. The button is blank until the first `show`, which the header
    // calls.
    if (!(await tryWriteFrontMatter(note, { pinned: isPinned() ? null : true }))) return;
    show();
    onStored();
  });
  return { element: button, show };
}
