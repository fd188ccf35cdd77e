// Questions and notices of the back end.
import type { MessageOptions } from "../../desktop/desktop";
import type { Shell } from "./shell";

export async function messageBoxThemed(
  shell: Shell,
  options: MessageOptions,
): Promise<{ response: number }> {
  return { response: await shell.desktop.showMessage(options) };
}
