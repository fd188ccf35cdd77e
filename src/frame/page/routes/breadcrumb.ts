// The path of the shown view, and the hidden main heading that names the view to screen readers.
import { nameOf } from "../../../basics/common/paths";
import { t } from "../../../i18n/page/i18n";
import { element } from "../element";
import { els } from "../state";
import { getAncestorPaths, revealCategoryInSidebar } from "./active-nav";

/**
 * Setting textContent also removes the folder buttons that an earlier note left here.
 */
export function setBreadcrumb(text: string): void {
  els.breadcrumb.textContent = text;
  setViewHeading(text);
}

export function setNoteBreadcrumb(relPath: string, title: string): void {
  const folders = getAncestorPaths(relPath);
  // A note at the top level, such as "n.md", has no folders above it, so its title stands alone.
  if (folders.length === 0) {
    setBreadcrumb(title);
    return;
  }
  const names = folders.map(nameOf);
  // For "Main/Sub/n.md" the folders are "Main" and "Main/Sub". Each button brings its own " / "
  // along, so the last separator stands right before the title.
  els.breadcrumb.replaceChildren(
    ...folders.flatMap((folder, index) => {
      const name = names[index] ?? "";
      const attributes = {
        type: "button",
        class: "breadcrumb-link",
        "data-relpath": folder,
        title: t("nav.breadcrumbShow", { name }),
      };
      return [element("button", attributes, name), " / "];
    }),
    element("span", { class: "breadcrumb-current", "aria-current": "page" }, title),
  );
  setViewHeading([...names, title].join(" / "));
}

export function wireBreadcrumb(): void {
  // One listener on the container is enough, because the buttons are replaced with each note. A
  // click on a separator or the title finds no link and does nothing.
  els.breadcrumb.addEventListener("click", ({ target }) => {
    const link = (target as Element).closest<HTMLElement>(".breadcrumb-link");
    if (link) revealCategoryInSidebar(link.dataset.relpath ?? "");
  });
}

function setViewHeading(text: string): void {
  const heading = document.getElementById("viewHeading");
  if (heading) heading.textContent = text || "Vrelka-Wiki";
}
