// Hands text to the chat that a plugin brings.
import { commandsFor, runCommand } from "../../frame/page/commands";
import { showMessageDialog } from "../../frame/page/dialog";
import { features } from "../../frame/page/features";
import { t } from "../../i18n/page/i18n";

const CHAT_PLUGIN = "ollama-chat";

export async function sendTextToKiChat(text: string): Promise<void> {
  if (!text) return;
  const panel = commandsFor("palette").find(({ id }) => id.startsWith(`panel:${CHAT_PLUGIN}:`));
  if (!panel) {
    await showMessageDialog({
      title: t("app.ed.aiInactiveTitle"),
      message: t("app.ed.aiInactiveBody"),
    });
    return;
  }
  await runCommand(panel.id);
  features.plugins.sendToPlugin(CHAT_PLUGIN, "prompt", { text });
}
