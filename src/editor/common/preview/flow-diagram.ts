// Draws a fenced flow diagram: each line is a row of nodes joined by arrows.
import { escapeHtml } from "../../../basics/common/escape-html";
import { headerTitle, titleLine } from "./block-title";
import { type FencedBlock, renderBlocksToPlaceholders } from "./fenced-blocks";
import { previewLabel } from "./labels";
import type { PassResult, Placeholders } from "./placeholders";

/**
 * Stands only between nodes, so a row of three nodes has two arrows.
 */
const ARROW =
  '<div class="diagramm-arrow"><span class="diagramm-arrow-line"></span><span class="diagramm-arrow-head">▶</span></div>';

export function renderDiagrammeToPlaceholders(
  text: string,
  placeholders: Placeholders,
): PassResult<string> {
  return renderBlocksToPlaceholders(text, placeholders, "DIAGRAMM", "diagramm", diagramHtml);
}

function diagramHtml({ header, lines }: FencedBlock): string {
  let title = headerTitle(header);
  const rows: string[] = [];
  // A title line can stand anywhere and adds no row. If several give a title, the last one counts;
  // an empty one changes nothing.
  for (const line of lines) {
    const newTitle = titleLine(line.trim());
    if (newTitle !== undefined) title = newTitle || title;
    else rows.push(rowHtml(line));
  }
  return `<div class="diagramm-card"><div class="diagramm-header"><span class="diagramm-title">${escapeHtml(title || previewLabel("flowChart"))}</span></div><div class="diagramm-body">${rows.join("")}</div></div>`;
}

/**
 * Brackets around a node are optional, and both ways of writing the arrow can be mixed: "[Start]
 * -> Prüfen → Ende" gives three nodes. Empty pieces are dropped, so a doubled arrow leaves no
 * empty box and a blank line gives no row at all. A line without an arrow is a row with a single
 * node.
 */
function rowHtml(line: string): string {
  const nodes = line
    .split(/->|→/)
    .map((node) =>
      node
        .trim()
        .replace(/^\[(.*)\]$/, "$1")
        .trim(),
    )
    .filter(Boolean)
    .map((node) => `<div class="diagramm-node">${escapeHtml(node)}</div>`);
  return nodes.length > 0 ? `<div class="diagramm-flow-row">${nodes.join(ARROW)}</div>` : "";
}
