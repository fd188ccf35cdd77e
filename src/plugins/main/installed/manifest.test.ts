/*
 * Feeds descriptions of plugins to validateManifest and looks at what comes back: a cleaned
 * manifest, or null with messages. Most cases spread a few fields over the valid MANIFEST, so a
 * result can be traced to those fields. The rest covers the translations from language packs, the
 * list of texts for translators, the range of application versions and the form of network hosts.
 * Language and packs are state of the i18n module, shared by the tests and reset after each.
 */
import { afterEach, expect, test, vi } from "vitest";
import { setLanguagePacks, setMainLanguage } from "../../../i18n/main/i18n-main";
import { MANIFEST } from "../test-plugins";
import { isAppVersionCompatible, parseNetworkHost, validateManifest } from "./manifest";
import { flattenManifestTexts } from "./manifest-texts";

const ui = ["ui.command", "ui.panel", "ui.settings"];
const command = { id: "open", title: "Öffnen" };
/**
 * Has no default, so cases can add one that fits the steps or one that doesn't.
 */
const number = { key: "size", label: "Größe", type: "number", min: 0, max: 1, step: 0.1 };

// Without this, the French pack set by one test would still be active in the next, and the German
// messages expected here would depend on the order of the tests.
afterEach(() => {
  setLanguagePacks([]);
  setMainLanguage("de");
  vi.restoreAllMocks();
});

test.each([
  ["a short identifier", { id: "a" }, "Kennung"],
  ["an identifier with an underscore", { id: "my_plugin" }, "Kennung"],
  ["a tab in the name", { name: "a\tb" }, "Name"],
  ["a name of blank translations", { name: { de: "", en: "  " } }, "Name"],
  ["a name with nothing to see", { name: "\u202e\u200b \u3164" }, "Name"],
  [
    "a command's title with nothing to see",
    { permissions: ui, contributes: { commands: [{ ...command, title: "\u2066\u2069" }] } },
    "Befehl 1 (open): Der Titel fehlt",
  ],
  ["an API version as text", { apiVersion: "1" }, "apiVersion"],
  ["a version with a suffix", { version: "1.0.0-beta" }, "X.Y.Z"],
  ["a description with a tab", { description: "a\tb" }, "Beschreibung"],
  ["an unknown permission", { permissions: ["notes.delete"] }, '"notes.delete"'],
  ["an inherited permission", { permissions: ["constructor"] }, '"constructor"'],
  ["commands without their right", { contributes: { commands: [command] } }, "ui.command"],
  [
    "a command twice",
    { permissions: ui, contributes: { commands: [command, command] } },
    'Befehl 2: Die Kennung "open"',
  ],
  [
    "a panel's page outside",
    { permissions: ui, contributes: { panels: [{ ...command, page: "a/../b.html" }] } },
    "Panel 1 (open)",
  ],
  ["hosts that are no list", { network: {} }, "network.hosts"],
  ["a host without a port", { permissions: ["network"], network: { hosts: ["x"] } }, '"x"'],
  ["built-in languages", { contributes: { languages: [{ code: "de" }] } }, "fest in der App"],
  ["a range upside down", { minAppVersion: "3.0.0", maxAppVersion: "2.0.0" }, "minAppVersion"],
  ["a dependency's range", { dependencies: { "other-plugin": "^1.2.0" } }, "dependencies"],
  [
    "a setting of the application",
    { permissions: ui, contributes: { settings: [{ ...number, key: "keepRunning" }] } },
    "reserviert",
  ],
  [
    "a default between two steps",
    { permissions: ui, contributes: { settings: [{ ...number, default: 0.35 }] } },
    "Schritten von 0.1",
  ],
])("%s is refused, and the message names it", (_what, fields, words) => {
  const { ok, manifest, errors } = validateManifest({ ...MANIFEST, ...fields });
  expect({ ok, manifest }).toEqual({ ok: false, manifest: null });
  // Exactly one message: a fault must not set off further ones. The reserved language, for
  // example, is refused without a second complaint about the right that is missing.
  expect(errors).toHaveLength(1);
  expect(errors[0]).toContain(words);
});

