// What the page's menus and keys ask of the editor's own code, for the text that it holds.
import { redo, selectAll, undo } from "@codemirror/commands";
import { openSearchPanel } from "@codemirror/search";
import { clearSearch, hasSearchQuery, jumpToMatch } from "./component/search-panel";
import { takeDown } from "./current-editor";
import { edit } from "./editing-commands";
import { clearPreviewSearch } from "./live-preview";
import { offerActions, openView } from "./open-view";

declare global {
  interface DocumentEventMap {
    /** Sent by the desktop; the engine acts itself unless the page prevents the default. */
    "edit-command": CustomEvent<string>;
  }
}

const COMMANDS = new Map(Object.entries({ undo, redo, selectAll }));

// The web engine only knows the lines on the screen and can take back only what was typed.
document.addEventListener("edit-command", (event) => {
  const command = COMMANDS.get(event.detail);
  // The window itself may have lost the focus to the menu.
  if (!command || !openView || document.activeElement !== openView.contentDOM) return;
  event.preventDefault();
  command(openView);
});

offerActions({
  takeDown,
  openDocumentSearch: () => openView !== null && openSearchPanel(openView),
  clearSearchInEditor() {
    const isSearching = openView !== null && hasSearchQuery(openView);
    if (openView) clearSearch(openView);
    return clearPreviewSearch() || isSearching;
  },
  jumpToMatchInEditor(query) {
    if (openView) jumpToMatch(openView, query);
  },
});

export function selectAllInEditor(): void {
  edit(selectAll);
}

export function undoInEditor(): void {
  edit(undo);
}

export function redoInEditor(): void {
  edit(redo);
}
