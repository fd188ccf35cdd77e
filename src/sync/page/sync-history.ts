// The list of past syncs in the sync dialog, read anew each time it opens.
import { TriangleAlert } from "lucide-static";
import { vrelkaAPI } from "../../bridge/page/api";
import { element } from "../../frame/page/element";
import { formatRelativeTime } from "../../frame/page/format";
import { createDialogInlineIcon, svgIcon } from "../../frame/page/icons";
import { countLabel, t } from "../../i18n/page/i18n";
import type { SyncHistoryEntry } from "../common/records";

/** Answers what brings an open list up to date. */
export function wireSyncHistory(toggle: HTMLButtonElement, list: HTMLElement): () => Promise<void> {
  // Keeps three things in step: the list's visibility, the state told to screen readers and the
  // label. The icon is made anew on each call because replaceChildren removes everything the
  // button held.
  const show = (isOpen: boolean) => {
    list.hidden = !isOpen;
    toggle.setAttribute("aria-expanded", String(isOpen));
    const label = t(isOpen ? "app.sy.hideHistory" : "app.sy.showHistory");
    toggle.replaceChildren(createDialogInlineIcon("projects/list-checks"), label);
  };
  // A failed request counts as an empty history, so it ends in the same line of text as having no
  // entries. The old rows stay in place until the answer is there.
  const fill = async () => {
    const entries = await vrelkaAPI.syncApi.getHistory().catch(() => []);
    const rows = entries.map(historyRow);
    list.replaceChildren(...(rows.length > 0 ? rows : [element("p", {}, t("app.sy.noHistory"))]));
  };
  show(false);
  toggle.addEventListener("click", async () => {
    // The hidden flag of the list is the only record of whether it is open, so no second variable
    // can disagree with it.
    if (!list.hidden) return show(false);
    // Filled before it is shown, so that rows from the last opening don't appear first.
    await fill();
    show(true);
    // Conflicts above it can fill the dialog.
    toggle.scrollIntoView({ block: "start" });
  });
  return async () => {
    // A closed list is left alone, since the next click fills it anyway.
    if (!list.hidden) await fill();
  };
}

function historyRow(entry: SyncHistoryEntry): HTMLElement {
  const when = formatRelativeTime(entry.timestamp);
  if (!entry.success) {
    return row(
      "sync-history-row has-error",
      svgIcon(TriangleAlert),
      t("app.sy.failed", { when }),
      entry.error || t("app.ed.errorUnknown"),
    );
  }
  const files = countLabel(count(entry.filesCount), t("app.sy.fileOne"), t("app.sy.fileMany"));
  const warnings = count(entry.warnings);
  // One decimal place: 1234 ms becomes "1.2s". A dash stands for an entry without a numeric
  // duration.
  const duration =
    typeof entry.durationMs === "number" ? `${(entry.durationMs / 1000).toFixed(1)}s` : "–";
  const details =
    warnings > 0
      ? `${duration} · ${countLabel(warnings, t("app.sy.warnOne"), t("app.sy.warnMany"))}`
      : duration;
  return row("sync-history-row", "✓", `${files} · ${when}`, details);
}

function row(className: string, mark: Node | string, text: string, details: string): HTMLElement {
  return element(
    "div",
    { class: className },
    element("span", { class: "sync-history-mark" }, mark),
    element("span", {}, text),
    element("span", { class: "sync-row-note" }, details),
  );
}

/**
 * A missing or non-numeric value counts as 0. NaN and Infinity are of type number too, hence the
 * second check.
 */
function count(value: unknown): number {
  return typeof value === "number" && Number.isFinite(value) ? value : 0;
}
