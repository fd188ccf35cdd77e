// The markup of the wiki switcher's two menus.
import { escapeHtml } from "../../basics/common/escape-html";
import { t } from "../../i18n/page/i18n";
import type { KnownWikiView } from "../../wiki/common/known-wiki-records";

/**
 * Turns the list of known wikis into the HTML of two menus, one for switching and one for
 * removing. `buildWikiSwitcherEntries` first settles name, hint and reachability, and both menus
 * render its entries with the same function. What a button does is carried in `data-wiki-action`
 * and `data-wiki-path`, which the click handler of the menu reads. Names, paths and hints are
 * escaped on the way into the markup.
 */
export interface WikiSwitcherEntry {
  path: string;
  name: string;
  isCurrent: boolean;
  reachable: boolean;
  /** Why the wiki can't be opened, or the folder that tells wikis of one name apart. */
  hint: string;
}

export function buildWikiSwitcherEntries(projects: readonly KnownWikiView[]): WikiSwitcherEntry[] {
  return projects.map(({ path, name, isCurrent, status }) => {
    // The wiki finds itself too, so only a second match makes the name ambiguous.
    const isAmbiguous = projects.filter((other) => other.name === name).length > 1;
    const hints = {
      missing: t("app.wiki.hintMissing"),
      invalid: t("app.wiki.hintInvalid"),
      ok: isAmbiguous ? folderName(path) : "",
    };
    const reachable = status === "ok";
    // A wiki without a name goes by its folder: "/ohne/Namen" becomes "Namen".
    return { path, name: name || folderName(path), isCurrent, reachable, hint: hints[status] };
  });
}

export function buildWikiSwitcherMenuHtml(projects: readonly KnownWikiView[]): string {
  const entries = buildWikiSwitcherEntries(projects);
  // With only the open wiki, or none, there is nothing to remove and the last item is left out.
  const hasOthers = entries.some(({ isCurrent }) => !isCurrent);
  return [
    headingHtml(t("app.wiki.switchMenuLabel")),
    ...entries.map((entry) => entryHtml(entry, "switch")),
    entries.length > 0 ? "<hr>" : "",
    actionHtml("open", t("app.wiki.openOther")),
    hasOthers ? actionHtml("forget-menu", t("app.wiki.forgetMenuItem")) : "",
  ].join("");
}

/** The open wiki always stays in the list. */
export function buildWikiForgetMenuHtml(projects: readonly KnownWikiView[]): string {
  // Filtered only after the entries are built, so that a wiki that shares its name with the open
  // one still gets its folder as a hint.
  const others = buildWikiSwitcherEntries(projects).filter(({ isCurrent }) => !isCurrent);
  return [
    headingHtml(t("app.wiki.forgetMenuLabel")),
    ...others.map((entry) => entryHtml(entry, "forget")),
  ].join("");
}

function entryHtml(entry: WikiSwitcherEntry, action: "switch" | "forget"): string {
  const { isCurrent, reachable } = entry;
  const path = escapeHtml(entry.path);
  // Conditions that don't hold leave `false` here, which is filtered out before joining. An
  // unreachable wiki is only marked and can still be clicked.
  const looks = ["wiki-switcher-item", isCurrent && "is-current", !reachable && "is-unreachable"];
  return [
    `<button type="button" class="${looks.filter(Boolean).join(" ")}" data-wiki-action="${action}"`,
    ` data-wiki-path="${path}" title="${path}"${isCurrent ? ' aria-current="true"' : ""}>`,
    `<span class="wiki-switcher-check" aria-hidden="true">${isCurrent ? "✓" : ""}</span>`,
    `<span class="wiki-switcher-name">${escapeHtml(entry.name)}</span>`,
    entry.hint && `<span class="wiki-switcher-hint">${escapeHtml(entry.hint)}</span>`,
    "</button>",
  ].join("");
}

/**
 * Hidden from screen readers, as the menu itself carries the same text as its label.
 */
const headingHtml = (text: string): string =>
  `<div class="context-menu-label" aria-hidden="true">${escapeHtml(text)}</div>`;

const actionHtml = (action: string, text: string): string =>
  `<button type="button" data-wiki-action="${action}">${escapeHtml(text)}</button>`;

/**
 * Splits at both kinds of slash and drops empty parts, so "D:\Archiv\Arbeit\" gives "Arbeit". A
 * path of slashes alone has no part left and is returned whole.
 */
const folderName = (path: string): string =>
  path
    .split(/[\\/]+/)
    .filter(Boolean)
    .at(-1) ?? path;