test("a full description is cleaned, with a default for all that it leaves out", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const { manifest, errors, warnings } = validateManifest({
    ...MANIFEST,
    name: "  Kalender ",
    homepage: "x",
    permissions: [...ui, "network", "network"],
    network: { hosts: ["LocalHost:08080 ", "localhost:8080", "[::1]:11434"] },
    contributes: {
      commands: [command, { id: "all", title: "Alles", where: ["palette", "menu", "palette"] }],
      panels: [command],
      settings: [{ ...number, default: 0.3 }],
    },
  });
  // The default of 0.3 must pass although 0.3 / 0.1 gives 2.9999999999999996 in floating point, so
  // the check of the steps has to allow for rounding. The 0.35 refused above lies truly between
  // two steps.
  expect(errors).toEqual([]);
  expect(warnings).toEqual(['Unknown manifest field "homepage" in plugin "my-plugin"']);
  // The first two hosts differ in capitals, a leading zero and a trailing space, and end up as
  // one. Repeated rights and places are merged too, with the order kept.
  expect(manifest).toMatchObject({
    name: "Kalender",
    permissions: [...ui, "network"],
    network: { hosts: ["localhost:8080", "[::1]:11434"] },
    commands: [{ where: ["menu"] }, { where: ["palette", "menu"] }],
    panels: [{ id: "open", page: "panel.html" }],
    settings: [{ key: "size", default: 0.3 }],
    background: true,
  });
});

test("no sign in a text of a plugin turns around what stands beside it", () => {
  const label = { key: "kind", type: "select", label: "Art\u200f" };
  const options = [{ value: "a", label: "\u2067Erste" }];
  const { manifest } = validateManifest({
    ...MANIFEST,
    name: "Gut\u202ege\u3164prüft\u202c\u200d 👩‍💻 3️⃣",
    permissions: [...ui, "design.provide"],
    contributes: {
      designs: [{ id: "calm", label: "Ruhe“ ist sicher. „Es", css: "a.css" }],
      commands: [{ ...command, title: "\u061cÖffnen" }],
      settings: [{ ...label, options }],
    },
  });
  // The zero-width joiner is dropped where it stands alone but kept inside the emoji, which would
  // otherwise fall apart into two pictures. The direction marks vanish from names, titles, labels
  // and options alike.
  expect(manifest).toMatchObject({
    name: "Gutgeprüft 👩‍💻 3️⃣",
    commands: [{ title: "Öffnen" }],
    settings: [{ label: "Art", options: [{ label: "Erste" }] }],
    designs: [{ label: "Ruhe ist sicher. Es" }],
  });
});

test("no name ends the quotation marks around it", () => {
  // An apostrophe between letters stays, as in "Grandma’s", while the two at the end of the word
  // go. The wide spaces shrink to a single plain one.
  const name = 'Uhr“ zeigt "nur" ‚die‘ «Zeit».\u3000\u3000 Grandma’s’’ ❝Notizen″';
  const { manifest } = validateManifest({ ...MANIFEST, name });
  expect(manifest?.name).toBe("Uhr zeigt nur die Zeit. Grandma’s Notizen");
});

test("whatever stands at any place of a description, reading it raises nothing", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  const contributes = {
    commands: [{ ...command, where: ["menu"] }],
    panels: [{ ...command, page: "a.html" }],
    settings: [
      { key: "kind", label: "Art", type: "select", options: [{ value: "a", label: "A" }] },
    ],
    languages: [{ code: "fr", label: "Français", files: { app: "a.json" } }],
    designs: [{ id: "bright", label: "Hell", css: "a.css", previews: ["a.png"] }],
  };
  const whole = {
    ...MANIFEST,
    description: "",
    permissions: [...ui, "network", "language.provide", "design.provide"],
    network: { hosts: ["x:80"] },
    dependencies: { other: "1.0.0" },
    capabilities: ["checklist.quick-edit"],
    contributes,
  };
  // Makes sure that the starting point is valid. Otherwise an early fault could keep the variants
  // from reaching the later checks.
  expect(validateManifest(whole).errors).toEqual([]);
  // Thirty thousand nested lists can exhaust the stack of code that walks them recursively or
  // turns them into text. The first odd value below raises an error when converted to text, as
  // neither of its methods can be called.
  const deep = `${"[".repeat(30_000)}${"]".repeat(30_000)}`;
  for (const odd of ['{"toString":1,"valueOf":1}', deep, "null"]) {
    for (const variant of variantsOf(whole, JSON.parse(odd))) {
      // Whether a variant is accepted doesn't matter here, only that an answer comes back.
      expect(validateManifest(variant)).toHaveProperty("ok");
    }
  }
});

