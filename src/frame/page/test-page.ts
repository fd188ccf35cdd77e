/// <reference types="vite/client" />
// For tests: the main window's real markup in the test's document.
import markup from "../../pages/main-window.html?raw";

export function loadMainWindowPage(): void {
  // The test's document has no such object.
  globalThis.CSS ??= { escape: (text: string) => text.replace(/[^\w-]/g, "\\$&") } as typeof CSS;
  const page = new DOMParser().parseFromString(markup, "text/html");
  document.body.replaceWith(document.importNode(page.body, true));
}
