// @vitest-environment jsdom
import { EditorView } from "@codemirror/view";
import { beforeEach, describe, expect, it, vi } from "vitest";
import type { NoteRecord } from "../../wiki/common/records";
import {
  buildNoteAhead,
  type OpenNoteOptions,
  openNoteInEditor,
  readNoteAhead,
  restoreEditorViewState,
  undoInEditor,
} from "./editor";
import {
  changeStoredTexts,
  closeEditor,
  connectEditor,
  getEditorContent,
  getOpenRelPath,
  insertAtCursor,
  isDirty,
  saveNow,
  setEditorContent,
  transformCurrentLine,
  transformSelectedLines,
  wrapSelection,
} from "./open-text";
import { openView } from "./open-view";

// The test's document lays nothing out.
Range.prototype.getClientRects = () => [] as unknown as DOMRectList;

/** The files of the wiki; their version is their number of writes. */
let files: Map<string, NoteRecord>;

// Closing first drops the session of the previous test with its unsaved text, so nothing of it
// reaches the new map.
beforeEach(() => {
  closeEditor();
  files = new Map();
  connectEditor({
    readNote: async (relPath) => {
      const note = files.get(relPath);
      if (!note) throw new Error("missing");
      return { ...note };
    },
    // A save counts only against the version that is stored: "1" becomes "2", and any other
    // expected version throws. A test can thus tell from a successful save that the session knew
    // the file's latest version.
    saveNote: async (relPath, body, _patch, expectedVersion) => {
      const note = files.get(relPath);
      if (!note || note.version !== expectedVersion) throw new Error("conflict");
      const version = String(Number(note.version) + 1);
      files.set(relPath, { ...note, body, version });
      return { relPath, frontmatter: {}, version };
    },
  });
});

/**
 * Writes past the version check of saveNote, as a change from outside does. The version stays "1"
 * unless it is given, so a test that changes a file must name another one for the change to count
 * as new.
 */
function store(relPath: string, body: string, more: Partial<NoteRecord> = {}): void {
  files.set(relPath, { relPath, frontmatter: {}, body, version: "1", ...more });
}

/** Builds the page of a note anew, as every render does. */
function open(relPath: string, options: Partial<OpenNoteOptions> = {}) {
  // New containers replace the old ones, so an editor that is to survive has to be moved into
  // them.
  document.body.innerHTML = `<div id="editor"></div><div id="preview"></div>`;
  const [editorContainer, previewContainer] = document.body.children as unknown as HTMLElement[];
  if (!editorContainer || !previewContainer) throw new Error("no page");
  return openNoteInEditor({ relPath, editorContainer, previewContainer, ...options });
}

/** Types as a user does, at the cursor or over the selection. */
function type(text: string): void {
  const view = openView;
  if (!view) throw new Error("no editor");
  // Each character is a transaction of its own, and the selection is read anew before it, since
  // the one before has moved the cursor.
  for (const insert of text) {
    const { from, to } = view.state.selection.main;
    const selection = { anchor: from + insert.length };
    view.dispatch({ changes: { from, to, insert }, selection, userEvent: "input.type" });
  }
}

function select(anchor: number, head = anchor): void {
  openView?.dispatch({ selection: { anchor, head } });
}

const preview = () => document.querySelector("#preview");

