// Lets through only presentational markup, then adds to the clean fragment what the sanitiser
// would have removed: formulas, links between notes, checkboxes, sizes, buttons and markers.
import DOMPurify, { type Config } from "dompurify";
import type { Steps } from "../../../basics/common/steps";
import type { Formula } from "../../common/preview/inline-passes";
import { previewLabel } from "../../common/preview/labels";
import type { PreparedMarkdown } from "../../common/preview/source-passes";
import { formulaHtml } from "./formula";
import { wrapPreviewImages } from "./preview-images";
import {
  addCodeCopyButtons,
  applyProgress,
  breakEndlessWords,
  insertTaskCheckboxes,
  labelTaskCheckboxes,
  markKanbanCards,
  markPreviewTables,
  restrictPreviewLinks,
} from "./preview-markers";
import { LINE_ATTRIBUTE, takeLines } from "./source-lines";
import {
  placeholderPattern,
  replacePlaceholdersInTextNodes,
  restoreLeftoverPlaceholders,
} from "./text-placeholders";

export interface SanitizeContext extends Omit<PreparedMarkdown, "text" | "blocks" | "callouts"> {
  projectPath: string | null;
  /** The markup leaves the application, so pictures get addresses that hold outside it. */
  standalone: boolean;
}

// Only elements that show something: none that runs scripts or styles, loads content or sends forms.
const PREVIEW_ALLOWED_TAGS = (
  "a abbr b blockquote br caption cite code col colgroup dd del details dfn div dl dt em figcaption " +
  "figure h1 h2 h3 h4 h5 h6 hr i img ins kbd label li mark ol p pre q s samp small span strong sub " +
  "summary sup table tbody td tfoot th thead tr u ul var"
).split(" ");

const PREVIEW_ALLOWED_ATTR =
  `align alt aria-hidden class colspan ${LINE_ATTRIBUTE} href reversed rowspan scope src start title open`.split(
    " ",
  );

// `attachment:` and `icon:` sources get their real address in `wrapPreviewImages`.
const PREVIEW_URI_PATTERN =
  /^(?:(?:https?|file|attachment|icon|incoming-image):|assets\/icon-library\/)/i;

/** The classes of what we draw ourselves. Others could make a note look like the application. */
const OWN_CLASS =
  "(?:callout|code-block|fixed-size|lang|list-part|hljs|summen-checkliste-card|" +
  "(?:balken|balkendiagramm|callout|diagramm|hljs|kanban|language|saeulen|saeulendiagramm|sum)-[\\w-]+)";
const ADDED_CLASS =
  "(?:(?:color|pct)-\\w+|checked|paid|open|total|note|tip|warning|danger|abstract|example|info|\\w+_)";
const OWN_CLASSES = new RegExp(`^${OWN_CLASS}(?: (?:${OWN_CLASS}|${ADDED_CLASS}))*$`);

const COMMON_CONFIG: Config = {
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
  KEEP_CONTENT: true,
  SANITIZE_DOM: true,
};

const PREVIEW_SANITIZE_CONFIG: Config = {
  ...COMMON_CONFIG,
  ALLOWED_TAGS: PREVIEW_ALLOWED_TAGS,
  ALLOWED_ATTR: PREVIEW_ALLOWED_ATTR,
  ALLOWED_URI_REGEXP: PREVIEW_URI_PATTERN,
  // The address rule would otherwise judge the values of these too.
  ADD_URI_SAFE_ATTR: PREVIEW_ALLOWED_ATTR.filter((name) => name !== "href" && name !== "src"),
};

const MATH_SANITIZE_CONFIG: Config = {
  ...COMMON_CONFIG,
  ALLOWED_TAGS: ["path", "span", "svg"],
  ALLOWED_ATTR:
    "aria-hidden class d height preserveaspectratio style title viewbox width xmlns".split(" "),
};

