// Shows a path in one line: its last name always whole, what stands before it cut where needed.
import { element } from "../../frame/page/element";

export function renderPath(line: HTMLElement, path: string | null, emptyText = ""): void {
  line.classList.toggle("is-empty", !path);
  if (!path) {
    line.removeAttribute("title");
    line.textContent = emptyText;
    return;
  }
  line.title = path;
  const trimmed = path.replace(/\/+$/, "") || path;
  const slash = Math.max(0, trimmed.lastIndexOf("/"));
  line.replaceChildren(
    element("span", { class: "wz-path-head" }, trimmed.slice(0, slash)),
    element("span", { class: "wz-path-tail" }, trimmed.slice(slash)),
  );
}
