// The names of a ZIP's entries, made comparable.
import { posix } from "node:path";

/** Two entries whose names give the same text here would become the same file. */
export function normalizeZipEntryPath(entryPath: string | null | undefined): string {
  return normalizeZipEntryPathKeepForm(entryPath).normalize("NFC");
}

/** Keeps the Unicode form of the archive, in which the file was named. */
export function normalizeZipEntryPathKeepForm(entryPath: string | null | undefined): string {
  return posix
    .normalize((entryPath ?? "").replaceAll("\\", "/"))
    .replace(/^(?:\.\/)+/, "")
    .replace(/\/+$/, "");
}
