// The controls of the frame that open a page of the window.
import { applyD4ActiveFolderClass, setD4ActiveFolder } from "../sidebar";
import { els } from "../state";
import { noteRoute, shownNoteRelPath } from "./route";
import { navigateTo } from "./router";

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

/**
 * Those in a preview are anchors to "#", so that Tab reaches them. Following that address would lead to
 * the home page; what a click does is up to the view.
 */
export function guardWikiLinkClicks(): void {
  document.addEventListener(
    "click",
    (event) => {
      const { target } = event;
      if (target instanceof Element && target.closest("a.wiki-link")) event.preventDefault();
    },
    true,
  );
}
