// Asks for the note that a new link leads to, and for the text that the link shows.
import { FileText } from "lucide-static";
import { canBeLinked } from "../../editor/common/wikilink-refs";
import {
  closeManagedDialogs,
  dialogButton,
  dialogCloseX,
  openSmallDialog,
} from "../../frame/page/dialogs/dialog";
import { element } from "../../frame/page/element";
import { isComposing } from "../../frame/page/focus";
import { svgIcon } from "../../frame/page/icons";
import { t } from "../../i18n/page/i18n";
import { suggestNotes } from "./wikilink-suggestions";

export interface WikiLink {
  target: string;
  /** May be empty. */
  display: string;
}

/** The Markdown of a link. The display text is written only where it says something else. */
export function wikiLinkText({ target, display }: WikiLink): string {
  // Brackets would end the link.
  const shown = display.replaceAll("[", "(").replaceAll("]", ")");
  // The comparison comes after the brackets are replaced. Target "Ein" with display "Ein" or ""
  // gives [[Ein]]; with display "a [1]" it gives [[Ein|a (1)]].
  return shown && shown !== target ? `[[${target}|${shown}]]` : `[[${target}]]`;
}

/** Completes with null when the user cancels. The note need not exist yet. */
export function showWikiLinkModal(prefillDisplay = ""): Promise<WikiLink | null> {
  // The focus is not given back, because the new dialog takes it for its target field.
  closeManagedDialogs(".prompt-overlay", { restoreFocus: false });

  const target = field("wikiLinkTarget", t("app.ui.wikiLinkTargetPh"));
  const display = field("wikiLinkDisplay", t("app.ui.wikiLinkAliasPh"));
  display.value = prefillDisplay;
  const preview = element("code", { id: "wikiLinkSyntaxPreview" });
  // Preview and submit both read the fields through this, so the link shown is the link inserted,
  // without outer spaces.
  const typed = () => ({ target: target.value.trim(), display: display.value.trim() });
  const showPreview = () => {
    const link = typed();
    const text = link.target ? wikiLinkText(link) : `[[${t("app.wikilink.example")}]]`;
    // The check is the one that submit makes, so a target that would be refused is announced while
    // it is typed.
    preview.textContent = canBeLinked(link.target) ? text : t("app.wikilink.impossible");
    preview.classList.toggle("has-target", link.target !== "");
  };
  // Setting a value from code fires no input event. The preview must therefore be refreshed by
  // hand, and the suggestions don't start searching for the title just picked.
  const suggestions = suggestNotes(target, (title) => {
    target.value = title;
    // A display text that was prefilled or typed stays.
    if (!display.value.trim()) display.value = title;
    showPreview();
  });
  for (const input of [target, display]) input.addEventListener("input", showPreview);
  showPreview();

  const closeX = dialogCloseX();
  const cancel = dialogButton("cancel", t("app.cancel"));
  const insert = dialogButton("ok", t("app.wikilink.insert"), "primary");
  const label = (input: HTMLElement, text: string) => element("label", { for: input.id }, text);
  const { dialog, answer, answered } = openSmallDialog<WikiLink | null>({
    content: [
      element(
        "div",
        { class: "wikilink-title prompt-title" },
        svgIcon(FileText),
        t("app.wikilink.title"),
      ),
      closeX,
      label(target, t("app.wikilink.target")),
      element("div", { class: "wikilink-target-wrap" }, target, ...suggestions.elements),
      label(display, t("app.wikilink.display")),
      display,
      element("div", { class: "wikilink-syntax-card" }, `${t("app.wikilink.preview")} `, preview),
      element("div", { class: "prompt-actions" }, cancel, insert),
    ],
    dismissed: null,
    surfaceClass: "wikilink-modal",
    initialFocus: target,
    primaryAction: insert,
    // While suggestions are open, Escape closes just their list; the next Escape closes the
    // dialog.
    canCloseOnEscape: () => !suggestions.isShown(),
  });

  // A target that is empty or can't be linked leaves the dialog open and puts the user back in its
  // field.
  const submit = () => {
    const link = typed();
    if (link.target && canBeLinked(link.target)) answer(link);
    else target.focus();
  };
  insert.addEventListener("click", submit);
  for (const button of [closeX, cancel]) button.addEventListener("click", () => answer(null));
  // Enter submits from either field. When the list of suggestions uses the key to pick a note, it
  // stops the event, which then doesn't get here.
  dialog.addEventListener("keydown", (event) => {
    // During composition Enter confirms the characters being composed, not the dialog.
    if (event.key !== "Enter" || isComposing(event)) return;
    // A focused button answers Enter with its own click. Without this line, Enter on the cancel
    // button would submit the link.
    if ((event.target as Element).closest("button")) return;
    event.preventDefault();
    submit();
  });
  // The list lies inside the wrapper together with its field, so a press on an entry or in the
  // field doesn't hide it before the pick.
  dialog.addEventListener("mousedown", (event) => {
    if (!(event.target as Element).closest(".wikilink-target-wrap")) suggestions.hide();
  });
  return answered;
}

function field(id: string, placeholder: string): HTMLInputElement {
  return element("input", {
    type: "text",
    id,
    class: "prompt-input",
    autocomplete: "off",
    placeholder,
  });
}
