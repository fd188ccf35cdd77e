// The changes of a plan, one below the other, each with a box to tick. What comes from the plugin or from
// notes is only ever text here.
import { nameOf } from "../../basics/common/paths";
import { letKeysScroll } from "../../editor/page/component/resize";
import { element } from "../../frame/page/element";
import { focusElement, focusedElement } from "../../frame/page/focus";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { withoutEnding } from "../../wiki/common/notes";
import type {
  ComparedLine,
  PlanActionType,
  PlanDialogItem,
  PlanWarning,
  ShownChanges,
} from "../common/records";
import { withSeenTurns } from "../common/shown-text";
import { describeLocation } from "./applied-plans";

/** So many lines can be taken in at a glance. Of a larger plan the user opens what is of interest. */
const LINES_SEEN_AT_ONCE = 60;

/**
 * As a Record over PlanActionType it must have a label for each type: a new type without one does
 * not compile.
 */
const ACTION_LABELS: Readonly<Record<PlanActionType, MessageKey>> = {
  append: "app.plugUi.pp.append",
  edit: "app.plugUi.pp.edit",
  replace: "app.plugUi.pp.replace",
  "create-category": "app.plugUi.pp.createCategory",
  move: "app.plugUi.pp.move",
  delete: "app.plugUi.pp.delete",
  rename: "app.plugUi.pp.rename",
  pin: "app.plugUi.pp.pin",
  unpin: "app.plugUi.pp.unpin",
  archive: "app.plugUi.pp.archive",
  unarchive: "app.plugUi.pp.unarchive",
  "save-template": "app.plugUi.pp.saveTemplate",
};

interface Row {
  item: PlanDialogItem;
  /**
   * Its `checked` and `disabled` are the only record of the user's choice. Counts, approvals and
   * the boxes of groups are all worked out from them.
   */
  box: HTMLInputElement;
  /** For links: the rows whose new titles they follow. */
  renames: Row[];
}

/** Answers the lines of an item behind the first `start`. */
export type LoadMore = (index: number, start: number) => Promise<ShownChanges>;

/**
 * Makes one row per item, ties links to the renames they follow, and draws the other rows as a
 * list. Rows of links appear in the group below their first rename. The returned functions read
 * the boxes at the time of the call, so they fit whatever is ticked then.
 */
export function drawPlan(given: readonly PlanDialogItem[], load: LoadMore) {
  // A converted copy; what the caller passed in stays unchanged. Numbers such as `index` come
  // through as they are, so approvals still match the plan.
  const items = legible(given);
  const loadMore: LoadMore = async (...place) => legible(await load(...place));
  const rows = items.map((item): Row => {
    const box = element("input", { type: "checkbox" });
    // An item that says nothing about it starts ticked.
    box.checked = item.defaultChecked ?? true;
    return { item, box, renames: [] };
  });
  // Needs a pass of its own, after all rows exist, because links can stand before the renames they
  // follow.
  for (const row of rows) {
    const { linksOf } = row.item;
    if (linksOf) row.renames = rows.filter(({ item }) => linksOf.includes(item.index));
  }
  const actions = rows.filter(({ item }) => !item.linksOf);
  const groups = new Map<Row, LinkGroup>();
  for (const rename of actions) {
    // Links that follow several renames are drawn only under the first of them in row order. Their
    // box is a single element and can't stand in two places.
    const links = rows.filter(({ renames }) => renames[0] === rename);
    if (links.length > 0) groups.set(rename, drawLinkGroup(links, loadMore));
  }

  // Lines of links are left out, as their changes start closed anyway. Two items with 40 and 20
  // lines make 60 and are all open; one line more and all start closed. A single item is open at
  // any length.
  const lineCount = actions.reduce(
    (sum, { item }) => sum + (item.diff?.shown?.lines.length ?? 0),
    0,
  );
  const isShort = actions.length === 1 || lineCount <= LINES_SEEN_AT_ONCE;
  const list = element(
    "div",
    { class: "dialog-body plan-items" },
    ...actions.map((row) => {
      const group = groups.get(row);
      return element(
        "div",
        { class: "plan-item" },
        ...drawRow(row, isShort, loadMore),
        ...(group ? [group.element] : []),
      );
    }),
  );
  // A group's box passes its tick on to its links, except disabled ones, which stay unticked. A
  // rename's box enables or disables the links that follow it. After either, or after a tick at a
  // single link, the groups' boxes are worked out anew.
  list.addEventListener("change", ({ target }) => {
    for (const { box, links } of groups.values()) {
      if (box !== target) continue;
      for (const link of links) link.box.checked = box.checked && !link.box.disabled;
    }
    const rename = actions.find(({ box }) => box === target);
    if (rename) followRename(rename, rows);
    showGroups();
  });
  const showGroups = () => {
    for (const group of groups.values()) showTicks(group);
  };

  // A disabled box never counts as approved, even if it is ticked.
  const approvedRows = () => rows.filter(({ box }) => box.checked && !box.disabled);
  return {
    element: list,
    /** The `index` of each item that is ticked. */
    approved: () => approvedRows().map(({ item }) => item.index),
    count: () => ({
      approved: approvedRows().length,
      open: rows.filter(({ box }) => !box.disabled).length,
    }),
    /** Ticks everything, or nothing when everything is ticked. */
    toggleAll(): void {
      // Links that are disabled at this moment are not in `open`. They get their ticks from
      // followRename afterwards, once the renames they need are ticked; when everything is
      // cleared, the same call disables them.
      const open = rows.filter(({ box }) => !box.disabled);
      const ticksAll = open.some(({ box }) => !box.checked);
      for (const { box } of open) box.checked = ticksAll;
      for (const row of actions) followRename(row, rows);
      showGroups();
    },
  };
}

