// @vitest-environment jsdom
import { expect, it, vi } from "vitest";
import { offerChoices, wireDropDowns } from "./drop-down";

it("keys open a field's list, reach an entry by its letter and choose it", () => {
  document.body.innerHTML =
    "<select><option disabled>Wo?<option>Haus<option>Hof &amp; Garten<option>Zaun</select>";
  const field = document.querySelector("select") as HTMLSelectElement;
  const changes: string[] = [];
  field.addEventListener("change", () => changes.push(field.value));
  wireDropDowns();
  field.value = "Haus";
  field.focus();
  const press = (key: string) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
  };

  press("ArrowDown");
  expect(document.activeElement?.textContent).toBe("Haus");
  press("Escape");
  field.selectedIndex = 0;
  press(" ");
  press("ArrowDown");
  expect(document.activeElement?.textContent).toBe("Haus");
  press("h");
  press("Enter");
  expect(document.querySelector("[role=listbox]")).toBeNull();
  expect(document.activeElement).toBe(field);
  expect(changes).toEqual(["Hof & Garten"]);
});

it("a list of a thousand entries builds few of them, and the keys reach every one", () => {
  const observe = vi.fn();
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
  expect(field.options).toHaveLength(1);
  const press = (key: string) => {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
    return document.activeElement?.textContent;
  };
  field.focus();
  expect(press("ArrowDown")).toBe("Haus 0");
  expect(document.querySelectorAll("[role=option]").length).toBeLessThan(200);
  expect(press("ArrowUp")).toBe("Haus 999");
  expect(press("z")).toBe("Zaun");
  expect(press("ArrowDown")).toBe("Haus 701");
  press("Enter");
  expect(field.value).toBe("Haus 701");
});
