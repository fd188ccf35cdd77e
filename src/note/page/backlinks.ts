// Shows which notes link to the open one: in the header, and in a rail beside the editor where a
// design has one.

import { Link2 } from "lucide-static";
import { inTurns } from "../../editor/common/steps";
import {
  backlinkSnippet,
  findNotesLinkingToTitle,
  readLinksInSteps,
} from "../../editor/common/wikilink-refs";
import { element } from "../../frame/page/element";
import { getSearchDocuments } from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { svgIcon } from "../../frame/page/icons";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { t } from "../../i18n/page/i18n";
import type { SearchDocument } from "../../wiki/common/records";

/** Writes nothing once `isCurrent` answers that the page shows another note. */
export async function renderIncomingLinks(
  relPath: string,
  currentTitle: string,
  isCurrent: () => boolean,
): Promise<void> {
  const banner = document.getElementById("incomingLinks");
  const rail = document.getElementById("noteRail");
  if (!banner && !rail) return;
  // Documents that can't be read leave both places empty; the note itself is not affected.
  const documents = await getSearchDocuments().catch(() => []);
  await inTurns(readLinksInSteps(documents));
  if (!isCurrent()) return;
  const linking = findNotesLinkingToTitle(documents, relPath, currentTitle);
  banner?.replaceChildren(...(linking.length > 0 ? bannerContent(linking, currentTitle) : []));
  rail?.replaceChildren(...(linking.length > 0 ? railContent(linking, currentTitle) : []));
}

/** The folder of a note, or what its front matter says where it lies in none. */
export function backlinkCategory(document: SearchDocument): string {
  const { categoryPath, mainCategory, subCategory } = document;
  return categoryPath || [mainCategory, subCategory].filter(Boolean).join(" / ");
}

export function backlinkTooltip(document: SearchDocument, currentTitle: string): string {
  const parts = [backlinkCategory(document), backlinkSnippet(document.body, currentTitle)];
  return parts.filter(Boolean).join(" — ");
}

function bannerContent(linking: SearchDocument[], currentTitle: string): HTMLElement[] {
  const icon = element("span", { class: "backlink-icon", "aria-hidden": "true" }, svgIcon(Link2));
  const count = t("app.dash.linkedFrom", { count: noteCountLabel(linking.length) });
  const links = linking.map((document) => link("incoming-link-item", document, currentTitle));
  return [
    element("span", { class: "incoming-links-label" }, icon, count),
    element("span", { class: "incoming-links-list" }, ...links),
  ];
}

function railContent(linking: SearchDocument[], currentTitle: string): HTMLElement[] {
  const count = element("span", { class: "note-rail-widget-count" }, String(linking.length));
  const items = linking.map((document) => {
    const category = backlinkCategory(document);
    return element(
      "li",
      {},
      link("note-rail-backlink-item", document, currentTitle),
      ...(category ? [element("span", { class: "note-rail-backlink-cat" }, category)] : []),
    );
  });
  return [
    element("h2", { class: "note-rail-widget-title" }, t("app.dash.backlinksTitle"), " ", count),
    element("ul", { class: "note-rail-backlink-list" }, ...items),
  ];
}

function link(look: string, document: SearchDocument, currentTitle: string): HTMLElement {
  const { relPath, title } = document;
  const anchor = element(
    "a",
    {
      class: look,
      href: noteRoute(relPath),
      "data-relpath": relPath,
      title: backlinkTooltip(document, currentTitle),
    },
    title,
  );
  anchor.addEventListener("click", (event) => {
    event.preventDefault();
    void navigateTo(noteRoute(relPath));
  });
  return anchor;
}