/** With all their texts as they are: none reads as something else. */
const legible = <Shown>(shown: Shown): Shown =>
  JSON.parse(JSON.stringify(shown), (_name, value) =>
    typeof value === "string" ? withSeenTurns(value) : value,
  );

/** Links can't lead to names that no note gets. */
function followRename(rename: Row, rows: readonly Row[]): void {
  // Links that follow A and B stay available while one of the two is ticked. Unticking A then
  // leaves their own tick as it is, unticking B as well clears and disables them. Ticking a rename
  // ticks its links again, even those the user had unticked before.
  for (const { box, renames } of rows) {
    if (!renames.includes(rename)) continue;
    const isNeeded = renames.some((one) => one.box.checked);
    box.checked = isNeeded && (box.checked || rename.box.checked);
    box.disabled = !isNeeded;
  }
}

function drawRow({ item, box }: Row, isOpen: boolean, loadMore: LoadMore): HTMLElement[] {
  const { title, path, summary, type, warnings } = item;
  // The label encloses the box, so a press on the name or the action ticks it too.
  const label = element(
    "label",
    { class: "plan-item-head" },
    box,
    drawName(title, path),
    element("span", { class: "plan-item-action" }, t(ACTION_LABELS[type])),
  );
  const change = describeChange(item);
  return [
    label,
    element("p", {}, change ? `${summary} · ${change}` : summary),
    ...warnings.map((warning) =>
      element("p", { class: "plan-item-warning" }, warningText(warning)),
    ),
    ...drawChanges(item, isOpen, loadMore),
  ];
}

/**
 * Without a title the path takes its place in bold and is not repeated behind it.
 */
function drawName(title: string, path: string): HTMLElement {
  const name = element("span", { class: "plan-item-name" }, element("b", {}, title || path));
  if (title) name.append(element("span", { class: "plan-item-path" }, path));
  return name;
}

/** Where an entry goes, or how much of a text changes. */
function describeChange({ type, path, newPath = "", title, diff }: PlanDialogItem): string {
  // Moves and renames are handled before the diff is looked at, so they show places or names and
  // no counts, even if a diff is present.
  if (type === "move") return `${describeLocation(path)} → ${describeLocation(newPath)}`;
  if (type === "rename") {
    const newName = withoutEnding(nameOf(newPath));
    return `${title} → ${newName}`;
  }
  if (!diff?.shown) return "";
  const { removedCount: removed, addedCount: added } = diff;
  return t("app.plugUi.pp.counts", { removed, added });
}

function warningText(warning: PlanWarning): string {
  if (warning === "almost-all") return t("app.plugUi.pp.almostAll");
  return `⚠️ ${warning.message}`;
}

// The changed places of a text

