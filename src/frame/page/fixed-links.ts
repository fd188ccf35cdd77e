// The controls of the frame that open a page of the window.
import { shownNoteRelPath } from "./current-route";
import { noteRoute } from "./route";
import { navigateTo } from "./router";
import { applyD4ActiveFolderClass, setD4ActiveFolder } from "./sidebar";
import { els } from "./state";

export function wireFixedLinks(): void {
  els.homeLink.addEventListener("click", () => {
    setD4ActiveFolder(null);
    applyD4ActiveFolderClass(null);
    // Closes the notes column beside the start page; beside a note it stays until the note is left.
    if (shownNoteRelPath() === null) document.body.classList.add("d4-system-view");
  });
  for (const link of [els.homeLink, els.incomingLink, els.archiveLink, els.knowledgeCareLink]) {
    link.addEventListener("click", (event) => {
      event.preventDefault();
      void navigateTo(link.getAttribute("href") ?? "");
    });
  }
  els.btnTrash.addEventListener("click", () => void navigateTo("#trash"));
  els.globalStatusLastEdited.addEventListener("click", ({ target }) => {
    const relPath = (target as HTMLElement).dataset.relpath;
    if (relPath) void navigateTo(noteRoute(relPath));
  });
}