/** The element belongs to a document of its own: its pictures load once it is shown. */
export function* sanitizePreviewHtml(
  pieces: readonly string[],
  context: SanitizeContext,
): Steps<HTMLElement> {
  const inert = document.implementation.createHTMLDocument();
  const fragment = inert.createDocumentFragment();
  const { placeholders } = context;
  const formulas = yield* typesetFormulas(context.formulas);
  let tasks = 0;
  const steps: ((piece: DocumentFragment) => void)[] = [
    (piece) => dropForeignClasses(piece),
    (piece) => alignCells(piece),
    (piece) => restoreLeftoverPlaceholders(piece, placeholders, "attributes"),
    (piece) => markHighlights(piece),
    (piece) => {
      const pattern = placeholderPattern(placeholders, "MATH(\\d+)");
      replacePlaceholdersInTextNodes(
        piece,
        pattern,
        ([, index]) => formulas[Number(index)] ?? null,
      );
    },
    (piece) => insertWikiLinkAnchors(piece, context),
    (piece) => {
      tasks = insertTaskCheckboxes(piece, placeholders, tasks);
    },
    (piece) => restoreLeftoverPlaceholders(piece, placeholders, "texts"),
    (piece) => labelTaskCheckboxes(piece),
    (piece) => applyProgress(piece),
    (piece) => restrictPreviewLinks(piece),
    (piece) => breakEndlessWords(piece),
    (piece) => addCodeCopyButtons(piece),
  ];
  for (const html of pieces) {
    const piece = cleanFragment(html, PREVIEW_SANITIZE_CONFIG);
    yield;
    for (const step of steps) {
      step(piece);
      yield;
    }
    fragment.append(piece);
  }
  // These are numbered over the whole note.
  markKanbanCards(fragment);
  markPreviewTables(fragment);
  wrapPreviewImages(fragment, context);
  yield;
  const root = inert.createElement("div");
  root.className = "preview-content";
  root.append(fragment);
  takeLines(root);
  return root;
}

function cleanFragment(html: string, config: Config): DocumentFragment {
  const fragment = DOMPurify.sanitize(html, { ...config, RETURN_DOM_FRAGMENT: true });
  return fragment ?? document.createDocumentFragment();
}

function dropForeignClasses(fragment: DocumentFragment): void {
  for (const element of fragment.querySelectorAll("[class]")) {
    if (!OWN_CLASSES.test(element.className)) element.removeAttribute("class");
  }
}

/** An attribute that the style sheets can't override becomes a class. */
function alignCells(fragment: DocumentFragment): void {
  for (const cell of fragment.querySelectorAll("th[align], td[align]")) {
    const alignment = cell.getAttribute("align")?.toLowerCase() ?? "";
    if (cell.attributes.length !== 1 || !/^(?:left|center|right)$/.test(alignment)) continue;
    cell.removeAttribute("align");
    cell.className = `markdown-align-${alignment}`;
  }
}

/** Text between two pairs of equals signs; it never spans an element. */
function markHighlights(fragment: DocumentFragment): void {
  replacePlaceholdersInTextNodes(fragment, /==([^=\n]+)==/g, ([, text = ""]) => {
    const mark = document.createElement("mark");
    mark.textContent = text;
    return mark;
  });
}

/** A paragraph can hold thousands, and each takes its time. */
function* typesetFormulas(formulas: readonly Formula[]): Steps<HTMLElement[]> {
  const typeset: HTMLElement[] = [];
  for (const formula of formulas) {
    const wrapper = document.createElement("span");
    wrapper.className = formula.displayMode ? "math-a11y math-display" : "math-a11y";
    wrapper.setAttribute("role", "math");
    wrapper.setAttribute("aria-label", formula.source.slice(0, 500));
    wrapper.append(cleanFragment(formulaHtml(formula), MATH_SANITIZE_CONFIG));
    for (const child of wrapper.children) child.setAttribute("aria-hidden", "true");
    typeset.push(wrapper);
    yield;
  }
  return typeset;
}

function insertWikiLinkAnchors(
  fragment: DocumentFragment,
  { wikiLinks, placeholders }: SanitizeContext,
): void {
  const pattern = placeholderPattern(placeholders, "WIKILINK(\\d+)");
  replacePlaceholdersInTextNodes(fragment, pattern, ([, index], parent) => {
    const link = wikiLinks[Number(index)];
    if (!link) return null;
    // A link can't stand in another one.
    if (parent.closest("a")) return document.createTextNode(link.display);
    const anchor = document.createElement("a");
    anchor.textContent = link.display;
    anchor.href = "#";
    anchor.className = "wiki-link";
    if (link.relPath === null) {
      anchor.classList.add("wiki-link-missing");
      anchor.dataset.wikilinkCreate = link.target;
      anchor.title = previewLabel("missingLink");
    } else {
      anchor.dataset.wikilinkTarget = link.relPath;
    }
    return anchor;
  });
}
