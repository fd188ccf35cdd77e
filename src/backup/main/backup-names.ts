// The names of backup files: the wiki's id, the local day, and the time of a manual backup.

const BACKUP = "backup-(?:[0-9a-f]{8}-)?\\d{4}-\\d{2}-\\d{2}(?:-\\d{6}(?:-\\d+)?)?\\.zip";

export const BACKUP_FILENAME_RE = new RegExp(`^${BACKUP}$`);
/** Of an archive that is being written; the number is that of the process. */
export const BACKUP_TEMP_FILENAME_RE = new RegExp(`^${BACKUP}\\.tmp-\\d+$`);
