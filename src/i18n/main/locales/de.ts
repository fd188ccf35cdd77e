// German texts of the back end: menu, tray, native dialogs and errors.
import err from "./de-err";

/**
 * Plain strings grouped by the place that shows them, with the imported error texts attached
 * unchanged under `err`. Parts in braces such as {path}, {count} or {reason} are ordinary
 * characters here; nothing in this object fills them in, so a translation has to keep their
 * spelling exactly. With a count of 3, restoreCorruptMsg reads "3 Datei(en) im Backup sind
 * beschädigt."; the "(en)" lets one string serve singular and plural. Keys starting with
 * restoreErr_ end in an upper-case code, for example RESTORE_BOMB, so that part is an identifier
 * and not wording. The \n in exportDone puts the path on its own line.
 */
export default {
  menu: {
    file: "Datei",
    openProject: "Projektordner öffnen …",
    exportZip: "Projekt als ZIP exportieren …",
    quit: "Beenden",
    edit: "Bearbeiten",
    undo: "Rückgängig",
    redo: "Wiederholen",
    cut: "Ausschneiden",
    copy: "Kopieren",
    paste: "Einfügen",
    selectAll: "Alles auswählen",
    findReplace: "Suchen und Ersetzen …",
    view: "Ansicht",
    reload: "Neu laden",
    devTools: "Entwicklertools",
    fullscreen: "Vollbild",
    help: "Hilfe",
    shortcuts: "Tastenkürzel",
    about: "Über Vrelka-Wiki",
  },
  tray: {
    tooltip: "Vrelka-Wiki",
    openWindow: "Fenster öffnen",
    openDashboard: "Dashboard öffnen",
    checkUpdates: "Nach Updates suchen",
    backupRunning: "Backup läuft …",
    backupNow: "Backup jetzt erstellen",
    iconTheme: "Symbol",
    iconAuto: "Automatisch (System)",
    iconLight: "Hell (für dunkle Leiste)",
    iconDark: "Dunkel (für helle Leiste)",
    settings: "Einstellungen…",
    quit: "Beenden",
  },
  dialog: {
    restoreZipTitle: "Backup-ZIP auswählen",
    restoreTargetTitle: "Zielordner für das wiederhergestellte Wiki wählen",
    restoreInsideWiki: "Wähle einen Ordner außerhalb deines geöffneten Wikis als Ziel.",
    restoreErr_RESTORE_ENCRYPTED:
      "Dieses Archiv ist verschlüsselt. Entpacke es zuerst mit einem ZIP-Programm. Liegt darin ein Backup, stelle dieses wieder her; liegt darin ein Wiki, öffne den entpackten Ordner.",
    restoreErr_RESTORE_UNSAFE:
      "Das Backup enthält einen unzulässigen Eintrag und wurde nicht entpackt.",
    restoreErr_RESTORE_TOO_MANY:
      "Das Backup enthält unrealistisch viele Dateien und wurde nicht entpackt.",
    restoreErr_RESTORE_BOMB:
      "Das Backup hat ein unrealistisches Kompressionsverhältnis und wurde nicht entpackt.",
    restoreErr_RESTORE_NO_SPACE:
      "Auf dem Ziellaufwerk ist nicht genug freier Platz für dieses Backup.",
    restoreErr_RESTORE_NAME_INVALID:
      "Ein Dateiname im Backup ist auf diesem System nicht erlaubt (zum Beispiel unter Windows). Das Backup ist nicht beschädigt, wurde aber nicht entpackt.",
    restoreErr_BACKUP_ZIP_INVALID:
      "Diese Datei ist kein Backup von Vrelka-Wiki, oder es ist unvollständig. Kopiere oder lade es noch einmal, oder wähle ein anderes Backup.",
    restoreErr_BACKUP_ZIP_INTEGRITY:
      "Dieses Backup ist beschädigt und lässt sich auch nicht teilweise wiederherstellen. Wähle ein anderes Backup.",
    restoreErr_BACKUP_ZIP_UNSUPPORTED:
      "Diese Art von ZIP-Datei kann Vrelka-Wiki nicht lesen. Wähle ein Backup, das Vrelka-Wiki erstellt hat.",
    restoreNotice_noManifest:
      "Dieses Backup enthält keine Prüfsummen (älteres Backup). Die Dateien konnten nicht auf Beschädigung geprüft werden.",
    restoreNotice_newerFormat:
      "Dieses Backup stammt aus einer neueren Programmversion. Die Prüfsummen konnten nicht verglichen werden.",
    restoreNotice_skippedLinks:
      "Symbolische Verknüpfungen im Backup wurden nicht wiederhergestellt.",
    restoreNotice_damagedArchive:
      "Das Backup-Archiv war teilweise beschädigt. Nur lesbare Dateien wurden wiederhergestellt, die anderen stehen in {file}.",
    restoreCorruptMsg: "{count} Datei(en) im Backup sind beschädigt.",
    restoreDamagedMsg: "Das Backup-Archiv ist teilweise beschädigt.",
    restoreCorruptDetail:
      "Du kannst den Rest wiederherstellen. Die defekten Dateien werden weggelassen und in der Datei {file} aufgelistet.",
    restoreCorruptYes: "Trotzdem wiederherstellen",
    restoreCorruptNo: "Abbrechen",
    restoreDone: "Das Backup wurde wiederhergestellt. Das Wiki liegt in {path}.",
    restoreFailed: "Das Backup wurde nicht wiederhergestellt.",
    restoreCorruptCanceled: "Wiederherstellung abgebrochen, es wurde nichts angelegt.",
    exportDoneTitle: "Export fertig",
    exportDone: "Projekt wurde als ZIP exportiert:\n{path}",
    exportFailedTitle: "Export fehlgeschlagen",
    wikiMissingTitle: "Wiki nicht gefunden",
    wikiMissingMessage: "Das zuletzt geöffnete Wiki ist nicht erreichbar.",
    wikiMissingDetail:
      "Das Wiki wurde unter „{path}“ nicht gefunden. Vielleicht wurde der Ordner verschoben, umbenannt oder gelöscht, oder ein Laufwerk ist gerade nicht verbunden.",
    wikiInvalidDetail:
      "Im Ordner „{path}“ ist kein lesbares Vrelka-Wiki (mehr) vorhanden. Der Ordner wurde nicht verändert.",
    wikiMissingNothingChanged: "Es wurde nichts gelöscht oder verändert.",
    openFallback: "„{name}“ öffnen",
    openWizard: "Einrichtungsassistent öffnen",
    moveProjectTitle: "Neuen Speicherort für dein Wiki wählen",
    selectProjectTitle: "Projektordner für Vrelka-Wiki wählen",
    selectNewWikiTitle: "Speicherort für dein neues Vrelka-Wiki wählen",
    selectBackupTitle: "Backup-Ordner wählen",
    exportZipTitle: "Projekt als ZIP exportieren",
    zipFilter: "ZIP-Archiv",
    exportHtmlTitle: "Als HTML exportieren",
    htmlFilter: "HTML-Datei",
    exportMarkdownTitle: "Als Markdown-Datei exportieren",
    markdownFilter: "Markdown-Datei",
    exportPdfTitle: "Als PDF exportieren",
    pdfFilter: "PDF-Datei",
    addFileTitle: "Datei zum Eingang hinzufügen",
    addImageTitle: "Bild zum Eingang hinzufügen",
    imagesFilter: "Bilder",
  },
  start: {
    noDisplay:
      "Kein Bildschirm erreichbar. Vrelka-Wiki braucht eine grafische Sitzung (DISPLAY oder WAYLAND_DISPLAY). Ohne eine hilft ein virtueller Bildschirm: xvfb-run -a, vor denselben Befehl gesetzt.",
    noProfile: "Vrelka-Wiki kann den Ordner für seine Einstellungen nicht anlegen: {folder}",
    // Without letters that the oldest message windows spell wrongly.
    packagesMissing:
      "Vrelka-Wiki braucht noch Pakete deines Systems. Dieser Befehl installiert sie in einem Terminal, danach startet Vrelka-Wiki:",
  },
  err,
  names: {
    damagedFiles: "WIEDERHERSTELLUNG-DEFEKTE-DATEIEN.txt",
    restoredWiki: "Wiki-wiederhergestellt",
    localVersion: "{title} (lokale Version, {date})",
    localConflict: "lokale Version, Konflikt",
    discarded: "verworfen",
    note: "Neue Notiz",
    subCategory: "Neue Unterkategorie",
    mainCategory: "Neues Thema",
    device: "{name} (Notiz)",
    unnamed: "Unbenannt",
  },
  diagnostics: {
    packaged: "Paketierte Anwendung",
    macPackage: "macOS-Paket",
    windowsPackage: "Windows-Paket",
    developmentRun: "Entwicklungsstart",
    withoutGraphicsCard: "ohne Grafikkarte",
    withGraphicsCard: "mit Grafikkarte",
    manual: "Manuell erstellter Diagnosebericht",
    noMessage: "Keine Fehlermeldung verfügbar.",
    technical: "Technischer Fehler",
    startFailed: "Technische Komponente konnte nicht gestartet werden",
    unknown: "Unbekannter Fehler",
    errorInMain: "Main-Prozess-Fehler",
    unhandledInMain: "Unbehandelter Main-Prozess-Fehler",
    unknownInPage: "Unbekannter Renderer-Fehler",
    errorInPage: "Renderer-Fehler",
    unhandledInPage: "Unbehandelter Renderer-Fehler",
    notLoaded: "Die Oberfläche konnte nicht geladen werden.",
    unknownReason: "unbekannt",
    pageEnded: "Renderer-Prozess wurde unerwartet beendet ({reason}).",
    wizardNotLoaded: "Einrichtungsoberfläche konnte nicht geladen werden",
    wizardCrashed: "Einrichtungsfenster abgestürzt",
    windowNotLoaded: "Vrelka-Wiki-Oberfläche konnte nicht geladen werden",
    windowCrashed: "Vrelka-Wiki-Fenster abgestürzt",
  },
};
