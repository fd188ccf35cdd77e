// Hands text to the chat that a plugin brings.

import { showMessageDialog } from "../../frame/page/dialogs/dialog";
import { features } from "../../frame/page/features";
import { commandsFor, runCommand } from "../../frame/page/menus/commands";
import { t } from "../../i18n/page/i18n";

const CHAT_PLUGIN = "ollama-chat";

export async function sendTextToKiChat(text: string): Promise<void> {
  if (!text) return;
  // The plugin counts as present when the palette has a command for one of its panels; the first
  // one is taken.
  const panel = commandsFor("palette").find(({ id }) => id.startsWith(`panel:${CHAT_PLUGIN}:`));
  if (!panel) {
    await showMessageDialog({
      title: t("app.ed.aiInactiveTitle"),
      message: t("app.ed.aiInactiveBody"),
    });
    return;
  }
  // The panel's command is awaited before the prompt goes out, so the two can't overtake each
  // other.
  await runCommand(panel.id);
  features.pluginRuns.send(CHAT_PLUGIN, "prompt", { text });
}
