// Archives the note, or brings it back.
import { Archive } from "lucide-static";
import { element } from "../../frame/page/element";
import { entryPathMutation } from "../../frame/page/entry-mutation";
import { svgIcon } from "../../frame/page/icons";
import { t } from "../../i18n/page/i18n";
import { isArchived } from "../../wiki/common/notes";
import { archiveNoteFlow, restoreNoteFlow } from "./archive-note";
import type { HeaderPart, ShownNote } from "./shown-note";

export function archiveButton(note: ShownNote): HeaderPart {
  const button = element(
    "button",
    { type: "button", id: "btnArchiveNote", class: "toolbar-btn", "data-rare": 1 },
    svgIcon(Archive),
  );
  button.addEventListener("click", async () => {
    // A change of an entry's path may still be under way. `relPath` and `frontmatter` are read
    // only after it, so the flow works with what the note holds by then, not at the click.
    await entryPathMutation;
    const { relPath, frontmatter } = note;
    void (isArchived(frontmatter) ? restoreNoteFlow(relPath) : archiveNoteFlow(relPath));
  });
  return {
    element: button,
    show() {
      // The class shows the present state, while the name says what a click will do: an archived
      // note has an active button named with `editor.restoreNote`.
      const archived = isArchived(note.frontmatter);
      const name = t(archived ? "editor.restoreNote" : "editor.archiveNote");
      button.classList.toggle("active", archived);
      button.title = name;
      button.setAttribute("aria-label", name);
    },
  };
}
