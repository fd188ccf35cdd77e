// Replaces tokens in the text of a document fragment.
import { type Placeholders, restoreSource } from "../../common/preview/placeholders";

export function placeholderPattern({ prefix }: Placeholders, kind: string): RegExp {
  return new RegExp(`${prefix}${kind}@@`, "g");
}

/** Leaves code alone unless told otherwise; a match stays text when `makeNode` returns nothing. */
export function replacePlaceholdersInTextNodes(
  root: Node,
  pattern: RegExp,
  makeNode: (match: RegExpExecArray, parent: Element) => Node | null,
  { inCode = false } = {},
): void {
  for (const node of textNodes(root)) {
    const matches = [...node.data.matchAll(pattern)];
    const parent = node.parentElement;
    if (matches.length === 0 || (!inCode && parent?.closest("code, pre"))) continue;
    const pieces: (Node | string)[] = [];
    let end = 0;
    for (const match of matches) {
      const made = makeNode(match, parent ?? document.createElement("div"));
      if (!made) continue;
      pieces.push(node.data.slice(end, match.index), made);
      end = match.index + match[0].length;
    }
    if (pieces.length > 0) node.replaceWith(...pieces, node.data.slice(end));
  }
}

/** A token that found no place to become what it stands for turns into the note's text again. */
export function restoreLeftoverPlaceholders(
  root: DocumentFragment,
  placeholders: Placeholders,
  where: "attributes" | "texts",
): void {
  if (where === "texts") {
    for (const node of textNodes(root)) {
      if (node.data.includes(placeholders.prefix)) {
        node.data = restoreSource(node.data, placeholders);
      }
    }
    return;
  }
  for (const element of root.querySelectorAll("*")) {
    for (const attribute of element.attributes) {
      if (attribute.value.includes(placeholders.prefix)) {
        attribute.value = restoreSource(attribute.value, placeholders);
      }
    }
  }
}

export function textNodes(root: Node): Text[] {
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  const nodes: Text[] = [];
  while (walker.nextNode()) nodes.push(walker.currentNode as Text);
  return nodes;
}
