// What can be done with a tag in the whole wiki: rename it, merge it into another one, delete it.
import { currentSlug } from "../../frame/page/current-route";
import { showMessageDialog } from "../../frame/page/dialog";
import { element } from "../../frame/page/element";
import { oneAtATime } from "../../frame/page/one-at-a-time";
import { showCategoryPickerModal } from "../../frame/page/picker-dialog";
import { showPromptModal } from "../../frame/page/prompt-dialog";
import { tagRoute } from "../../frame/page/route";
import { navigateTo } from "../../frame/page/router";
import { t } from "../../i18n/page/i18n";
import type { TagCloudViewModel } from "../common/tags-data";
import { runTagBatchOperation, type TagBatchOptions } from "./tag-batch";

const { compare } = new Intl.Collator("de");

export interface TagActionsLook {
  /** Classes of the buttons. */
  button: string;
  dangerButton: string;
  /** Ends the ids of the buttons. */
  idEnd: string;
}

export function tagActions(
  tag: string,
  cloud: TagCloudViewModel,
  { button, dangerButton, idEnd }: TagActionsLook,
): HTMLElement {
  const action = (
    name: "Rename" | "Merge" | "Delete",
    label: string,
    act: (pressed: HTMLButtonElement) => Promise<void>,
  ) => {
    const made = element(
      "button",
      {
        type: "button",
        class: name === "Delete" ? dangerButton : button,
        id: `btn${name}Tag${idEnd}`,
      },
      label,
    );
    made.addEventListener(
      "click",
      oneAtATime(() => act(made)),
    );
    return made;
  };
  return element(
    "div",
    { class: "tag-actions-row" },
    action("Rename", t("app.tag.rename"), (pressed) => renameTag(tag, pressed)),
    action("Merge", t("app.tag.merge"), (pressed) => mergeTag(tag, cloud, pressed)),
    action("Delete", t("app.tag.delete"), (pressed) => deleteTag(tag, pressed)),
  );
}

async function renameTag(from: string, triggerButton: HTMLButtonElement): Promise<void> {
  const to = await showPromptModal({
    title: t("app.tag.renameTitle"),
    defaultValue: from,
    okLabel: t("app.tag.next"),
  });
  if (to === null || to === from) return;
  await replaceTag(from, to, {
    confirmTitle: t("app.tag.renameConfirmTitle"),
    confirmMessage: t("app.tag.renameConfirmBody", { from, to }),
    confirmLabel: t("app.tag.rename"),
    triggerButton,
  });
}

async function mergeTag(
  from: string,
  { tags }: TagCloudViewModel,
  triggerButton: HTMLButtonElement,
): Promise<void> {
  const others = tags.map(({ name }) => name).filter((name) => name !== from);
  if (others.length === 0) {
    await showMessageDialog({
      title: t("app.tag.mergeImpossibleTitle"),
      message: t("app.tag.mergeImpossibleBody", { tag: from }),
    });
    return;
  }
  const to = await showCategoryPickerModal(
    others.sort(compare).map((name) => ({ relPath: name, label: name })),
    t("app.tag.mergeTarget", { tag: from }),
  );
  if (to === null) return;
  await replaceTag(from, to, {
    confirmTitle: t("app.tag.mergeConfirmTitle"),
    confirmMessage: t("app.tag.mergeConfirmBody", { from, to }),
    confirmLabel: t("app.tag.merge"),
    triggerButton,
  });
}

/** A tag that takes the name of another one becomes one with it. */
async function replaceTag(from: string, to: string, options: TagBatchOptions): Promise<void> {
  const result = await runTagBatchOperation({ type: "rename", from, to }, options);
  if (result) await leaveTag(from, tagRoute(to));
}

async function deleteTag(tag: string, triggerButton: HTMLButtonElement): Promise<void> {
  const result = await runTagBatchOperation(
    { type: "delete", tag },
    {
      confirmTitle: t("app.tag.deleteConfirmTitle"),
      confirmMessage: t("app.tag.deleteConfirmBody", { tag }),
      confirmLabel: t("app.tag.delete"),
      danger: true,
      triggerButton,
    },
  );
  if (result) await leaveTag(tag, "#tags");
}

/** Who has gone elsewhere while the backup was made stays there. */
async function leaveTag(tag: string, route: string): Promise<void> {
  if (currentSlug() === `tags/${tag}`) await navigateTo(route);
}
