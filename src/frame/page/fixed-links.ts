// The controls that always lead to the same page of the window.
import { navigateTo } from "./router";
import { els } from "./state";

export function wireFixedLinks(): void {
  const targets: [HTMLElement, string][] = [
    [els.homeLink, "#home"],
    [els.incomingLink, "#incoming"],
    [els.archiveLink, "#archive"],
    [els.knowledgeCareLink, "#knowledge-care"],
    [els.btnTrash, "#trash"],
  ];
  for (const [control, route] of targets) {
    control.addEventListener("click", () => void navigateTo(route));
    if (control.getAttribute("role") !== "link") continue;
    control.addEventListener("keydown", (event) => {
      if (event.key === "Enter" && event.target === control) control.click();
    });
  }
}
