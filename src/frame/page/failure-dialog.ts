// Tells the user why an action failed.
import { showMessageDialog } from "./dialog";
import { readableIpcErrorMessage } from "./entry-mutation";

/** `fallback` stands in for an error without a message. */
export const showFailure = (title: string, error: unknown, fallback = ""): Promise<void> =>
  showMessageDialog({ title, message: readableIpcErrorMessage(error) || fallback });
