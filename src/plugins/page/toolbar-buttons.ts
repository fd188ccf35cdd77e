// The buttons that two of the application's own plugins have in the toolbar of the open note.
import { LayoutGrid, SquareCheckBig } from "lucide-static";
import { element } from "../../frame/page/element";
import { features } from "../../frame/page/features";
import { svgIcon } from "../../frame/page/icons";
import { runCommand } from "../../frame/page/menus/commands";
import { type MessageKey, t } from "../../i18n/page/i18n";
import { BUILDING_BLOCKS } from "./plugin-commands";
import { pluginCommands } from "./plugin-lists";

interface PluginButton {
  id: string;
  isOffered(command: { pluginId: string; id: string }): boolean;
  icon: string;
  title: MessageKey;
  name: MessageKey;
  opensDialog?: true;
  run(button: HTMLElement): void;
}

/** In their order behind the button for pictures. */
const BUTTONS: PluginButton[] = [
  {
    id: "btnEditorBausteine",
    isOffered: ({ pluginId }) => pluginId === BUILDING_BLOCKS,
    icon: LayoutGrid,
    title: "editor.pluginBlocksTitle",
    name: "editor.pluginBlocksAria",
    opensDialog: true,
    run: (button) => features.note.showBausteinePicker(button),
  },
  {
    id: "btnEditorTask",
    isOffered: ({ pluginId, id }) => pluginId === "aufgaben-kalender" && id === "new-task",
    icon: SquareCheckBig,
    title: "editor.pluginTaskTitle",
    name: "editor.pluginTaskAria",
    run: () => void runCommand("plugin:aufgaben-kalender:new-task"),
  },
];

/** After every change of the plugins, and whenever the toolbar was built anew. */
export function updateEditorPluginToolbar(): void {
  let anchor = document.getElementById("btnInsertImage");
  const offered = pluginCommands.filter(({ where }) => where.includes("editor-toolbar"));
  for (const entry of BUTTONS) {
    const shown = document.getElementById(entry.id);
    if (!offered.some(entry.isOffered)) {
      shown?.remove();
    } else if (anchor) {
      const button = shown ?? buildButton(entry);
      if (!shown) anchor.after(button);
      anchor = button;
    }
  }
}

function buildButton({ id, icon, title, name, opensDialog, run }: PluginButton): HTMLElement {
  const button = element(
    "button",
    {
      type: "button",
      id,
      class: "toolbar-btn",
      // The first that a narrow bar has no room for.
      "data-rare": "0",
      title: t(title),
      "aria-label": t(name),
      "data-i18n-title": title,
      "data-i18n-aria": name,
      "aria-haspopup": opensDialog && "dialog",
      "aria-expanded": opensDialog && "false",
    },
    svgIcon(icon),
  );
  button.addEventListener("click", (event) => {
    event.stopPropagation();
    run(button);
  });
  return button;
}
