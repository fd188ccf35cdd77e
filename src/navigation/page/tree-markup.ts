// The fixed markup of the tree's rows. Its classes are what the style sheets of the designs go by.

const svg = (body: string) =>
  `<svg viewBox="0 0 16 16" fill="none" stroke="currentColor" stroke-width="1.5" stroke-linecap="round" stroke-linejoin="round">${body}</svg>`;

export const TREE_ICONS = {
  grip: svg('<path d="M6 4h.01M10 4h.01M6 8h.01M10 8h.01M6 12h.01M10 12h.01"/>'),
  note: svg(
    '<path d="M9 2H4.5A1.5 1.5 0 0 0 3 3.5v9A1.5 1.5 0 0 0 4.5 14h7a1.5 1.5 0 0 0 1.5-1.5V6zM9 2v4h4M5.75 9h4.5M5.75 11.5h3"/>',
  ),
};

/**
 * Holds the looks of more than one design at once. A drag that starts on it finds its entry
 * through the row around it.
 */
const HANDLE = `<span class="row-handle" draggable="true" aria-hidden="true"><span class="rh-classic">⠿</span><span class="rh-tree">${TREE_ICONS.grip}</span></span>`;

/** Each design shows one: a chevron that points right, and before it what stands for that at rest. */
const INDICATORS = [
  indicator("classic", "", "classic", "m4.5 2.5 3.5 3.5-3.5 3.5"),
  indicator("d2", atRest("dot"), "arc", "M4.5 2.5q4.5 3.5 0 7"),
  indicator("d3", atRest("bar"), "tri", "M4.5 3v6L9 6z"),
  indicator(
    "d4",
    atRest("dots", '<span class="g-dot-mini"></span>'.repeat(2)),
    "sweep",
    "M4 2.5Q5 5 8.5 6 5 7 4 9.5",
  ),
].join("");

/**
 * The nesting is relied on elsewhere: keyboard focus looks for `.group-header-row` and
 * `.group-list` as direct children of the row. Path, type, label and count are left for the caller
 * to fill in.
 */
export const copyCategoryRow = template(
  `<li class="nav-group" role="treeitem" tabindex="-1"><div class="group-header-row">${HANDLE}<div class="group-header"><span class="g-chevron-badge" aria-hidden="true">${INDICATORS}</span><span class="g-spine" aria-hidden="true"></span><span class="g-icon" aria-hidden="true"></span><span class="g-label"></span><span class="g-count"></span></div><button type="button" class="tree-inline-btn" tabindex="-1"></button></div><ul class="group-list" role="group"></ul></li>`,
);

/**
 * The type is the same for every note and so stands in the markup, where the drag handlers read
 * it.
 */
export const copyNoteRow = template(
  `<li class="nav-item-row" data-type="note" role="treeitem" tabindex="-1">${HANDLE}<a class="nav-link"><span class="nl-icon" aria-hidden="true"></span><span class="nl-icon-tree" aria-hidden="true">${TREE_ICONS.note}</span><span class="nl-title"></span></a></li>`,
);

/** Copying is much faster than building each of a thousand rows. */
function template(markup: string): () => HTMLElement {
  // The markup is parsed once, when the module loads, and each call only clones the result. Only
  // the first element is kept, so the markup needs a single root.
  const holder = document.createElement("template");
  holder.innerHTML = markup;
  const row = holder.content.firstElementChild as HTMLElement;
  // The clone is deep, but listeners are not copied; whoever needs one adds it to the copy.
  return () => row.cloneNode(true) as HTMLElement;
}

/**
 * `content` goes into the markup unescaped, so pass only fixed markup.
 */
function atRest(look: string, content = ""): string {
  return `<span class="g-chevron-standby g-chevron-${look}">${content}</span>`;
}

function indicator(design: string, mark: string, look: string, path: string): string {
  return `<span class="g-indicator-${design}">${mark}<svg class="g-chevron g-chevron-${look}" viewBox="0 0 12 12"><path d="${path}"/></svg></span>`;
}

/**
 * The cast hides a null, so ask only for parts that the row is sure to have. The first match in
 * document order wins: in a category that is its own header, before those of nested rows.
 */
export const part = (row: Element, selector: string): HTMLElement =>
  row.querySelector(selector) as HTMLElement;