describe("opening", () => {
  it("mounts nothing for a page that has moved on while the note was read", async () => {
    store("a.md", "A");
    store("b.md", "B");
    await open("a.md");
    // The refusal is asked for after the reading and before anything is mounted, so "a.md" stays
    // open with its session.
    expect(await open("b.md", { shouldMount: () => false })).toBeNull();
    expect([getOpenRelPath(), getEditorContent()]).toEqual(["a.md", "A"]);
  });

  it("keeps unsaved text, cursor and undo when the page of the same note is built anew", async () => {
    store("a.md", "Anfang");
    await open("a.md");
    select(6);
    type("!?");
    const onChange = vi.fn();
    // The text is unsaved here, so the running editor is moved and the body returned is the
    // editor's, not the file's "Anfang". The cursor was at 6, and two typed characters bring it to
    // 8.
    const reopened = await open("a.md", { onChange });
    restoreEditorViewState({ focus: true });
    expect(reopened?.body).toBe("Anfang!?");
    expect(onChange).toHaveBeenCalledWith(true, "Anfang!?");
    expect(document.querySelectorAll("#editor .cm-editor")).toHaveLength(1);
    await vi.waitFor(() => expect(preview()?.textContent).toContain("Anfang!?"));
    expect(openView?.state.selection.main.head).toBe(8);
    await saveNow();
    expect(files.get("a.md")?.body).toBe("Anfang!?");
    // Both characters go in one step, although the page was rebuilt and the text saved since: the
    // undo history has moved along with the editor.
    undoInEditor();
    expect(getEditorContent()).toBe("Anfang");
  });

  it("shows the file's text when it changed and nothing is unsaved", async () => {
    store("a.md", "alt");
    await open("a.md");
    // The other version is what makes the file count as changed. With "1" again, the open editor
    // would be taken as current and keep "alt".
    store("a.md", "neu", { version: "5" });
    await open("a.md");
    expect(getEditorContent()).toBe("neu");
    expect(isDirty()).toBe(false);
  });

  it("shows the editor that was built ahead, unless its links have changed since", async () => {
    store("a.md", "[[Neu]]");
    let notes = [{ title: "Alt", relPath: "alt.md" }];
    const prepare = async () => {
      document.body.innerHTML = `<div></div><div></div>`;
      const [editorContainer, previewContainer] = document.body.children as unknown as [
        HTMLElement,
        HTMLElement,
      ];
      // The index is read through the variable at each call, so assigning a new list to it later
      // also reaches a page that was prepared before.
      const page = { editorContainer, previewContainer, getNoteIndex: () => notes };
      const ahead = readNoteAhead("a.md");
      await buildNoteAhead(ahead, page);
      return { page: { ...page, ahead }, built: editorContainer.firstElementChild };
    };
    const first = await prepare();
    await openNoteInEditor({ relPath: "a.md", ...first.page });
    // Being the same element shows that the prepared editor was mounted and no second one built.
    expect(openView?.dom).toBe(first.built);
    type("Text ");
    await saveNow();
    expect(files.get("a.md")?.body).toBe("Text [[Neu]]");

    // An editor is built ahead only while the note isn't the open one, so it must be closed before
    // the second round.
    closeEditor();
    const second = await prepare();
    // The link had no target when the editor was built and has one now. Shown as it was, that
    // editor would still mark the link as missing.
    notes = [...notes, { title: "Neu", relPath: "neu.md" }];
    await openNoteInEditor({ relPath: "a.md", ...second.page });
    expect(document.querySelectorAll(".cm-editor")).toHaveLength(1);
    expect(document.querySelector(".cm-wikilink-missing")).toBeNull();
  });

  it("opens what was read ahead without reading it again", async () => {
    store("a.md", "alt");
    const ahead = readNoteAhead("a.md");
    await ahead.reading;
    // With the file gone, a second reading would throw "missing".
    files.delete("a.md");
    await open("a.md", { ahead });
    expect(getEditorContent()).toBe("alt");
  });

  it("lets nothing write into a note whose header can't be read", async () => {
    store("a.md", "Text", { invalidFrontmatter: true });
    expect(await open("a.md")).toMatchObject({ invalidFrontmatter: true });
    // An unreadable header opens the note read-only. Neither a command nor replacing the whole
    // content may get past that, and saving then has nothing to write and gives null.
    wrapSelection("**", "**", "fett");
    setEditorContent("anders");
    expect([getEditorContent(), isDirty(), await saveNow()]).toEqual(["Text", false, null]);
  });
});

describe("a note whose file is changed while somebody writes", () => {
  // What is done meanwhile happens inside the running change, before the file gets its new text,
  // so both sides start from the same old text.
  const change = (body: string, meanwhile: () => unknown = () => {}) =>
    changeStoredTexts(async () => {
      await meanwhile();
      store("a.md", body, { version: "9" });
    });

  // The bar marks the cursor. In the third row "!" is typed at 9 while "eins" and "drei" become
  // "1" and "3" around it, which gives "1 zwei! 3". In the last row the typed line break becomes
  // "\r\n" like its neighbours, and the last line keeps its "\n".
  it.each([
    ["the same word", "Kater|schlaf", "s", "Katzeschlaf", "Katzesschlaf"],
    ["a word that goes again", "Text neu|", "er", "Text", "Texter"],
    ["between two changes of its line", "eins zwei| drei", "!", "1 zwei 3", "1 zwei! 3"],
    ["where something is appended", "- a\n- b|", "c", "- a\n- b\n- d\n", "- a\n- bc\n- d\n"],
    ["other line ends", "a\nb|\n", "c\n", "a\r\nb\r\nd\n", "a\r\nbc\r\n\r\nd\n"],
  ])("takes up both: %s", async (_, before, typed, after, both) => {
    store("a.md", before.replace("|", ""));
    await open("a.md");
    select(before.indexOf("|"));
    await change(after, () => type(typed));
    expect(isDirty()).toBe(true);
    // The change stored version "9", so "10" shows that the session saved against that one. With
    // the old "1" the save would have been a conflict.
    expect((await saveNow())?.version).toBe("10");
    expect(files.get("a.md")?.body).toBe(both);
    // What was typed can be taken back, and nothing else.
    undoInEditor();
    await saveNow();
    expect(files.get("a.md")?.body).toBe(after);
  });

  it("is not unsaved by that, and a letter that is being composed comes to its end", async () => {
    store("a.md", "alt");
    await open("a.md");
    const text = openView?.contentDOM;
    text?.dispatchEvent(new CompositionEvent("compositionstart"));
    const changed = change("neu");
    // The change isn't awaited yet, because it has to hold back while a letter is being composed.
    // The pause gives it time to arrive too early, if it did.
    await new Promise((resolve) => setTimeout(resolve, 20));
    expect(getEditorContent()).toBe("alt");
    text?.dispatchEvent(new CompositionEvent("compositionend"));
    await changed;
    expect([getEditorContent(), isDirty()]).toEqual(["neu", false]);
  });
});