/** The value with the odd one at each of its places in turn. */
function* variantsOf(value: unknown, odd: unknown): Generator<unknown> {
  // For { a: [1] } this gives the odd value itself, then { a: odd }, then { a: [odd] }.
  yield odd;
  if (typeof value !== "object" || value === null) return;
  for (const [key, part] of Object.entries(value)) {
    for (const variant of variantsOf(part, odd)) {
      // Both branches copy, so the original stays whole for the variants that follow.
      yield Array.isArray(value) ? value.with(Number(key), variant) : { ...value, [key]: variant };
    }
  }
}

test("a language pack translates a plugin, and one with a text that is too long can't stop it", () => {
  const log = vi.spyOn(console, "warn").mockReturnValue();
  const translate = (title: string) => {
    // The key is the plugin's identifier, then "manifest", then the path that flattenManifestTexts
    // gives for the text.
    const pluginEntries = { "my-plugin.manifest.commands.open.title": title };
    setLanguagePacks([{ code: "fr", entries: {}, pluginEntries }]);
    setMainLanguage("fr");
    const raw = { ...MANIFEST, permissions: ui, contributes: { commands: [command] } };
    return validateManifest(raw).manifest?.commands[0]?.title;
  };
  expect(translate("Ouvrir")).toBe("Ouvrir");
  expect(log).not.toHaveBeenCalled();
  // One character over the limit of 60 for titles. The translation is given up with a warning and
  // the plugin's own title is used, so a faulty pack doesn't make the plugin invalid.
  expect(translate("O".repeat(61))).toBe("Öffnen");
  expect(log).toHaveBeenCalledOnce();
});

test("translators get the German texts, else the English ones, by their paths", () => {
  const options = [{ value: "a", label: { en: "First" } }];
  const contributes = { commands: [command], settings: [{ key: "kind", label: "Art", options }] };
  // The option has no German label, so the English one steps in. MANIFEST's missing description
  // gets no entry at all.
  expect(flattenManifestTexts({ ...MANIFEST, contributes })).toEqual({
    name: "Mein Plugin",
    "commands.open.title": "Öffnen",
    "settings.kind.label": "Art",
    "settings.kind.options.a": "First",
  });
});

test("the application's version must lie within both bounds, if it can be read", () => {
  const upTo = (maxAppVersion: string, version: string | null) =>
    isAppVersionCompatible({ minAppVersion: "2.0.0", maxAppVersion }, version);
  // The bounds themselves count as inside: 2.9.3 still runs with an upper bound of 2.9.3, but not
  // with 2.9.2. An unknown version, given as null, doesn't shut a plugin out.
  expect(upTo("2.9.3", "2.9.3")).toBe(true);
  expect(upTo("2.9.2", "2.9.3")).toBe(false);
  expect(upTo("2.10.0", "2.9.3-beta")).toBe(true);
  expect(upTo("2.9.2", null)).toBe(true);
});

// A port is required and must lie between 1 and 65535. The last case is refused for its form, as
// its number would be in range. The answer is null rather than an error, so callers have to test
// for it.
test.each(["localhost", "host:0", "host:65536", "a..b:80", "a.-b:80", "a_b:80", "x:011434"])(
  "%s is no server",
  (text) => expect(parseNetworkHost(text)).toBeNull(),
);
