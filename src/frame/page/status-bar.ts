// The status bar along the bottom edge. The route chooses which of its items show.
import { els } from "./state";

export function setGlobalStatusRoute(slug: string): void {
  const showsEditor = /^(note|incoming|incoming-draft)\//.test(slug);
  els.globalStatusbar.dataset.mode = showsEditor ? "editor" : "app";
}
