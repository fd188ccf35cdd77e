// Shows a status tile in the figures of the start page, in the form that its design has for it.
import { escapeHtml } from "../../editor/common/escape-html";
import { element } from "../../frame/page/element";
import { makeKeyboardActivatable } from "../../frame/page/keyboard-activation";
import { D4_ICONS, renderDashboardIcon } from "../common/dashboard-icons";

/**
 * Puts a tile with a state, such as that of the backups, among the figures of whichever design is
 * on the page, and keeps it up to date. placeStatusTile takes the first host it finds, lets the
 * builder of that design make a complete new tile, and adds the id, the tone and the click itself.
 * The id is the only memory between calls: through it the tile shown before is found, and then
 * left alone, replaced or, if there is none, inserted. Calling again with new data is therefore
 * all that an update needs.
 */
export interface DashboardStatusTile {
  key: "backup" | "tasks";
  title: string;
  value: string;
  sub: string;
  tone: "ok" | "warn" | "muted";
  run: () => void;
}

/** Where a design has its figures, and how a tile looks there. */
const HOSTS: [selector: string, build: (tile: DashboardStatusTile) => HTMLElement][] = [
  [".dashboard-wrap .stats-widget", classicTile],
  [".d4-dash-kpi-grid", design4Tile],
  [".d2-dash-stats", design2Tile],
];

/**
 * Null as long as the tile is not in the document, so a tile that has been built but not yet
 * placed is not found.
 */
export const statusTileElement = (key: DashboardStatusTile["key"]): HTMLElement | null =>
  document.getElementById(`dashStatus-${key}`);

/** Does nothing where no figures are shown. The backups stand before the tasks. */
export function placeStatusTile(tile: DashboardStatusTile): void {
  for (const [selector, build] of HOSTS) {
    const host = document.querySelector(selector);
    if (!host) continue;
    const made = build(tile);
    // Id and tone have to be set before the comparison below, or a tile would never equal the one
    // on the page.
    made.id = `dashStatus-${tile.key}`;
    made.classList.add(`is-${tile.tone}`);
    // Listeners take no part in isEqualNode, so a tile that looks the same keeps the run it was
    // placed with.
    made.addEventListener("click", tile.run);
    const shown = statusTileElement(tile.key);
    // An unchanged tile may be under the pointer, and a changed one may have the focus.
    if (shown?.isEqualNode(made)) return;
    // Read before the exchange, because an element loses the focus when it leaves the document.
    const hadFocus = shown !== null && shown === document.activeElement;
    if (shown) shown.replaceWith(made);
    else host.insertBefore(made, tile.key === "backup" ? statusTileElement("tasks") : null);
    if (hadFocus) made.focus({ preventScroll: true });
    return;
  }
}

function classicTile({ key, title, value, sub }: DashboardStatusTile): HTMLElement {
  const tile = element("button", { type: "button", class: "stat-chip stat-chip-status" });
  // The texts go into markup and must be escaped one by one; the icon is markup already and goes
  // in as it is.
  tile.innerHTML = [
    `<span class="stat-num">${escapeHtml(value)}</span>`,
    `<span class="stat-label">${renderDashboardIcon(key)}${escapeHtml(title)}</span>`,
    `<span class="stat-chip-sub">${escapeHtml(sub)}</span>`,
  ].join("");
  return tile;
}

function design4Tile({ key, title, value, sub, tone }: DashboardStatusTile): HTMLElement {
  // A div, unlike the buttons of the other two designs, hence the call below that makes it usable
  // by keyboard.
  const tile = element("div", { class: "d4-kpi-card interactive d4-kpi-status" });
  // Matters for the backups only; the icon box of the tasks has the same class in every tone.
  const careTone = tone === "warn" ? "care warning" : "care";
  const valueTone = { ok: " green", warn: " warning", muted: "" }[tone];
  const icon = key === "backup" ? D4_ICONS.shieldCheck : D4_ICONS.document;
  tile.innerHTML = [
    `<div class="d4-kpi-top"><span>${escapeHtml(title)}</span>`,
    `<span class="d4-kpi-icon-box ${key === "backup" ? careTone : "notes"}">${icon}</span></div>`,
    `<div class="d4-kpi-value${valueTone}">${escapeHtml(value)}</div>`,
    `<div class="d4-kpi-sub">${escapeHtml(sub)}</div>`,
  ].join("");
  makeKeyboardActivatable(tile, { label: `${title}: ${value}, ${sub}` });
  return tile;
}

function design2Tile({ key, title, value, sub }: DashboardStatusTile): HTMLElement {
  const tile = element("button", { type: "button", class: "d2-dash-stat-link" });
  const bold = (text: string) => element("b", {}, text);
  // The backups show title and sub here and leave out the value. Both forms append text nodes, so
  // nothing needs escaping.
  if (key === "backup") tile.append(`${title} `, bold(sub));
  else tile.append(bold(value), ` ${title} `, element("span", { class: "d2-dash-stat-sub" }, sub));
  return tile;
}
