// Turns the Markdown of a note into the markup of its preview.

import { finish, type Steps } from "../../../basics/common/steps";
import type { NoteIndexEntry } from "../../common/note-index";
import { prepareInSteps } from "../../common/preview/source-passes";
import { convertMarkdown } from "./converter";
import { sanitizePreviewHtml } from "./preview-sanitizer";

export interface PreviewOptions {
  /** Every note of the wiki; without it every wiki link counts as missing. */
  noteIndex?: readonly NoteIndexEntry[];
  /** The open wiki's folder; without it attachments show no picture. */
  projectPath?: string | null;
  /** For a file that leaves the application: attachments get their file addresses. */
  standalone?: boolean;
}

/**
 * Formulas and colours in code need libraries that load on first use: draw again when
 * `onPreviewLibraryLoaded` calls, or wait for `loadPreviewLibraries` first.
 */
export function renderPreview(markdown: unknown, options?: PreviewOptions): string {
  return finish(renderInSteps(markdown, options)).outerHTML;
}

/** For the preview beside the editor: a long note must not keep its keys waiting. */
export function* renderInSteps(
  markdown: unknown,
  { noteIndex, projectPath = null, standalone = false }: PreviewOptions = {},
): Steps<HTMLElement> {
  const prepared = yield* prepareInSteps(String(markdown || ""), noteIndex);
  const pieces = yield* convertMarkdown(prepared);
  return yield* sanitizePreviewHtml(pieces, { ...prepared, projectPath, standalone });
}
