// Tells whether the open note is on disk, in the page's header and in the status bar.
import { isDirty } from "../../editor/page/editor";
import { element } from "../../frame/page/element";
import { NOTE_CONFLICT } from "../../frame/page/filesystem";
import { formatTime } from "../../frame/page/format";
import { setGlobalEditorSaveStatus } from "../../frame/page/status-bar";
import { t } from "../../i18n/page/i18n";

export interface SaveState {
  label: HTMLElement;
  /** In the page's foot: when the note was saved last. */
  savedAt: HTMLElement;
  /** Says it again, after a change of the text or of the language. */
  show(): void;
  saved(): void;
  failed(error: unknown): void;
}

export function createSaveState(): SaveState {
  const label = element("span", { id: "dirtyLabel", class: "dirty-label", role: "status" });
  const savedAt = element("span", { id: "statSaved" });
  /** Stays through further typing until a save succeeds. */
  let failure: "conflict" | "other" | null = null;
  let savedLast: Date | null = null;

  const show = () => {
    const dirty = isDirty();
    label.classList.toggle("is-dirty", dirty);
    label.classList.toggle("has-error", failure !== null);
    if (failure) {
      const text = t(failure === "conflict" ? "editor.noteConflictWarning" : "editor.saveFailed");
      setText(label, text);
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
      failure = code === NOTE_CONFLICT ? "conflict" : "other";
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
