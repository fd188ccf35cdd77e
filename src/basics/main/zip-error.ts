// What is wrong with a ZIP archive. Backups keep these codes in their record, hence the names.

export interface ZipError extends Error {
  code: `BACKUP_ZIP_${ZipFault}`;
  /** Two entries would become one file. Such an archive is never unpacked, not even in part. */
  duplicatePath?: true;
}

/** Built wrongly; built in a way that is not read here; damaged data; more data than allowed. */
export type ZipFault = "INVALID" | "UNSUPPORTED" | "INTEGRITY" | "TOO_LARGE";

export function zipError(fault: ZipFault, message: string, options?: ErrorOptions): ZipError {
  return Object.assign(new Error(message, options), { code: `BACKUP_ZIP_${fault}` as const });
}