describe("writing", () => {
  it.each([
    ["a paragraph of its own below the heading", "# T\nAlt", "# T\nNeu\n\nAlt"],
    ["nothing to separate", "# T\n\nAlt", "# T\nNeu\nAlt"],
    ["no heading", "Alt", "NeuAlt"],
  ])("begins with %s", async (_name, before, after) => {
    store("a.md", before);
    await open("a.md");
    // The pause after each letter lets queued work run, so the separating blank line must come
    // once and must not tear "Neu" apart.
    for (const letter of "Neu") {
      type(letter);
      await Promise.resolve();
    }
    expect(getEditorContent()).toBe(after);
  });

  it.each([
    ["before it is written", ["´", "end", "", "é"]],
    ["after it is written", ["´", "é", "end"]],
  ])("separates a first letter whose composing ends %s", async (_name, steps) => {
    store("a.md", "# T\nAlt");
    await open("a.md");
    const view = openView as EditorView;
    view.contentDOM.dispatchEvent(new Event("compositionstart"));
    for (const step of steps) {
      if (step === "end") view.contentDOM.dispatchEvent(new Event("compositionend"));
      // The range runs from below the heading up to the three letters of "Alt", so each step
      // replaces what the composing has written so far. First it is 4 to 4, and after "´" it is 4
      // to 5.
      const changes = { from: 4, to: view.state.doc.length - 3, insert: step };
      if (step !== "end") view.dispatch({ changes, selection: { anchor: 4 + step.length } });
    }
    await vi.waitFor(() => expect(getEditorContent()).toBe("# T\né\n\nAlt"));
  });

  it.each([
    ["Windows", "eins\r\nzwei\r\ndrei", "eins\r\nzwei!\r\n+\r\ndrei"],
    ["mixed", "eins\nzwei\r\ndrei\nvier\n", "eins\nzwei!\n+\r\ndrei\nvier\n"],
  ])("keeps the line endings of a %s file", async (_name, before, after) => {
    store("a.md", before);
    await open("a.md");
    expect(getEditorContent()).not.toContain("\r");
    // The editor counts every line break as one character, so 9 is the end of "zwei" in both
    // files. In the mixed one the new break becomes "\n", while the "\r\n" that followed "zwei"
    // now follows "+".
    select(9);
    type("!\n+");
    await saveNow();
    expect(files.get("a.md")?.body).toBe(after);
  });

  it("calls the table picker for a typed command and leaves other text alone", async () => {
    store("a.md", "");
    const onSlashCommand = vi.fn();
    // Without a layout there are no coordinates to give, and the picker has to be called all the
    // same.
    vi.spyOn(EditorView.prototype, "coordsAtPos").mockReturnValue(null);
    await open("a.md", { onSlashCommand });
    // Inserted text isn't typed, and in "x/table" the slash follows a letter, so neither counts as
    // a command. The later " /table" does: its command is taken out of the text and the space
    // stays.
    insertAtCursor("/table ");
    type("x/table");
    expect(onSlashCommand).not.toHaveBeenCalled();
    type(" /table");
    expect(onSlashCommand).toHaveBeenCalledOnce();
    expect(getEditorContent()).toBe("/table x/table ");
    // Without a picker on the page the same typing stays as text.
    await open("a.md");
    type("/table");
    expect(getEditorContent()).toBe("/table x/table /table");
  });

  it("changes the lines that the selection touches", async () => {
    store("a.md", "eins\nzwei\ndrei\nvier");
    await open("a.md");
    // Position 15 is the very start of "vier". A selection that ends there doesn't touch that
    // line, so only "zwei" and "drei" are changed.
    select(7, 15);
    expect(transformSelectedLines((lines) => lines.map((line) => `- ${line}`))).toBe(true);
    expect(getEditorContent()).toBe("eins\n- zwei\n- drei\nvier");
    select(2);
    transformCurrentLine((line) => `# ${line}`);
    // The cursor stays between the same letters: 2 plus the two characters put before it.
    expect(openView?.state.selection.main.head).toBe(4);
    insertAtCursor("a\r\nb");
    expect(getEditorContent()).toBe("# eia\nbns\n- zwei\n- drei\nvier");
    closeEditor();
    expect(transformSelectedLines((lines) => lines)).toBe(false);
  });
});
