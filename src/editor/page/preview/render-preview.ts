// Turns the Markdown of a note into the markup of its preview.
import type { NoteIndexEntry } from "../../common/preview/inline-passes";
import { prepareMarkdown } from "../../common/preview/source-passes";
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
export function renderPreview(markdown: unknown, options: PreviewOptions = {}): string {
  const prepared = prepareMarkdown(String(markdown || ""), options.noteIndex);
  return sanitizePreviewHtml(convertMarkdown(prepared), {
    ...prepared,
    projectPath: options.projectPath ?? null,
    standalone: options.standalone ?? false,
  });
}
