// Asks whether and where a note that a plugin proposes is created. Only the plugin proposes the text;
// the user chooses the title, the place and the tags.
import { vrelkaAPI } from "../../bridge/page/api";
import { dialogButton, openSmallDialog } from "../../frame/page/dialogs/dialog";
import type { PickerEntry } from "../../frame/page/dialogs/prompt-dialog";
import { element } from "../../frame/page/element";
import { t } from "../../i18n/page/i18n";
import type { NoteProposal, NoteProposalDecision } from "../common/records";
import { withSeenTurns } from "../common/shown-text";
import { createProposalQueue, type LendFocus, type ProposalDialog } from "./proposal-queue";

/**
 * Each proposal goes from the bridge into a queue under its request id, and the decision returns
 * to the bridge under the same id. In between, askForTarget collects the possible places and a
 * preselection, and showPluginCreateDialog builds the form and turns its fields into a decision.
 * The discard button, a dismissal, a call of `close` and a lack of places all end in the same
 * DISCARDED value. The chosen place is remembered only after an approval, and later proposals then
 * start from it.
 */
const PREVIEW_CHARS = 4000;
const MAX_TITLE = 120;
const MAX_TAGS = 10;

const DISCARDED = { approved: false } as const;

/** What the page knows of places for the note. */
interface NoteTargets {
  getSubCategories(): PickerEntry[];
  /** The sub-category of the open note. */
  getDefaultTarget(): string | null;
  getRememberedTarget(): string | null;
  rememberTarget(relPath: string): void;
  onNoCategory(): void;
}

/** Takes the notes that plugins propose and answers each one. Called once. */
export function wirePluginCreate({
  lendFocus,
  ...targets
}: NoteTargets & { lendFocus: LendFocus }): void {
  const { pluginsApi } = vrelkaAPI;
  const queue = createProposalQueue({
    lendFocus,
    show: (proposal: NoteProposal) => askForTarget(proposal, targets),
    reply: (id, decision) => pluginsApi.confirmCreateResult(id, decision),
  });
  pluginsApi.onConfirmCreate((proposal) => queue.add(proposal.requestId, proposal));
  pluginsApi.onConfirmCreateCancel(({ requestId }) => queue.withdraw(requestId));
}

function askForTarget(
  { pluginId, pluginName, title, body, tags }: NoteProposal,
  targets: NoteTargets,
): ProposalDialog<NoteProposalDecision> {
  // Read when the proposal is shown, not when it arrives, so places that were added or removed
  // while it waited are taken into account.
  const subCategories = targets.getSubCategories();
  if (subCategories.length === 0) {
    targets.onNoCategory();
    // No dialog was opened, so there is nothing to close, and the result is settled from the start
    // as a refusal.
    return { close() {}, result: Promise.resolve(DISCARDED) };
  }
  // The order is the preference: the remembered place comes before that of the open note. Either
  // can be null or name a place that is gone.
  const wishes = [targets.getRememberedTarget(), targets.getDefaultTarget()];
  const dialog = showPluginCreateDialog({
    pluginName: pluginName || pluginId,
    title,
    body,
    tags,
    subCategories,
    defaultTarget: pickDefaultTarget(wishes, subCategories),
  });
  // Stores what the user finally chose, which can differ from the preselection. A refusal leaves
  // the remembered place as it was.
  void dialog.result.then((decision) => {
    if (decision.approved) targets.rememberTarget(decision.targetRelPath);
  });
  return dialog;
}

/** The first wish that is still there, else the first place. */
function pickDefaultTarget(wishes: (string | null)[], places: PickerEntry[]): string | undefined {
  // With the wishes "Work/Old" and "Home/List" and the places "Home/Inbox" and "Home/List", the
  // first wish is not found and "Home/List" wins. A null matches no place.
  const wish = wishes.find((path) => places.some(({ relPath }) => relPath === path));
  // Undefined only for an empty list, which askForTarget has already turned away.
  return wish ?? places[0]?.relPath;
}

/**
 * Nothing is tracked while the user edits: the fields are read once, when the create button is
 * pressed.
 */
