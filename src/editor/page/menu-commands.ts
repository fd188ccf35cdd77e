// Answers the application menu's edit commands for the text that the editor holds. The web engine
// only knows the lines on the screen and can take back only what was typed.
import { redo, selectAll, undo } from "@codemirror/commands";
import { openView } from "./current-editor";

declare global {
  interface DocumentEventMap {
    /** Sent by the desktop; the engine acts itself unless the page prevents the default. */
    "edit-command": CustomEvent<string>;
  }
}

const COMMANDS = new Map(Object.entries({ undo, redo, selectAll }));

document.addEventListener("edit-command", (event) => {
  const view = openView();
  const command = COMMANDS.get(event.detail);
  // The window itself may have lost the focus to the menu.
  if (!command || !view || document.activeElement !== view.contentDOM) return;
  event.preventDefault();
  command(view);
});
