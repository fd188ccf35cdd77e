// While plugins may write nothing, those that come with the application offer the switch right where it
// is missing, and what the user has filled in goes on from there.
import { vrelkaAPI } from "../../bridge/page/api";
import { showConfirmDialog } from "../../frame/page/dialogs/dialog";
import { t } from "../../i18n/page/i18n";
import type { PluginInvokeResult } from "../common/records";
import { pluginBuiltinIds, pluginDisplayName } from "./plugin-lists";
import type { LendFocus } from "./proposal-queue";

/** Another plugin could ask until somebody gives in. */
export const mayOfferWriting = (id: string, answer: PluginInvokeResult): boolean =>
  !answer.ok && answer.error.code === "WRITE_DISABLED" && pluginBuiltinIds.has(id);

/** Answers whether plugins may write now. */
export async function offerWriting(id: string, lendFocus: LendFocus): Promise<boolean> {
  const giveFocusBack = await lendFocus();
  const isWanted = await showConfirmDialog({
    title: t("app.plug.writeOffTitle"),
    message: t("app.plug.writeOff", { name: pluginDisplayName(id) }),
    confirmLabel: t("app.plug.writeOn"),
  });
  if (isWanted) await vrelkaAPI.pluginsApi.setWriteAccess(true);
  giveFocusBack();
  return isWanted;
}