export function showPluginCreateDialog({
  pluginName,
  title,
  body,
  tags,
  subCategories,
  defaultTarget,
}: Pick<NoteProposal, "pluginName" | "title" | "body" | "tags"> & {
  subCategories: PickerEntry[];
  defaultTarget: string | undefined;
}): ProposalDialog<NoteProposalDecision> {
  const titleField = textField("pluginCreateTitle", title, { maxlength: MAX_TITLE });
  const place = element(
    "select",
    { class: "prompt-input", id: "pluginCreateTarget" },
    ...subCategories.map(({ relPath, label }) =>
      element("option", { value: relPath, selected: relPath === defaultTarget }, label),
    ),
  );
  const tagsField = textField("pluginCreateTags", tags.join(", "), {
    placeholder: t("app.plugUi.pc.tagsPlaceholder"),
  });
  const preview = element("textarea", {
    class: "prompt-input note-proposal-text",
    id: "pluginCreatePreview",
    readonly: true,
    "aria-label": t("app.plugUi.pc.previewAria"),
  });
  // Cut before the conversion, so the limit counts characters of the body itself, as `length` in
  // the hint does. The decision carries no body, so the cut concerns the display alone. Of 5000
  // characters the first 4000 are shown with the short hint; exactly 4000 count as full.
  preview.value = withSeenTurns(body.slice(0, PREVIEW_CHARS));
  const { length } = body;
  const hint = t(
    length > PREVIEW_CHARS ? "app.plugUi.pc.previewShort" : "app.plugUi.pc.previewFull",
    { length },
  );
  const discard = dialogButton("discard", t("app.plugUi.pc.discard"));
  const create = dialogButton("ok", t("app.plugUi.pc.create"), "primary");

  const { answer, answered } = openSmallDialog<NoteProposalDecision>({
    content: [
      element("div", { class: "prompt-title" }, t("app.plugUi.pc.title")),
      element("p", { class: "dialog-message" }, t("app.plugUi.pc.desc", { name: pluginName })),
      element(
        "div",
        { class: "dialog-body note-proposal-fields" },
        ...labelled(t("app.plugUi.pc.fieldTitle"), titleField),
        ...labelled(t("app.plugUi.pc.fieldTarget"), place),
        ...labelled(t("app.plugUi.pc.fieldTags"), tagsField),
        ...labelled(t("app.plugUi.pc.fieldText"), preview),
        element("p", { class: "note-proposal-hint" }, hint),
      ),
      element("div", { class: "prompt-actions" }, discard, create),
    ],
    dismissed: DISCARDED,
    // The sheets of design packs end here.
    className: "plugin-plan-overlay",
    surfaceClass: "note-proposal",
    initialFocus: discard,
    primaryAction: create,
    isKept: true,
    isUnasked: true,
  });
  discard.addEventListener("click", () => answer(DISCARDED));
  // Without a title or a place the dialog stays open. A title of nothing but spaces counts as
  // missing, and the focus moves to its field.
  create.addEventListener("click", () => {
    const chosenTitle = titleField.value.trim();
    if (!chosenTitle) titleField.focus();
    if (!chosenTitle || !place.value) return;
    answer({
      approved: true,
      targetRelPath: place.value,
      title: chosenTitle,
      tags: parseTagInput(tagsField.value),
    });
  });
  return { close: () => answer(DISCARDED), result: answered };
}

/**
 * "#work, ## home, , #" gives "work" and "home". The second trim removes the space that stood
 * behind the signs. Empty entries go before the cut to MAX_TAGS, so they use up none of the ten;
 * duplicates stay.
 */
function parseTagInput(text: string): string[] {
  const tags = text.split(",").map((tag) => tag.trim().replace(/^#+/, "").trim());
  return tags.filter((tag) => tag !== "").slice(0, MAX_TAGS);
}

/**
 * `attributes` is spread last, so a caller's entry replaces one of the same name in `base`.
 */
function textField(
  id: string,
  value: string,
  attributes: Record<string, string | number>,
): HTMLInputElement {
  const base = { type: "text", class: "prompt-input", id, autocomplete: "off" };
  const field = element("input", { ...base, ...attributes });
  field.value = value;
  return field;
}

/**
 * The label is tied to its field by id alone, so each field passed in needs an id that is unique
 * in the page.
 */
const labelled = (text: string, field: HTMLElement) => [
  element("label", { for: field.id }, text),
  field,
];
