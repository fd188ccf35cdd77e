// Lets the user choose one entry of a list, for example a category.
import { t } from "../../i18n/page/i18n";
import { closeManagedDialogs, dialogButton, openSmallDialog } from "./dialog";
import { element } from "./element";
import { nextPromptTitleId } from "./prompt-dialog";

export interface PickerEntry {
  /** The answer when this entry is chosen. */
  relPath: string;
  label: string;
}

/** Completes with the chosen entry's `relPath`, or with null when the user cancels. */
export function showCategoryPickerModal(
  entries: readonly PickerEntry[],
  title: string = t("dialog.chooseCategory"),
  preselectRelPath: string | null = null,
): Promise<string | null> {
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const titleId = nextPromptTitleId();
  const list = element(
    "select",
    { class: "prompt-input", "aria-labelledby": titleId },
    ...entries.map(({ relPath, label }) => element("option", { value: relPath }, label)),
  );
  const preselected = entries.findIndex(({ relPath }) => relPath === preselectRelPath);
  if (entries.length > 0) list.selectedIndex = Math.max(preselected, 0);
  const cancel = dialogButton("cancel", t("common.cancel"));
  const next = dialogButton("ok", t("dialog.next"), "primary");

  const { answer, answered } = openSmallDialog<string | null>({
    content: [
      element("div", { class: "prompt-title", id: titleId }, title),
      list,
      element("div", { class: "prompt-actions" }, cancel, next),
    ],
    dismissed: null,
    initialFocus: list,
    primaryAction: next,
    enterActivatesPrimary: true,
  });
  cancel.addEventListener("click", () => answer(null));
  next.addEventListener("click", () => answer(list.value));
  return answered;
}
