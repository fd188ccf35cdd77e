// The notices about plugins, which go by themselves.
import { showNotice } from "../../frame/page/dialogs/toast";

export const showPluginNotice = (
  message: string,
  ariaLabel: string,
  action: Pick<NonNullable<Parameters<typeof showNotice>[1]>, "primaryLabel" | "onPrimary"> = {},
): HTMLElement => showNotice(message, { ariaLabel, ...action });
