// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { offerChoices, wireDropDowns } from "./drop-down";
import { openSearchedChoices } from "./searched-choices";

it("keys open a field's list, reach an entry by its letter and choose it", () => {
  document.body.innerHTML =
    "<select><option disabled>Wo?<option>Haus<option>Hof &amp; Garten<option>Zaun</select>";
  const field = document.querySelector("select") as HTMLSelectElement;
  const changes: string[] = [];
  field.addEventListener("change", () => changes.push(field.value));
  // The listeners stay on the document after this test. The next two tests open their lists
  // through them and don't wire anything themselves.
  wireDropDowns();
  field.value = "Haus";
  field.focus();
  const press = (key: string) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
  };

  // The key that opens the list doesn't move in it: the focus lands on the chosen option.
  press("ArrowDown");
  expect(document.activeElement?.textContent).toBe("Haus");
  press("Escape");
  // The chosen option is now the disabled one, whose entry can't take the focus. The list itself
  // gets it, and ArrowDown then starts at the first usable entry.
  field.selectedIndex = 0;
  press(" ");
  press("ArrowDown");
  expect(document.activeElement?.textContent).toBe("Haus");
  // A single letter searches from the entry after the focused one, so it leads from Haus to Hof.
  press("h");
  press("Enter");
  expect(document.querySelector("[role=listbox]")).toBeNull();
  expect(document.activeElement).toBe(field);
  // Neither Escape nor the values set by script fire a change, so the one entry comes from Enter.
  expect(changes).toEqual(["Hof & Garten"]);
});

it("letters typed in a row count together, the same one again leads on, and a blank chooses after a pause", () => {
  document.body.innerHTML =
    "<select><option>Haus<option>spiele<option>web<option>web css<option>web js</select>";
  const field = document.querySelector("select") as HTMLSelectElement;
  let now = 0;
  const type = (text: string) => {
    // Two seconds exceed the typing pause, so each call begins a new word, while the keys of one
    // call share a time and count together.
    now += 2000;
    for (const key of text) {
      const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
      // `timeStamp` is read-only on events, so an own property covers it.
      Object.defineProperty(event, "timeStamp", { value: now });
      document.activeElement?.dispatchEvent(event);
    }
    return document.activeElement?.textContent;
  };
  field.focus();
  type(" ");
  // The blank in "web css" belongs to the word because it follows at once. "ww" matches no option
  // and so steps twice by "w": from web js around to web, then to web css. "web-" matches nothing
  // either, and the focus stays on web.
  expect(["web css", "w", "ww", "sp", "web-"].map(type)).toEqual([
    "web css",
    "web js",
    "web css",
    "spiele",
    "web",
  ]);
  type(" ");
  expect(field.value).toBe("web");
});

it("a list of a thousand entries builds few of them, and the keys reach every one", () => {
  const observe = vi.fn();
  // jsdom has no IntersectionObserver.
  vi.stubGlobal(
    "IntersectionObserver",
    class {
      observe = observe;
    },
  );
  const names = Array.from({ length: 1000 }, (_, index) =>
    index === 700 ? "Zaun" : `Haus ${index}`,
  );
  document.body.innerHTML = "<select></select>";
  const field = document.querySelector("select") as HTMLSelectElement;
  offerChoices(
    field,
    names.map((name) => new Option(name)),
  );
  // None of the thousand is selected, so the field holds just the first.
  expect(field.options).toHaveLength(1);
  const press = (key: string) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
    return document.activeElement?.textContent;
  };
  field.focus();
  expect(press("ArrowDown")).toBe("Haus 0");
  expect(document.querySelectorAll("[role=option]").length).toBeLessThan(200);
  // ArrowUp wraps from the first to the last, whose entry isn't in the page yet; the list is
  // redrawn to hold it before it gets the focus.
  expect(press("ArrowUp")).toBe("Haus 999");
  expect(press("z")).toBe("Zaun");
  expect(press("ArrowDown")).toBe("Haus 701");
  press("Enter");
  // The field didn't hold this option until it was chosen and appended.
  expect(field.value).toBe("Haus 701");
});

it("more choices than one looks through are searched, and a letter opens the search", () => {
  Element.prototype.scrollIntoView = () => {};
  // The wiring of the first test still listens too, but it has no search and ignores letters.
  // Thirty options exceed the 20 given here.
  wireDropDowns({ most: 20, openSearched: openSearchedChoices });
  const names = Array.from({ length: 30 }, (_, index) => `Haus / Zimmer ${index}`);
  document.body.innerHTML = `<select aria-label="Ort">${names.map((name) => `<option>${name}`).join("")}</select>`;
  const field = document.querySelector("select") as HTMLSelectElement;
  const press = (key: string) =>
    document.activeElement?.dispatchEvent(
      new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }),
    );
  field.focus();
  press("z");
  const search = document.activeElement as HTMLInputElement;
  expect(search.getAttribute("role")).toBe("combobox");
  // A dispatched key types nothing, so the text is set by hand and announced with an input event.
  // Its words stand in another order than in the name.
  search.value = "12 zim";
  search.dispatchEvent(new Event("input"));
  press("Enter");
  expect([field.value, document.activeElement]).toEqual(["Haus / Zimmer 12", field]);
});
