// @vitest-environment jsdom
import { EditorView, runScopeHandlers } from "@codemirror/view";
import { expect, it } from "vitest";
import { createMarkdownEditor } from "./markdown-editor";

/**
 * Signs that stand for a key press in the test strings; any other character is typed as text.
 */
const KEYS: Record<string, KeyboardEventInit> = {
  "⏎": { key: "Enter", keyCode: 13 },
  "⇥": { key: "Tab", keyCode: 9 },
  "⇤": { key: "Tab", keyCode: 9, shiftKey: true },
  "⌦": { key: "Delete", keyCode: 46 },
  "⌫": { key: "Backspace", keyCode: 8 },
  "▤": { key: "a", keyCode: 65, ctrlKey: true },
};

/** Types into a new editor as the component takes it from the page. */
function typed(keys: string): string {
  const look = { lineNumbers: false, highlightActiveLine: false };
  const view = createMarkdownEditor({ settings: { ...look, tabSize: 2, autoCloseBrackets: true } });
  for (const key of keys) {
    // Read anew for each key, as commands and added partners move the selection.
    const { from, to } = view.state.selection.main;
    // Used when no input handler takes the character. Without the user event a blank would not
    // withdraw the partner of the mark before it.
    const insert = () =>
      view.state.update(view.state.replaceSelection(key), { userEvent: "input.type" });
    const command = KEYS[key];
    if (command) {
      runScopeHandlers(view, new KeyboardEvent("keydown", command), "editor");
    } else if (
      !view.state
        .facet(EditorView.inputHandler)
        .some((handle) => handle(view, from, to, key, insert))
    ) {
      view.dispatch(insert());
    }
  }
  const text = view.state.sliceDoc();
  view.destroy();
  return text;
}

it.each([
  ["* Punkt"],
  ["Pflichtfelder (*) sind rot, alle *.md-Dateien auch"],
  ["```js⏎count(*)⏎```⏎Text"],
  ["'n Abend"],
  ["Das ist 's"],
  ['Sie sagt "Hallo!", dann " allein'],
  ["**fett** und *kursiv* und ***beides***"],
  ["`a` und ``b`` und - [ ] c"],
])("leaves no sign behind in %j", (text) => {
  // The keys are their own expected result, so a partner left over anywhere fails the case.
  expect(typed(text)).toBe(text.replaceAll("⏎", "\n"));
});

// In 'a "⏎b' the mark gets a partner, and the line break behind it withdraws it again. In "Wort▤*"
// the star is paired only because text is selected.
it.each([
  ["(a", "(a)"],
  ['"a', '"a"'],
  ["`a", "`a`"],
  ["Wort▤*", "*Wort*"],
  ['"⌫a', "a"],
  ["```js⏎a⏎```⏎Ein Satz", "```js\na\n```\nEin Satz"],
  ['a "⏎b', 'a "\nb'],
  ['Er: "⌦Ja!".', 'Er: "Ja!".'],
])("closes %j as %j", (keys, text) => {
  expect(typed(keys)).toBe(text);
});

// Enter on an empty item goes one level out, or ends the list at the outermost. Tab after "1. "
// nests by three blanks, the width of that mark, and the numbers start at 1 again.
it.each([
  ["- Eins⏎⏎Text", "- Eins\n\nText"],
  ["1. Eins⏎⇥Unter⏎⇥Tiefer", "1. Eins\n   1. Unter\n      1. Tiefer"],
  ["1. Eins⏎⇥Unter⏎Noch⏎⇤Zwei", "1. Eins\n   1. Unter\n   2. Noch\n2. Zwei"],
  ["- a⏎⇥b⏎⏎c⏎⏎d", "- a\n  - b\n- c\n\nd"],
  ["> - a⏎⏎b", "> - a\n>\n> b"],
  ["- ⏎a", "a"],
  ["a⇥", "  a"],
  ["10. a⏎⏎b⇥", "10. a\n\n    b"],
])("writes %j as %j", (keys, text) => {
  expect(typed(keys)).toBe(text);
});

it("goes on after its scroll bar was dragged, which takes the focus", () => {
  const settings = { lineNumbers: false, highlightActiveLine: false, autoCloseBrackets: true };
  // An element outside the document cannot take the focus, so this editor needs a parent.
  const view = createMarkdownEditor({
    parent: document.body,
    settings: { ...settings, tabSize: 2 },
  });
  view.scrollDOM.focus();
  expect(document.activeElement).toBe(view.contentDOM);
  view.destroy();
});
