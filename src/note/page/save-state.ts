// Tells whether the open note is on disk, in the page's header and in the status bar.

import { focusEditor, isDirty } from "../../editor/page/open-text";
import { element } from "../../frame/page/element";
import { isMissingEntryError } from "../../frame/page/entry-mutation";
import { NOTE_CONFLICT } from "../../frame/page/filesystem";
import { formatTime } from "../../frame/page/format";
import { setGlobalEditorSaveStatus } from "../../frame/page/status-bar";
import { t } from "../../i18n/page/i18n";
import type { ShownNote } from "./shown-note";
import { saveTextElsewhere } from "./unsaved-text";

export interface SaveState {
  label: HTMLElement;
  /** The way out while the note's file can't take the text. */
  saveElsewhere: HTMLElement;
  /** In the page's foot: when the note was saved last. */
  savedAt: HTMLElement;
  /** Says it again, after a change of the text or of the language. */
  show(): void;
  saved(): void;
  failed(error: unknown): void;
}

const FAILURES = {
  conflict: { warning: "editor.noteConflictWarning", wayOut: "app.ed.saveAsCopy" },
  missing: { warning: "editor.noteMissingWarning", wayOut: "app.ed.writeAgain" },
  other: { warning: "editor.saveFailed", wayOut: "app.ed.saveAsCopy" },
} as const;

export function createSaveState(note: ShownNote): SaveState {
  const label = element("span", { id: "dirtyLabel", class: "dirty-label", role: "status" });
  const savedAt = element("span", { id: "statSaved" });
  /** Stays through further typing until a save succeeds. */
  let failure: keyof typeof FAILURES | null = null;
  let savedLast: Date | null = null;
  const saveElsewhere = element("button", {
    type: "button",
    id: "btnSaveElsewhere",
    class: "btn",
    hidden: true,
  });
  saveElsewhere.addEventListener("click", () => {
    // The writer goes on at once.
    focusEditor();
    void saveTextElsewhere(note);
  });

  const show = () => {
    const dirty = isDirty();
    label.dataset.states = `${t("editor.unsaved")}\n${t("editor.saved")}`;
    label.classList.toggle("is-dirty", dirty);
    label.classList.toggle("has-error", failure !== null);
    saveElsewhere.hidden = failure === null;
    if (failure) {
      const { warning, wayOut } = FAILURES[failure];
      setText(label, t(warning));
      setText(saveElsewhere, t(wayOut));
      setGlobalEditorSaveStatus(t("editor.saveFailed"), "error");
    } else {
      setText(label, t(dirty ? "editor.unsaved" : "editor.saved"));
      if (dirty) setGlobalEditorSaveStatus(t("editor.saveStatusUnsaved"), "dirty");
      else setGlobalEditorSaveStatus(t("editor.saveStatusSaved"), "saved");
    }
    setText(savedAt, savedLast ? t("editor.savedAtTime", { time: formatTime(savedLast) }) : "");
  };
  return {
    label,
    saveElsewhere,
    savedAt,
    show,
    saved() {
      failure = null;
      savedLast = new Date();
      label.removeAttribute("title");
      show();
      pulse(label);
    },
    failed(error) {
      const { code, message } = (error ?? {}) as { code?: unknown; message?: unknown };
      if (code === NOTE_CONFLICT) failure = "conflict";
      else failure = isMissingEntryError(error) ? "missing" : "other";
      label.title = message ? String(message) : t("app.ed.errorUnknown");
      show();
    },
  };
}

/** Starts the animation anew also while the one of the save before still runs. */
function pulse(label: HTMLElement): void {
  label.classList.remove("save-pulse");
  void label.offsetWidth;
  label.classList.add("save-pulse");
  label.addEventListener("animationend", () => label.classList.remove("save-pulse"), {
    once: true,
  });
}

/** The label is a live region, which would speak an unchanged text again. */
function setText(element: HTMLElement, text: string): void {
  if (element.textContent !== text) element.textContent = text;
}
