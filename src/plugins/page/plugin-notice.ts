// The notices about plugins, which go by themselves.
import {
  showUpdateToast,
  type ToastOptions,
  TRANSIENT_TOAST_VISIBLE_MS,
} from "../../frame/page/dialogs/toast";
import { restoreUpdateToastAfterTransientToast } from "../../frame/page/dialogs/update-toast";
import { t } from "../../i18n/page/i18n";

export function showPluginNotice(
  message: string,
  ariaLabel: string,
  action: Pick<ToastOptions, "primaryLabel" | "onPrimary"> = {},
): HTMLElement {
  return showUpdateToast({
    message,
    ariaMode: "status",
    ariaLabel,
    dismissLabel: t("app.update.close"),
    autoHideMs: TRANSIENT_TOAST_VISIBLE_MS,
    onClosed: restoreUpdateToastAfterTransientToast,
    ...action,
  });
}
