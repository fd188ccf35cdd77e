// The controls of the frame that open a page of the window.
import { noteRoute } from "./route";
import { navigateTo } from "./router";
import { setD4ActiveFolder } from "./sidebar";
import { els } from "./state";

export function wireFixedLinks(): void {
  const targets: [HTMLElement, string][] = [
    [els.homeLink, "#home"],
    [els.incomingLink, "#incoming"],
    [els.archiveLink, "#archive"],
    [els.knowledgeCareLink, "#knowledge-care"],
    [els.btnTrash, "#trash"],
  ];
  els.homeLink.addEventListener("click", () => setD4ActiveFolder(null));
  for (const [control, route] of targets) {
    control.addEventListener("click", () => void navigateTo(route));
    if (control.getAttribute("role") !== "link") continue;
    control.addEventListener("keydown", (event) => {
      if (event.key === "Enter" && event.target === control) control.click();
    });
  }
  els.globalStatusLastEdited.addEventListener("click", ({ target }) => {
    const relPath = (target as HTMLElement).dataset.relpath;
    if (relPath) void navigateTo(noteRoute(relPath));
  });
}
