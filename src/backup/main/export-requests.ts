// The requests that write a note, or the whole wiki, to a file that the user chooses.
import { once } from "node:events";
import { copyFile, mkdtemp, open, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import { messageOf } from "../../basics/common/errors";
import { atomicWriteFileSync } from "../../basics/main/atomic-write";
import { replaceFile } from "../../basics/main/replace-file";
import { type AnswersTo, anyValue, askingWindow, fromMainWindow } from "../../bridge/main/registry";
import type { Desktop, DesktopWindow } from "../../desktop/desktop";
import { tMain } from "../../i18n/main/i18n-main";
import { liveWindow } from "../../shell/main/shell";
import type { OpenProject } from "../../wiki/common/records";
import { requireOpenPath } from "../../wiki/main/project";
import type { ExportResult } from "../common/channels";
import { stopIfAborted } from "./backup-error";
import { writeHtmlExportFile } from "./html-export";
import { followExport } from "./running-exports";
import { zipProjectTo } from "./wiki-archive";

/**
 * Project and window come as functions, so that a request works with what is open when it arrives
 * and not with what was open at registration.
 */
export interface ExportParts {
  desktop: Pick<Desktop, "chooseSaveFile">;
  getCurrentProject: () => OpenProject;
  getMainWindow: () => DesktopWindow | undefined;
  isWikiChanging?: () => boolean;
}

interface ExportedFile {
  title: string;
  name: string;
  filter: string;
  /**
   * Without the dot, as the filter of the dialog takes it.
   */
  extension: string;
}

const PDF_END_LENGTH = 1024;
const MAX_EXPORT_BYTES = 50 * 1024 * 1024;

/**
 * Each request builds the texts of its dialog and gives saveAs a function that writes to the
 * chosen path. What the page sends arrives as unknown, so it passes requireText or
 * sanitizeSuggestedName before use.
 */
export function exportRequests(
  parts: ExportParts & { fontsFolder: string },
): AnswersTo<`export:${string}`> {
  return {
    "export:saveHtml": fromMainWindow([anyValue, anyValue], (html, suggestedName) => {
      // Checked before the dialog opens, so nobody picks a place for a text that is then refused.
      const text = requireText(html);
      const file = {
        title: tMain("dialog.exportHtmlTitle"),
        name: sanitizeSuggestedName(suggestedName, "notiz.html"),
        filter: tMain("dialog.htmlFilter"),
        extension: "html",
      };
      // Taken before the dialog: the pictures come from the wiki that was open at the request,
      // even if another is opened while the user chooses.
      const projectPath = requireOpenPath(parts.getCurrentProject());
      const from = { fontsFolder: parts.fontsFolder, projectPath };
      return saveAs(parts, file, (path) => writeHtmlExportFile(path, text, from));
    }),
    "export:saveMarkdown": fromMainWindow([anyValue, anyValue], (markdown, suggestedName) => {
      const text = requireText(markdown);
      const file = {
        title: tMain("dialog.exportMarkdownTitle"),
        name: sanitizeSuggestedName(suggestedName, "notiz.md"),
        filter: tMain("dialog.markdownFilter"),
        extension: "md",
      };
      return saveAs(parts, file, (path) => atomicWriteFileSync(path, text));
    }),
    "export:notePdf": fromMainWindow([askingWindow, anyValue], (window, suggestedName) => {
      const file = {
        title: tMain("dialog.exportPdfTitle"),
        name: sanitizeSuggestedName(suggestedName, "notiz.pdf"),
        filter: tMain("dialog.pdfFilter"),
        extension: "pdf",
      };
      // followExport begins only once a path is chosen, so an open dialog doesn't count as a
      // running export.
      return saveAs(parts, file, (path) =>
        followExport("pdf", parts.getMainWindow, (signal) => printTo(window, path, signal)),
      );
    }),
    "export:projectZip": fromMainWindow([], () => exportProjectZip(parts)),
  };
}

/** The form for others: without passwords and addresses. */
export async function exportProjectZip(parts: ExportParts): Promise<ExportResult> {
  const { isWikiChanging } = parts;
  // Fixed before the dialog too, since it names the archive and is what gets packed: a wiki in
  // "/home/Notizen" suggests "Notizen-backup.zip".
  const projectPath = requireOpenPath(parts.getCurrentProject());
  const file = {
    title: tMain("dialog.exportZipTitle"),
    name: `${basename(projectPath)}-backup.zip`,
    filter: tMain("dialog.zipFilter"),
    extension: "zip",
  };
  return saveAs(parts, file, (path) =>
    followExport("zip", parts.getMainWindow, (signal, onProgress) =>
      zipProjectTo(projectPath, path, {
        sanitizeConfig: true,
        signal,
        onProgress,
        isWikiChanging,
      }),
    ),
  );
}

/**
 * The engine prints into a folder of its own, and only a whole print is copied to the temporary
 * path from replaceFile. A failed, unfinished or stopped print throws before that copy.
 */
function printTo(window: DesktopWindow, path: string, signal: AbortSignal): Promise<void> {
  return replaceFile(path, async (temporaryPath) => {
    // Where it can't be written, the system says why; the engine's own text would reach the user.
    await writeFile(temporaryPath, "");
    // The engine can't be stopped, but without a folder it leaves nothing behind.
    const folder = await mkdtemp(join(tmpdir(), "vrelka-print-"));
    try {
      const printedPath = join(folder, "note.pdf");
      // Turns the abort into a rejection, which ends the race below without waiting for the
      // engine.
      const stopped = once(signal, "abort").then(() => stopIfAborted(signal));
      // A failed print is logged and yields undefined, which the check below treats like an
      // unfinished one. An error while endsAsPdf reads the file isn't caught here and rejects the
      // race.
      const printed = window.printToPdf(printedPath).then(
        () => endsAsPdf(printedPath),
        (error) => console.error("[Vrelka Wiki] PDF:", messageOf(error)),
      );
      const isWhole = await Promise.race([printed, stopped]);
      if (!isWhole) throw new Error(tMain("err.export.pdfUnfinished"));
      // Has to be awaited inside the try, because the finally removes the folder with the source.
      await copyFile(printedPath, temporaryPath);
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  });
}

/** The engine also calls a printing finished whose page has gone meanwhile. */
async function endsAsPdf(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    // Reads only the tail: 5000 bytes give a buffer of 1024 read from position 3976, and 300 bytes
    // are read whole from position 0.
    const end = Buffer.alloc(Math.min(size, PDF_END_LENGTH));
    await file.read(end, 0, end.length, size - end.length);
    // Searched in the whole tail, since a line break or more may follow the marker.
    return end.includes("%%EOF");
  } finally {
    await file.close();
  }
}

/**
 * A cancelled dialog is an answer and not an error. A failed write rejects, so "saved: true" is
 * only given once the write has ended well.
 */
async function saveAs(
  { desktop, getMainWindow }: ExportParts,
  { title, name, filter, extension }: ExportedFile,
  write: (path: string) => void | Promise<void>,
): Promise<ExportResult> {
  // Without a live window the dialog opens with no parent.
  const parent = liveWindow(getMainWindow());
  const filePath = await desktop.chooseSaveFile({
    ...(parent ? { parent } : {}),
    title,
    defaultPath: name,
    filters: [{ name: filter, extensions: [extension] }],
  });
  if (!filePath) return { saved: false };
  await write(filePath);
  return { saved: true, filePath };
}

/**
 * Counts bytes in UTF-8 and not characters, so "ä" weighs two. Exactly 50 MiB still passes, and so
 * does an empty text.
 */
function requireText(value: unknown): string {
  if (typeof value === "string" && Buffer.byteLength(value) <= MAX_EXPORT_BYTES) return value;
  throw new Error(tMain("err.setting.invalid"));
}

/**
 * Keeps the last part of a path only: "/tmp/ Kuchen.md" becomes "Kuchen.md". A name of nothing but
 * blanks or line breaks ends up empty and gives way to the fallback. The result is a suggestion,
 * which the user can change in the dialog.
 */
function sanitizeSuggestedName(raw: unknown, fallback: string): string {
  if (typeof raw !== "string" || raw.includes("\0")) return fallback;
  return (
    basename(raw)
      .replace(/[\r\n]/g, "")
      .trim() || fallback
  );
}
