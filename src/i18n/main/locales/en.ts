// English texts of the back end: menu, tray, native dialogs and errors.
import type de from "./de";
import err from "./en-err";

/**
 * Key names are identifiers and stay the same as in the German object; only the values are
 * translated. Word order around a placeholder may change, but its name may not: with a count of 2,
 * restoreCorruptMsg reads "2 file(s) in the backup are damaged." The curly quotes around {path}
 * and {name} are part of the text and need no escaping inside the double-quoted strings, which
 * straight quotes would. packagesMissing ends in a colon because the command it announces is not
 * part of the string. The German object is imported as a type only, so this module does not load
 * it at run time and holds no German text to fall back on.
 */
export default {
  menu: {
    file: "File",
    openProject: "Open project folder …",
    exportZip: "Export project as ZIP …",
    quit: "Quit",
    edit: "Edit",
    undo: "Undo",
    redo: "Redo",
    cut: "Cut",
    copy: "Copy",
    paste: "Paste",
    selectAll: "Select all",
    findReplace: "Find and replace …",
    view: "View",
    reload: "Reload",
    devTools: "Developer tools",
    fullscreen: "Full screen",
    help: "Help",
    shortcuts: "Keyboard shortcuts",
    about: "About Vrelka-Wiki",
  },
  tray: {
    tooltip: "Vrelka-Wiki",
    openWindow: "Open window",
    openDashboard: "Open dashboard",
    checkUpdates: "Check for updates",
    backupRunning: "Backup running …",
    backupNow: "Create backup now",
    iconTheme: "Tray icon",
    iconAuto: "Automatic (system)",
    iconLight: "Light (for dark panel)",
    iconDark: "Dark (for light panel)",
    settings: "Settings…",
    quit: "Quit",
  },
  dialog: {
    restoreZipTitle: "Choose backup ZIP",
    restoreTargetTitle: "Choose a folder for the restored wiki",
    restoreInsideWiki: "Choose a folder outside your open wiki as the target.",
    restoreErr_RESTORE_ENCRYPTED:
      "This archive is encrypted. Unpack it with a ZIP program first. If there is a backup in it, restore that one; if there is a wiki in it, open the unpacked folder.",
    restoreErr_RESTORE_UNSAFE: "The backup contains an invalid entry and was not extracted.",
    restoreErr_RESTORE_TOO_MANY:
      "The backup contains an unrealistic number of files and was not extracted.",
    restoreErr_RESTORE_BOMB:
      "The backup has an unrealistic compression ratio and was not extracted.",
    restoreErr_RESTORE_NO_SPACE:
      "There is not enough free space on the target drive for this backup.",
    restoreErr_RESTORE_NAME_INVALID:
      "A file name in the backup is not allowed on this system (for example on Windows). The backup is not damaged but was not extracted.",
    restoreErr_BACKUP_ZIP_INVALID:
      "This file is not a backup of Vrelka-Wiki, or it is incomplete. Copy or download it again, or choose another backup.",
    restoreErr_BACKUP_ZIP_INTEGRITY:
      "This backup is damaged and cannot be restored even in part. Choose another backup.",
    restoreErr_BACKUP_ZIP_UNSUPPORTED:
      "Vrelka-Wiki cannot read this kind of ZIP file. Choose a backup that Vrelka-Wiki has made.",
    restoreNotice_noManifest:
      "This backup contains no checksums (older backup). The files could not be checked for damage.",
    restoreNotice_newerFormat:
      "This backup comes from a newer program version. The checksums could not be compared.",
    restoreNotice_skippedLinks: "Symbolic links in the backup were not restored.",
    restoreNotice_damagedArchive:
      "The backup archive was partially damaged. Only readable files were restored; the others are listed in WIEDERHERSTELLUNG-DEFEKTE-DATEIEN.txt.",
    restoreCorruptMsg: "{count} file(s) in the backup are damaged.",
    restoreDamagedMsg: "The backup archive is partially damaged.",
    restoreCorruptDetail:
      "You can restore the rest. Damaged files are left out and listed in WIEDERHERSTELLUNG-DEFEKTE-DATEIEN.txt.",
    restoreCorruptYes: "Restore anyway",
    restoreCorruptNo: "Cancel",
    restoreDone: "The backup was restored. The wiki is in {path}.",
    restoreFailed: "The backup was not restored.",
    restoreCorruptCanceled: "Restore canceled, nothing was created.",
    exportDoneTitle: "Export complete",
    exportDone: "Project exported as ZIP:\n{path}",
    exportFailedTitle: "Export failed",
    wikiMissingTitle: "Wiki not found",
    wikiMissingMessage: "The wiki you opened last cannot be reached.",
    wikiMissingDetail:
      "The wiki was not found at “{path}”. The folder may have been moved, renamed or deleted, or a drive may not be connected at the moment.",
    wikiInvalidDetail:
      "There is no readable Vrelka-Wiki (any more) in the folder “{path}”. The folder has not been changed.",
    wikiMissingNothingChanged: "Nothing has been deleted or changed.",
    openFallback: "Open “{name}”",
    openWizard: "Open setup assistant",
    moveProjectTitle: "Choose a new location for your wiki",
    selectProjectTitle: "Choose the project folder for Vrelka-Wiki",
    selectNewWikiTitle: "Choose a location for your new Vrelka-Wiki",
    selectBackupTitle: "Choose backup folder",
    exportZipTitle: "Export project as ZIP",
    zipFilter: "ZIP archive",
    exportHtmlTitle: "Export as HTML",
    htmlFilter: "HTML file",
    exportMarkdownTitle: "Export as Markdown file",
    markdownFilter: "Markdown file",
    exportPdfTitle: "Export as PDF",
    pdfFilter: "PDF file",
    addFileTitle: "Add file to Inbox",
    addImageTitle: "Add image to Inbox",
    imagesFilter: "Images",
  },
  start: {
    noProfile: "Vrelka-Wiki cannot create the folder for its settings: {folder}",
    packagesMissing:
      "Vrelka-Wiki still needs packages of your system. This command installs them in a terminal, then Vrelka-Wiki starts:",
  },
  err,
} satisfies typeof de;
