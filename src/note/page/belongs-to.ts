// A link that the user sets by hand: the other note that this one belongs to.
import { Link2 } from "lucide-static";
import { claimFocus } from "../../frame/page/attention";
import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { showCategoryPickerModal } from "../../frame/page/dialogs/prompt-dialog";
import { element } from "../../frame/page/element";
import { findNode, flattenNotes } from "../../frame/page/filesystem";
import { svgIcon } from "../../frame/page/icons";
import { noteRoute } from "../../frame/page/routes/route";
import { navigateTo } from "../../frame/page/routes/router";
import { state } from "../../frame/page/state";
import { t } from "../../i18n/page/i18n";
import { noteTitle } from "../../wiki/common/notes";
import { tryWriteFrontMatter } from "./front-matter-writes";
import type { HeaderPart, ShownNote } from "./shown-note";

/** `onStored` runs after every change that is on disk. */
export function belongsToRow(note: ShownNote, onStored: () => void): HeaderPart {
  // The row itself stays in the page; `show` only exchanges what is in it.
  const row = element("div", { id: "backlinkRow", class: "backlink-row" });
  // Takes the path of the other note, or null to remove the link. If the write fails, the row
  // stays as it is and `onStored` is not called.
  const store = async (backlinkTo: string | null) => {
    // Claimed before the write and asked after it. `show` replaces the button that was pressed, so
    // the focus has to be set on the new one, but only if the claim still holds.
    const mayTakeFocus = claimFocus();
    if (!(await tryWriteFrontMatter(note, { backlinkTo }))) return;
    show();
    if (mayTakeFocus()) row.querySelector("button")?.focus();
    onStored();
  };
  // Reads the front matter anew each time and draws one of three states: a button to add a link,
  // the link to the other note, or a notice that its target is missing.
  const show = () => {
    const { backlinkTo } = note.frontmatter;
    if (!backlinkTo) {
      row.replaceChildren(
        addButton(async () => {
          const chosen = await chooseNote(note.relPath);
          // Without a choice nothing is written.
          if (chosen) await store(chosen);
        }),
      );
      return;
    }
    // Front matter may hold something other than text, such as a number, hence the conversion. A
    // path that leads to no note, or to an entry of another type, still gets the remove button, so
    // the user can clear it.
    const target = findNode(state.tree, String(backlinkTo));
    row.replaceChildren(
      element("span", { class: "backlink-icon", "aria-hidden": "true" }, svgIcon(Link2)),
      ...(target?.type === "note" ? linkTo(target) : missingTarget()),
      removeButton(() => store(null)),
    );
  };
  return { element: row, show };
}

async function chooseNote(relPath: string): Promise<string | null> {
  // A note can't belong to itself, so it is not on offer. If no other is left, a message takes the
  // place of an empty picker, and the answer is null as well.
  const others = flattenNotes(state.tree).filter((note) => note.relPath !== relPath);
  if (others.length === 0) {
    await showMessageDialog({
      title: t("app.ed.noOtherNoteTitle"),
      message: t("app.ed.noOtherNoteBody"),
    });
    return null;
  }
  const options = others.map((note) => ({ relPath: note.relPath, label: noteTitle(note) }));
  return showCategoryPickerModal(options, t("app.ed.linkWith"));
}

function linkTo(target: Parameters<typeof noteTitle>[0]): HTMLElement[] {
  const route = noteRoute(target.relPath);
  const link = element(
    "a",
    { id: "backlinkTarget", class: "backlink-target", href: route },
    noteTitle(target),
  );
  // The address is a real one, but a click is handed to the router instead of the browser.
  link.addEventListener("click", (event) => {
    event.preventDefault();
    void navigateTo(route);
  });
  return [element("span", { class: "backlink-label" }, t("app.ui.belongsTo")), link];
}

function missingTarget(): HTMLElement[] {
  const look = "backlink-label backlink-missing";
  return [element("span", { class: look }, t("app.ed.belongsToMissing"))];
}

function addButton(add: () => Promise<void>): HTMLElement {
  const button = element(
    "button",
    { type: "button", id: "btnAddBacklink", class: "backlink-add" },
    t("app.ed.addBacklink"),
  );
  button.addEventListener("click", () => void add());
  return button;
}

function removeButton(remove: () => Promise<void>): HTMLElement {
  // The button shows only a cross, so the same name serves as tooltip and as label for screen
  // readers.
  const name = t("app.ed.removeBacklink");
  const button = element(
    "button",
    {
      type: "button",
      id: "btnRemoveBacklink",
      class: "backlink-remove",
      title: name,
      "aria-label": name,
    },
    "✕",
  );
  button.addEventListener("click", () => void remove());
  return button;
}