function drawChanges(
  { index, diff }: PlanDialogItem,
  isOpen: boolean,
  loadMore: LoadMore,
): HTMLElement[] {
  const shown = diff?.shown;
  if (!shown) return [];
  const lines = element("pre", { tabindex: -1 });
  letKeysScroll([lines]);
  const more = element("button", { type: "button", class: "plan-item-more" });
  // How many lines are drawn so far, gaps included, and thus where the next load begins. After 20
  // lines at first and 15 more, the next request starts at 35.
  let count = 0;
  const show = (changes: ShownChanges) => {
    count += changes.lines.length;
    lines.append(...changes.lines.map(drawLine));
    more.hidden = changes.placesLeft === 0;
    more.textContent =
      changes.placesLeft === 1
        ? t("app.plugUi.pp.moreOne")
        : t("app.plugUi.pp.moreMany", { count: changes.placesLeft });
  };
  const showMore = async () => {
    // Has to be read before the button is disabled, since a disabled button can lose the focus.
    const isPressed = focusedElement() === more;
    more.disabled = true;
    // A failed load is passed over: `count` stays the same and the button comes back, so the next
    // press asks for the same lines again.
    await loadMore(index, count).then(show, () => {});
    more.disabled = false;
    // Its keys go on in the text.
    const isStillThere = isPressed && (focusedElement() ?? more) === more;
    // Only if the button has gone because no places are left. Otherwise the focus would be on an
    // element that is no longer seen.
    if (isStillThere && more.hidden) focusElement(lines);
  };
  more.addEventListener("click", showMore);
  const { places } = shown;
  const label = places > 1 ? t("app.plugUi.pp.showPlaces", { count: places }) : "";
  const summary = element("summary", {}, label || t("app.plugUi.pp.showLines"));
  const details = element(
    "details",
    { class: "plan-item-lines", open: isOpen },
    summary,
    lines,
    more,
  );
  // Runs at each toggle, on closing as well as on opening, so it must do nothing once lines are
  // there or while a load is running. If the item came without any lines, the first ones are
  // fetched at once; should that fail, the next toggle tries again.
  const fill = () => {
    if (count > 0 || more.disabled) return;
    show(shown);
    if (count === 0) void showMore();
  };
  if (isOpen) fill();
  details.addEventListener("toggle", fill);
  return [details];
}

/**
 * Each sign takes two characters, so the texts of all three kinds start in the same column.
 */
const LINES = {
  same: ["span", "  "],
  removed: ["del", "− "],
  added: ["ins", "+ "],
} as const;

function drawLine({ kind, text }: ComparedLine): HTMLElement {
  // Gaps have no text and no entry in LINES, so they must be dealt with before the lookup.
  if (kind === "gap") return element("span", { class: "plan-item-gap" });
  const [tag, sign] = LINES[kind];
  return element(tag, {}, sign + text);
}

// Links that follow a new title

interface LinkGroup {
  element: HTMLElement;
  /** Stands for those of all its notes. */
  box: HTMLInputElement;
  /**
   * The same row objects as in the whole list, so a tick set here counts for the approval without
   * being copied.
   */
  links: Row[];
}

function drawLinkGroup(links: Row[], loadMore: LoadMore): LinkGroup {
  const label =
    links.length === 1
      ? t("app.plugUi.pp.linksOne")
      : t("app.plugUi.pp.linksMany", { count: links.length });
  const box = element("input", { type: "checkbox", "aria-label": label });
  const details = element("details", {}, element("summary", {}, label));
  // The links are drawn at the first opening. Their boxes exist before that, so ticks work in a
  // group that was never opened. Without `once` each further toggle would append the rows and
  // their changes again.
  const fill = () => details.append(...links.map((link) => drawLink(link, loadMore)));
  details.addEventListener("toggle", fill, { once: true });
  const group = { element: element("div", { class: "plan-links" }, box, details), box, links };
  showTicks(group);
  return group;
}

function drawLink({ item, box }: Row, loadMore: LoadMore): HTMLElement {
  return element(
    "div",
    { class: "plan-link" },
    element("label", { class: "plan-item-head" }, box, drawName(item.title, item.path)),
    ...drawChanges(item, false, loadMore),
  );
}

/**
 * Of three links with one disabled, two count: both ticked gives a tick, one gives the state in
 * between, none an empty box. If all links are disabled, the group's box is too.
 */
function showTicks({ box, links }: LinkGroup): void {
  const open = links.filter((link) => !link.box.disabled);
  const ticked = open.filter((link) => link.box.checked);
  box.disabled = open.length === 0;
  box.checked = ticked.length > 0 && ticked.length === open.length;
  box.indeterminate = ticked.length > 0 && ticked.length < open.length;
}
