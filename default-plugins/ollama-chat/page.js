// Texts and elements, as the scripts of the panel use them.

function t(key, values = {}) {
  const own = DICT[VrelkaPlugin.language] ?? DICT.en;
  const text = VrelkaPlugin.languageTexts[key] ?? own[key];
  return text.replace(/\{(\w+)\}/g, (_, name) => values[name]);
}

/** Fills what the page names by `data-text` and `data-label`. */
function translate(root) {
  for (const element of root.querySelectorAll("[data-text]")) {
    element.textContent = t(element.dataset.text);
  }
  for (const element of root.querySelectorAll("[data-label]")) {
    element.ariaLabel = t(element.dataset.label);
  }
}

const byId = (id) => document.getElementById(id);

function make(tag, properties, ...children) {
  const element = Object.assign(document.createElement(tag), properties);
  element.append(...children);
  return element;
}

const button = (properties, ...children) =>
  make("button", { type: "button", ...properties }, ...children);
