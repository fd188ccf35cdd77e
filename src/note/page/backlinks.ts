// Shows which notes link to the open one: in the header, and in a rail beside the editor where a
// design has one.

import { Link2 } from "lucide-static";
import { vrelkaAPI } from "../../bridge/page/api";
import { watchSize } from "../../editor/page/component/resize";
import { element } from "../../frame/page/element";
import { textsRevision } from "../../frame/page/filesystem";
import { noteCountLabel } from "../../frame/page/format";
import { svgIcon } from "../../frame/page/icons";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { t } from "../../i18n/page/i18n";
import type { LinkingNote } from "../common/channels";

/** As the style sheet has it: the list shows one line, and the others to who comes to it. */
const LINE_HEIGHT = 22;

/** Writes nothing once `isCurrent` answers that the page shows another note. */
export async function renderIncomingLinks(
  relPath: string,
  currentTitle: string,
  isCurrent: () => boolean,
): Promise<void> {
  const banner = document.getElementById("incomingLinks");
  const rail = document.getElementById("noteRail");
  if (!banner && !rail) return;
  // Texts that can't be read leave both places empty; the note itself is not affected.
  const linking = await vrelkaAPI.texts
    .findLinkingNotes(textsRevision(), relPath, [currentTitle])
    .catch(() => []);
  if (!isCurrent()) return;
  banner?.replaceChildren(...(linking.length > 0 ? bannerContent(linking) : []));
  rail?.replaceChildren(...(linking.length > 0 ? railContent(linking) : []));
}

function bannerContent(linking: LinkingNote[]): HTMLElement[] {
  const icon = element("span", { class: "backlink-icon", "aria-hidden": "true" }, svgIcon(Link2));
  const count = t("app.dash.linkedFrom", { count: noteCountLabel(linking.length) });
  const links = linking.map((note) => link("incoming-link-item", note));
  const list = element("span", { class: "incoming-links-list" }, ...links);
  watchSize(list, () => list.classList.toggle("is-long", list.scrollHeight > LINE_HEIGHT * 1.5));
  return [element("span", { class: "incoming-links-label" }, icon, count), list];
}

function railContent(linking: LinkingNote[]): HTMLElement[] {
  const count = element("span", { class: "note-rail-widget-count" }, String(linking.length));
  const items = linking.map((note) => {
    const { category } = note;
    return element(
      "li",
      {},
      link("note-rail-backlink-item", note),
      ...(category ? [element("span", { class: "note-rail-backlink-cat" }, category)] : []),
    );
  });
  return [
    element("h2", { class: "note-rail-widget-title" }, t("app.dash.backlinksTitle"), " ", count),
    element("ul", { class: "note-rail-backlink-list" }, ...items),
  ];
}

function link(look: string, { relPath, title, category, snippet }: LinkingNote): HTMLElement {
  const anchor = element(
    "a",
    {
      class: look,
      href: noteRoute(relPath),
      "data-relpath": relPath,
      title: [category, snippet].filter(Boolean).join(" — "),
    },
    title,
  );
  anchor.addEventListener("click", (event) => {
    event.preventDefault();
    void navigateTo(noteRoute(relPath));
  });
  return anchor;
}
