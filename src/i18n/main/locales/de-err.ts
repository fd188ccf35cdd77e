// German texts of errors and plugin questions in the back end.

export default {
  system: {
    details: "Details: {text}",
    gone: "Die Datei oder der Ordner ist nicht mehr da. Sieh nach, ob ein anderes Programm sie umbenannt, verschoben oder gelöscht hat.",
    exists: "Unter diesem Namen gibt es hier schon etwas. Wähle einen anderen Namen.",
    full: "Auf dem Datenträger ist kein Platz mehr. Schaffe Platz und versuche es dann noch einmal.",
    denied:
      "Vrelka-Wiki hat hier nicht die nötigen Rechte. Prüfe die Rechte der Datei und ihres Ordners.",
    readOnly:
      "Der Datenträger ist schreibgeschützt. Hebe den Schreibschutz auf und versuche es dann noch einmal.",
    busy: "Ein anderes Programm verwendet die Datei gerade. Schließe sie dort und versuche es dann noch einmal.",
    unreachable:
      "Der Datenträger antwortet nicht. Prüfe, ob er angeschlossen und in Ordnung ist, und versuche es dann noch einmal.",
    longName: "Der Name oder der Pfad ist zu lang. Wähle einen kürzeren Namen.",
    badName: "Der Datenträger nimmt das so nicht an. Versuche es mit einem einfacheren Namen.",
    otherKind:
      "Wo ein Ordner sein sollte, liegt eine Datei, oder umgekehrt. Benenne eines von beiden um.",
    large: "Die Datei ist zu groß für diesen Datenträger.",
    manyFiles:
      "Es sind zu viele Dateien zugleich geöffnet. Schließe andere Programme und versuche es dann noch einmal.",
  },
  language: {
    templateTitle: "Ordner für die Sprachvorlage wählen",
    templateButton: "Vorlage hier anlegen",
  },
  fs: {
    wikiGone:
      "Das Wiki ist nicht zu finden: {path}\n\nVielleicht ist sein Laufwerk nicht angeschlossen. Schließe es wieder an und versuche es dann noch einmal. Ungespeicherter Text bleibt im Editor; mit „Exportieren“ kannst du ihn auch an einem anderen Ort speichern.",
    invalidHead:
      "Der YAML-Kopf dieser Notiz ist ungültig. Repariere ihn in einem anderen Editor; bis dahin wird an der Notiz nichts geändert.\n\nDetails: {text}",
    notUtf8:
      "Diese Notiz ist nicht in UTF-8 gespeichert. Speichere sie in einem anderen Editor als UTF-8; bis dahin wird an ihr nichts geändert.",
    holdsNul:
      "Diese Notiz enthält NUL-Zeichen. Entferne sie in einem anderen Editor; bis dahin wird an ihr nichts geändert.",
    copyFailed: "Kopieren fehlgeschlagen: {message}",
    outsideProject: "Ungültiger Pfad außerhalb des Projektordners.",
    symlink: "Symbolische Verknüpfungen sind für Dateioperationen nicht erlaubt.",
    invalidWikiPath: "Ungültiger Wiki-Pfad.",
    internalPath: "Interne oder ungültige Wiki-Pfade sind nicht zulässig.",
    notMarkdown: "Der ausgewählte Eintrag ist keine Markdown-Notiz.",
    neitherCategoryNorNote:
      "Der ausgewählte Eintrag ist weder eine Kategorie noch eine Markdown-Notiz.",
    invalidMain:
      "Ungültige Hauptkategorie — Unterkategorien können nur direkt in einer Hauptkategorie angelegt werden.",
    noteOnlyInSub: "Notizen können nur in einer Unterkategorie angelegt werden.",
    noteConflict:
      " Die Notiz wurde außerhalb von Vrelka-Wiki geändert. Deine Änderungen wurden nicht überschrieben. Lade die Notiz neu, bevor du weiterarbeitest.",
    moveNoteTarget: "Notizen können nur in eine Haupt- oder Unterkategorie verschoben werden.",
    moveSubTarget:
      "Unterkategorien können nur in eine Hauptkategorie oder auf die oberste Ebene verschoben werden.",
    moveMainTarget: "Hauptkategorien können nur in eine andere Hauptkategorie verschoben werden.",
    moveMainWithFolders:
      "Eine Hauptkategorie mit Unterkategorien kann nicht in eine andere Hauptkategorie verschoben werden. Verschiebe zuerst ihre Unterkategorien.",
  },
  trash: {
    indexFormat:
      "Der Papierkorbindex hat ein ungültiges Format. Papierkorbänderungen wurden abgebrochen.",
    indexOrigin:
      "Der Papierkorbindex enthält ungültige Herkunftsinformationen. Papierkorbänderungen wurden abgebrochen.",
    stateUnreadable:
      "Der Zustand des Papierkorbs konnte nicht gelesen werden. Papierkorbänderungen wurden abgebrochen.",
    quoted: "„{name}“",
    inconsistent:
      "Im Ordner des Papierkorbs liegt etwas, dessen Herkunft Vrelka-Wiki nicht kennt: {names}\n\nSolange es dort liegt, wird nichts gelöscht oder wiederhergestellt. Nimm es heraus; die Seite „Papierkorb“ öffnet den Ordner.",
    indexUnreadable:
      "Der Papierkorbindex konnte nicht gelesen werden. Papierkorbänderungen wurden abgebrochen.",
    indexCorrupt:
      "Der Papierkorbindex „trash-index.json“ ist beschädigt. Papierkorbänderungen wurden abgebrochen.",
    rollbackFailed:
      "Der Eintrag konnte nicht sicher {action} werden und die Rücknahme ist ebenfalls fehlgeschlagen. Der Papierkorbzustand muss geprüft werden.",
    writeFailed:
      "Der Eintrag konnte nicht sicher {action} werden. Die Dateisystemänderung wurde zurückgenommen.",
    actionTrashed: "in den Papierkorb verschoben",
    actionRestored: "wiederhergestellt",
    actionDeleted: "gelöscht",
    indexNotSaved:
      "Der Papierkorbindex konnte nicht gespeichert werden. Bereits gelöschte Einträge bleiben gelöscht.",
    entryInvalid: "Der ausgewählte Papierkorbeintrag ist ungültig.",
    metadataMissing:
      "Für den Papierkorbeintrag fehlen gültige Herkunftsinformationen. Die Wiederherstellung wurde abgebrochen.",
  },
  sync: {
    invalidPath: "Ungültiger Synchronisierungspfad.",
    httpsRequired: "Für WebDAV ist eine verschlüsselte HTTPS-Verbindung erforderlich.",
    invalidUrl: "Bitte eine gültige WebDAV-URL angeben.",
    urlCredentials:
      "Bitte Benutzername und Passwort in die eigenen Felder eintragen, nicht in die Adresse.",
    refused: "Der Server hat die Anmeldung abgelehnt. Bitte Benutzername und Passwort prüfen.",
    noFolder: "Unter dieser Adresse gibt es auf dem Server keinen WebDAV-Ordner.",
    untrusted: "Dem Zertifikat des Servers wird nicht vertraut.",
    unreachable: "Der Server ist nicht erreichbar. Bitte Adresse und Internetverbindung prüfen.",
    noAnswer: "Der Server hat nicht rechtzeitig geantwortet. Bitte später noch einmal versuchen.",
    serverFull:
      "Auf dem Server ist kein Platz mehr. Schaffe dort Platz und versuche es noch einmal.",
    tooManyRequests:
      "Der Server nimmt gerade keine weiteren Anfragen an. Bitte später noch einmal versuchen; was schon übertragen ist, bleibt es.",
    redirected:
      "Der Server leitet an eine andere Adresse weiter. Dorthin geht nichts, was in deinem Wiki steht. Bitte die richtige Adresse eintragen.",
    serverFailed: "Der Server meldet einen Fehler. Bitte später noch einmal versuchen.",
    fileTooBig: "Die Datei auf dem Server ist größer als {mb} MB und wird nicht heruntergeladen.",
    passwordAddressChanged:
      "Die Sync-Adresse oder der Benutzer wurde geändert. Bitte das Passwort in den Sync-Einstellungen neu eingeben.",
    noKeyring:
      "Sichere Speicherung ist auf diesem System nicht verfügbar (kein Schlüsselbund gefunden).",
    keyringLocked:
      "Der Schlüsselbund hat das Passwort nicht angenommen. Entsperre ihn und versuche es dann noch einmal.",
    invalidPrevCreds: "Ungültiger vorheriger Zugangsdaten-Zustand.",
    busy: "Synchronisierung läuft bereits.",
    keepBothNeedsBoth:
      "„Beide behalten“ ist nur möglich, wenn auf beiden Seiten eine Version existiert.",
    unknownResolution: "Unbekannte Auflösung: {resolution}",
    remoteEmpty:
      "Der Abgleich wurde gestoppt: Der Server-Ordner ist leer, obwohl dort bereits {count} Dateien abgeglichen waren. Auf deinem Rechner wurde nichts gelöscht. Bitte prüfe die WebDAV-Adresse und ob der Ordner auf dem Server erreichbar ist. Wurde der Server absichtlich geleert, trage in den Sync-Einstellungen einen neuen, leeren Ordner ein: Vrelka-Wiki lädt dann dein Wiki neu hoch.",
    mostlyMissing:
      "Auf dem Server fehlen {missing} von {count} Dateien, die dort schon abgeglichen waren. Hier ist noch nichts gelöscht: Übernimm die Löschungen, dann kommen die Dateien in den Papierkorb, oder lade sie wieder hoch.",
    localEmpty:
      "Der Abgleich wurde gestoppt: Dein Wiki-Ordner ist leer, obwohl dort bereits {count} Dateien abgeglichen waren. Auf dem Server wurde nichts gelöscht. Bitte prüfe, ob der richtige Wiki-Ordner geöffnet ist. Wolltest du wirklich alle Notizen löschen, lege eine neue Notiz an und starte den Abgleich erneut: Dann werden die gelöschten Notizen auch auf dem Server entfernt.",
    remoteStatusFailed: "Der Stand auf dem Server konnte nicht abgefragt werden.",
    downloadSizeMismatch:
      "Download unvollständig ({path}: erwartet {expected} Bytes, erhalten {actual} Bytes).",
  },
  noProject: "Kein Projekt geöffnet.",
  syncReason: {
    bothNew: "Auf beiden Seiten unabhängig angelegt, mit unterschiedlichem Inhalt.",
    localDeletedRemoteChanged: "Lokal gelöscht, aber remote seitdem geändert.",
    remoteDeletedLocalChanged: "Remote gelöscht, aber lokal seitdem geändert.",
    bothChanged: "Auf beiden Seiten seit dem letzten Abgleich geändert.",
    localChangedDuringSync: "Lokal während des Abgleichs geändert.",
    remoteChangedDuringSync: "Auf dem Server während des Abgleichs geändert.",
    trashFailed:
      "Auf dem Server gelöscht, konnte lokal aber nicht in den Papierkorb gelegt werden ({error}). Die Datei ist noch da.",
    serverRefused: "Der Server hat die Datei nicht angenommen ({error}).",
    readOnly:
      "Der Server nimmt von hier nichts an. Vermutlich darf dieser Zugang dort nur lesen. {count} geänderte oder gelöschte Dateien bleiben, wie sie sind; was andere schicken, kommt weiter an.",
    locked:
      "Ein anderes Gerät überträgt diese Datei gerade. Der nächste Abgleich versucht es noch einmal.",
    folderThere: "Hier ist es eine Datei, auf dem Server ein Ordner mit demselben Namen.",
    folderHere: "Hier ist es ein Ordner, auf dem Server eine Datei mit demselben Namen.",
    misleadingName:
      "Dieser Name lässt sich nicht abgleichen. Benenne die Datei um: ohne Doppelpunkt nach dem ersten Buchstaben und ohne Rückwärts-Schrägstrich.",
    behindLink:
      "Im Wiki steht an dieser Stelle eine Verknüpfung auf einen anderen Ordner. Dorthin schreibt der Abgleich nichts.",
  },
  cfg: {
    invalidStructure:
      "Die Projektkonfiguration hat einen ungültigen Aufbau und konnte nicht verwendet werden. Die Datei wurde nicht verändert.",
    unreadable:
      "Die Projektkonfiguration konnte nicht gelesen werden. Die Datei wurde nicht verändert.",
    corrupt:
      "Die Projektkonfiguration ist beschädigt und konnte nicht gelesen werden. Die Datei wurde nicht verändert.",
    missing: "Die Projektkonfiguration fehlt. Es wurden keine Änderungen gespeichert.",
    exists:
      "In diesem Ordner ist bereits eine Projektkonfiguration vorhanden. Sie wurde nicht überschrieben.",
    writeFailed:
      "Die Projektkonfiguration konnte nicht gespeichert werden. Die bisherige Datei blieb unverändert.",
    existingInvalid: "Die vorhandene Projektkonfiguration ist ungültig.",
  },
  setting: {
    invalid: "Ungültige Eingabe.",
    keyText: "Ungültiger Einstellungsschlüssel: Erwartet wird ein Text.",
    keyInvalid: "Ungültiger Einstellungsschlüssel.",
    appLockOnly:
      "Der App-Passwortschutz kann nur über die Sicherheitseinstellungen mit dem aktuellen Passwort geändert werden.",
  },
  attach: {
    invalidName: "Ungültiger Dateiname für einen Anhang.",
  },
  wizard: {
    folderUnusable: "Projektordner fehlt oder ist nicht beschreibbar.",
    passwordMissing: "Bitte ein Passwort eingeben oder den Passwortschutz ausschalten.",
    noAutoSyncTitle: "Automatische Synchronisierung ist aus",
    noAutoSync:
      "Der Schlüsselbund hat das Sync-Passwort nicht gespeichert. Entsperre ihn, gib das Passwort in den Sync-Einstellungen noch einmal ein und schalte die automatische Synchronisierung dort ein.",
    passwordMismatch: "Die beiden Passwörter stimmen nicht überein.",
    foreignTitle: "Fremdes Wiki öffnen",
    foreignMessage:
      "Dieser Ordner bringt eigene Einstellungen für Backup und Synchronisierung mit.",
    foreignDetail:
      "Backup-Ordner: {backup}\nSync-Adresse: {sync}\n\nÜbernimm sie nur, wenn du dem Ordner vertraust. Sonst werden diese Angaben entfernt, und das Wiki öffnet sich ohne Backup-Ziel und ohne Sync.",
    foreignAdopt: "Übernehmen",
    foreignSkip: "Nicht übernehmen",
    foreignRemoveFailed:
      "Die fremden Einstellungen konnten nicht entfernt werden (ist der Ordner schreibgeschützt?). Das Wiki wurde deshalb nicht geöffnet.",
    rollbackFailed:
      "{message} Die zuvor gespeicherten Sync-Zugangsdaten konnten nicht zurückgesetzt werden: {rollback}",
    backupUnusable: "Der gewählte Backup-Ordner ist nicht verwendbar.",
    alreadyOpen: "Der Einrichtungsassistent ist bereits geöffnet.",
  },
  backup: {
    noFolder: "Es wurde kein Backup-Ordner ausgewählt.",
    targetMissing:
      "Das Backup-Ziel ist leer und nicht mehr als Ziel von Vrelka-Wiki erkennbar. Ist das Laufwerk eingehängt? Falls ja, wähle den Backup-Ordner in den Einstellungen erneut aus.",
    notDirectory: "Der ausgewählte Backup-Pfad ist kein Ordner.",
    folderAvailable: "Backup-Ordner verfügbar",
    ENOENT: "Der Backup-Ordner wurde nicht gefunden.",
    EACCES: "Vrelka-Wiki hat keine Schreibberechtigung für den Backup-Ordner.",
    ENOSPC: "Auf dem Ziellaufwerk ist nicht genügend Speicherplatz verfügbar.",
    EBUSY: "Eine benötigte Datei wird gerade von einem anderen Programm verwendet.",
    EROFS: "Das Ziellaufwerk ist schreibgeschützt.",
    INSIDE_PROJECT: "Der Backup-Ordner darf nicht im Wiki-Ordner liegen.",
    ZIP_INVALID: "Das erstellte Backup war beschädigt und wurde nicht übernommen.",
    ZIP_INTEGRITY:
      "Das Backup konnte nicht vollständig überprüft werden und wurde nicht übernommen.",
    ZIP_UNSUPPORTED: "Das erstellte Backup verwendet ein nicht unterstütztes ZIP-Format.",
    SOURCE_CHANGED:
      "Das Backup konnte nicht vollständig erstellt werden. Wiki-Dateien wurden währenddessen verändert oder waren nicht lesbar.",
    ABORTED: "Das Backup wurde beim Beenden kontrolliert abgebrochen.",
    PATH_UNAVAILABLE:
      "Der konfigurierte Backup-Ordner ist nicht verfügbar. Bitte prüfe das Laufwerk oder wähle den Ordner erneut aus.",
    PATH_INVALID: "Der Backup-Ordner ist nicht verwendbar.",
    folderGone:
      "Der konfigurierte Backup-Ordner existiert nicht mehr und wurde nicht automatisch neu angelegt.",
    candidateChanged: "Der Backup-Kandidat wurde während der Aufbewahrungsprüfung verändert.",
    createFailed: "Das Backup konnte nicht erstellt werden.",
    cleanupIncomplete:
      "Das neue Backup wurde erstellt, aber ältere Sicherungen konnten nicht vollständig entfernt werden.",
    noFolderYet: "Es wurde noch kein Backup-Ordner ausgewählt.",
    openFailed: "Der Backup-Ordner konnte nicht geöffnet werden.",
  },
  zip: {
    incomplete: "Das Backup-Archiv ist unvollständig.",
    noEnd: "Das Backup-Archiv besitzt keinen gültigen ZIP-Abschluss.",
    severalParts: "Mehrteilige ZIP-Archive werden für Backups nicht unterstützt.",
    severalParts64: "Mehrteilige ZIP64-Archive werden nicht unterstützt.",
    severalPartsEntry: "Mehrteilige ZIP-Einträge werden nicht unterstützt.",
    incomplete64: "Die ZIP64-Struktur ist unvollständig.",
    noLocator: "Der ZIP64-Locator fehlt.",
    badEnd64: "Der ZIP64-Abschluss ist ungültig.",
    extraMissing: "Erforderliche ZIP64-Zusatzdaten fehlen.",
    extraIncomplete: "Die ZIP64-Zusatzdaten sind unvollständig.",
    tooLarge: "ZIP-Struktur ist für {label} zu groß.",
    directory64: "ZIP64-Verzeichnis",
    entryCount: "Eintragszahl",
    directorySize: "Größe des zentralen Verzeichnisses",
    directoryOffset: "Position des zentralen Verzeichnisses",
    directoryOutside: "Das zentrale ZIP-Verzeichnis liegt außerhalb der Datei.",
    directoryDamaged: "Das zentrale ZIP-Verzeichnis ist beschädigt.",
    entryIncomplete: "Ein Eintrag im zentralen ZIP-Verzeichnis ist unvollständig.",
    wrongCount: "Die Anzahl oder Länge der ZIP-Einträge ist inkonsistent.",
    noFileHeader: "Ein lokaler ZIP-Dateikopf fehlt oder ist beschädigt.",
    otherName: "Dateiname im ZIP-Verzeichnis und Dateikopf stimmen nicht überein.",
    dataOutside: "Ein ZIP-Dateieintrag liegt außerhalb des gültigen Datenbereichs.",
    duplicates: "Das Backup enthält doppelte oder ungültige normalisierte ZIP-Pfade.",
    overlap: "Überlappender Eintrag: {name}",
    wrongSize: "Die entpackte Größe von {name} ist inkonsistent.",
    wrongChecksum: "Die Prüfsumme von {name} stimmt nicht.",
    unknownPacking: "{name} ist verschlüsselt oder auf unbekannte Weise gepackt.",
    moreThanAllowed: "Das Archiv enthält mehr als {bytes} Byte.",
    grewTooLarge: "Die Datei ist beim Packen zu groß geworden: {name}",
    noConfig: "Das ZIP enthält keine .wiki-config.json im Projektwurzelverzeichnis.",
    noNotes: "Keine einzige Notiz dieses Archivs ist lesbar.",
    dataFailed: "Die ZIP-Nutzdatenprüfung ist fehlgeschlagen: {message}",
    unknownDamage: "Unbekannter Integritätsfehler",
  },
  export: {
    pdfUnfinished:
      "Das PDF wurde nicht fertig. Eine ältere Datei dieses Namens ist unverändert. Versuche es noch einmal.",
    notReadable: "Der Wiki-Ordner ist für das Backup nicht lesbar.",
    backslash:
      "„{path}“ enthält einen Rückwärts-Schrägstrich (\\) im Namen und lässt sich deshalb nicht sichern. Bitte benenne es um.",
    twoSpellings:
      "Den Namen „{path}“ gibt es in diesem Ordner zweimal: Die beiden sehen gleich aus, sind aber verschieden geschrieben. Bitte benenne eines davon um.",
    driveName:
      "„{path}“ beginnt wie ein Laufwerk (ein Buchstabe und ein Doppelpunkt) und lässt sich deshalb nicht sichern. Bitte benenne es um.",
    unreadableName:
      "Der Name „{path}“ enthält Zeichen, die sich nicht lesen lassen. Bitte benenne es um, sonst kann es nicht gesichert werden.",
    incomplete:
      "Der Ordner „{path}“ lässt sich nicht lesen. Prüfe seine Berechtigungen: Ohne ihn wäre das Backup unvollständig.",
    fileGone: "„{path}“ war während der Backup-Erstellung nicht mehr verfügbar.",
    linkUnreadable: "Eine Verknüpfung im Wiki-Ordner konnte nicht gelesen werden.",
    badFileType:
      "„{path}“ ist weder eine Datei noch ein Ordner und lässt sich nicht sichern. Bitte entferne es aus dem Wiki-Ordner.",
    changedDuring:
      "Der Wiki-Inhalt hat sich während der Backup-Erstellung verändert. Das unvollständige Backup wurde verworfen.",
    vanished:
      "Die Datei „{path}“ ist während der Backup-Erstellung verschwunden. Das unvollständige Backup wurde verworfen.",
    readIncomplete:
      "Die Datei „{path}“ lässt sich nicht lesen. Prüfe ihre Berechtigungen und ob ein anderes Programm sie benutzt: Ohne sie wäre das Backup unvollständig.",
    missingFiles:
      "Das Backup enthält nicht alle erwarteten Wiki-Dateien. Das unvollständige Backup wurde verworfen.",
    zipMismatch: "Die erzeugten ZIP-Einträge stimmen nicht mit dem erwarteten Wiki-Inhalt überein.",
  },
  update: {
    unavailable: "Das Update-System ist derzeit nicht verfügbar.",
    integrity: "Die heruntergeladene Update-Datei ist beschädigt und wurde nicht verwendet.",
    permission: "Vrelka-Wiki hat keine ausreichenden Berechtigungen für den Update-Vorgang.",
    network: "Keine Verbindung zum Update-Server. Bitte prüfe deine Internetverbindung.",
    server:
      "Der Update-Server ist derzeit nicht erreichbar oder überlastet. Bitte versuche es später erneut.",
    checkFailed: "Die Update-Prüfung ist fehlgeschlagen.",
    http: "Der Update-Server hat die Anfrage nicht erfolgreich beantwortet.",
    download: "Das Update konnte nicht heruntergeladen werden.",
    install: "Das Update konnte nicht installiert und neu gestartet werden.",
    installing: "Die Update-Installation läuft bereits.",
    notReady: "Das Update ist noch nicht zur Installation bereit.",
    stillDownloading: "Das Update wird noch heruntergeladen.",
    noAppImage: "Nur die AppImage-Datei aktualisiert sich selbst.",
    lockedFolder:
      "Die AppImage-Datei liegt in einem Ordner, in den du nicht schreiben darfst. Verschiebe sie in einen eigenen.",
    noFeed: "Dieser Build nennt keinen Ort für Updates.",
    noKey: "Dieser Build nennt keinen Schlüssel für Updates.",
  },
  move: {
    notEmpty:
      "Der gewählte Ordner ist nicht leer. Bitte einen leeren Ordner wählen, damit nichts überschrieben wird.",
    sameLocation: "Das ist bereits der aktuelle Speicherort.",
    readFailed: "Ordner konnte nicht gelesen werden: {error}",
    running:
      "Der Speicherort des Wikis wird gerade geändert. Bitte warte, bis das abgeschlossen ist.",
  },
  window: {
    invalidStart: "Ungültiges Fenster-Startverhalten.",
  },
  inbox: {
    invalidId: "Ungültige Eingang-ID.",
    unsupportedImage: "Bitte eine unterstützte Bilddatei auswählen.",
    invalidFile: "Ungültige Eingang-Datei.",
    fileNotFound: "Die Datei wurde nicht gefunden.",
    chooseFile: "Bitte eine Datei auswählen.",
    imageTooBig: "Das ausgewählte Bild ist zu groß.",
    noManagedImage: "Dieser Eingang enthält kein verwaltetes Bild.",
    imageFormat: "Das Bildformat wird nicht unterstützt.",
  },
  perm: {
    notes: {
      read: "Notizen lesen",
      create: "Neue Notizen anlegen",
      update: "Vorhandene Notizen ändern",
      delete: "Notizen löschen",
    },
    files: {
      save: "Dateien über den Speichern-Dialog ablegen",
    },
    language: {
      provide: "Eigene Sprache für die App bereitstellen",
    },
    design: {
      provide: "Ein Design bereitstellen (Aussehen und Anordnung der Oberfläche)",
    },
    network: "Mit dem Internet verbinden",
    process: {
      run: "Externe Programme starten (zum Beispiel Ollama)",
    },
    storage: "Eigene kleine Daten speichern (zum Beispiel Modellwahl)",
    ui: {
      command: "Befehle und Menüpunkte hinzufügen",
      panel: "Eigenes Panel oder eigene Ansicht anzeigen",
      settings: "Eigene Einstellungsseite",
    },
  },
  keepRunning: {
    label: "Im Hintergrund dauerhaft laufen lassen",
    description:
      "Das Plugin bleibt an, bis du es selbst stoppst. Es startet auch nach einem Neustart der App wieder und wird nicht wegen Ruhe beendet.",
  },
  quickEdit: {
    label: "Abhaken ohne Nachfrage",
    description:
      "Das Plugin darf ein Aufgaben-Kästchen umschalten oder das Datum einer Aufgabe ändern, ohne jedes Mal ein Freigabe-Fenster zu zeigen. Alles andere fragt weiterhin nach, und du kannst jede Änderung rückgängig machen.",
  },
  consent: {
    enable: "Aktivieren",
    title: "Plugin aktivieren",
    message: "Plugin „{name}“ aktivieren?",
    high: " (weitreichend)",
    none: "• keine besonderen Berechtigungen",
    servers: "\n\nDarf mit diesen Servern sprechen:\n{hosts}",
    warning:
      "\n\nAchtung: Das Plugin kann Notizen lesen und Server im Netz erreichen. Es könnte Notizinhalte dorthin senden.",
    wants:
      "Dieses Plugin möchte:\n{lines}{extra}\n\nAktiviere es nur, wenn du dem Plugin vertraust.",
  },
  cancel: "Abbrechen",
  plugin: {
    noWiki: "Es ist kein Wiki geöffnet.",
    invalidId: "Ungültige Plugin-ID.",
    badRequest: "Ungültige Anfrage.",
    tooLarge: "Die Anfrage ist zu groß.",
    internal: "Interner Fehler.",
    saveTitle: "Plugin „{name}“: Datei speichern",
    fileFilter: "{ext}-Datei",
    replaceTitle: "Datei ersetzen",
    replaceMessage: "Die Datei „{name}“ gibt es schon. Soll sie ersetzt werden?",
    replace: "Ersetzen",
    installTitle: "Plugin installieren",
    installButton: "Installieren",
    archiveFilter: "Plugin-Archiv (*.zip)",
    update: "Aktualisieren",
    updateTitle: "Plugin aktualisieren",
    updateMessage: "Plugin „{name}“ ist bereits installiert. Mit Version {version} ersetzen?",
    updateDetail:
      "Die vorhandenen Dateien des Plugins werden ersetzt. Seine Einstellungen bleiben erhalten. Danach ist das Plugin ausgeschaltet; beim erneuten Einschalten werden die Berechtigungen neu abgefragt.",
    notAllowed: "Nicht erlaubt.",
    docsMissing: "Das Handbuch wurde nicht gefunden.",
    builtinProtected: "Fest eingebaute Standard-Plugins können nicht deinstalliert werden.",
  },
  gate: {
    needsApproval: "Das Plugin verlangt neue Berechtigungen und muss erneut bestätigt werden.",
    permissionDenied: 'Für diese Aktion fehlt die Berechtigung "{permission}".',
  },
  plan: {
    summaryAppend: "Text am Ende ergänzen",
    summaryEdit: "Stellen im Text ersetzen",
    summaryReplace: "Ganzen Text ersetzen",
    cmdPin: "Notiz anpinnen (Stern)",
    cmdUnpin: "Notiz loslösen",
    cmdArchive: "Notiz archivieren",
    cmdUnarchive: "Aus dem Archiv wiederherstellen",
    cmdSaveTemplate: "Notiz als Vorlage speichern",
    warnNonEmpty: "Enthält {count} Notiz(en) – alle werden in den Papierkorb verschoben.",
    warnLinks:
      "{count} Notiz(en) mit Links auf „{title}“ werden im selben Plan anders geändert. Ihre Links bleiben unverändert.",
    writeDisabled:
      "Plugins dürfen noch keine Notizen ändern. Das schaltest du hier ein: Einstellungen → Plugins → Sicherheit & Schutz (Erweitert) → Schreibzugriff für Plugins.",
    deniedRecentlyPlans:
      "Der Nutzer hat mehrere Pläne abgelehnt. Bitte später noch einmal versuchen.",
    rateLimitedPlans: "Zu viele Pläne in der letzten Stunde.",
    tooManyRequests: "Es wartet bereits ein Vorschlag auf die Bestätigung.",
    deniedRecentlySuggestions:
      "Der Nutzer hat mehrere Vorschläge abgelehnt. Bitte später noch einmal versuchen.",
    rateLimitedSuggestions: "Zu viele Vorschläge in der letzten Stunde.",
    noTarget: "Es wurde keine Unterkategorie gewählt.",
    noNoteOpen: "Es ist keine Notiz geöffnet.",
    noteBlocked: "Diese Notiz ist für Plugins gesperrt.",
    summaryCreateMain: "Hauptkategorie anlegen",
    summaryCreateSub: "Unterkategorie anlegen",
    summaryMoveNote: "Notiz verschieben",
    summaryMoveSub: "Unterkategorie verschieben",
    summaryTrashNote: "Notiz in den Papierkorb",
    summaryTrashCategory: "Kategorie in den Papierkorb",
    summaryRenameNote: "Notiz umbenennen",
    summaryRenameCategory: "Kategorie umbenennen",
    summaryLinkUpdate: "Wiki-Links anpassen: {titles}",
    lineCreateMain: "Hauptkategorie anlegen: {name}",
    lineCreateSub: "Unterkategorie in „{parent}“ anlegen: {name}",
    lineTrash: "→ Papierkorb",
    mainLevel: "(Hauptkategorie)",
    warnMissingTarget: "Wiki-Link ohne Ziel: {targets} (Notiz existiert noch nicht).",
    warnLinkedFrom: "Wird verlinkt von: {titles} (Links werden nicht automatisch entfernt).",
    warnLinkedFromMore:
      "Wird verlinkt von: {titles} und {count} weiteren (Links werden nicht automatisch entfernt).",
    warnTitleTaken: "Eine andere Notiz heißt auch „{title}“.",
    warnTitleTakenLinks:
      "Eine andere Notiz heißt auch „{title}“. {count} Notiz(en) mit Links auf „{oldTitle}“ bleiben deshalb unverändert.",
    warnLinksShared:
      "{count} Notiz(en) verlinken „{title}“. Weil mehrere Notizen so heißen, bleiben ihre Links unverändert.",
    warnLinksUnwritable:
      "{count} Notiz(en) mit Links werden nicht angepasst: „{title}“ enthält Zeichen, die in Wiki-Links nicht möglich sind.",
    warnLinksLimit:
      "Weitere {count} Notiz(en) mit Links auf „{title}“ werden nicht angepasst (Grenze {limit}).",
  },
  inst: {
    noName: "Das Archiv enthält einen Eintrag ohne Namen.",
    nullByte: "Das Archiv enthält einen ungültigen Dateinamen (Null-Byte).",
    absolute: "Das Archiv enthält einen absoluten Pfad: {name}.",
    dotdot: 'Das Archiv enthält einen unzulässigen Pfad mit "..": {name}.',
    notJson: "{file} ist kein gültiges JSON: {error}",
    invalidManifest: "{file} ist ungültig: {errors}",
    outsideTarget: "Der Zielordner liegt außerhalb des Plugin-Ordners.",
    badPath: "Unzulässiger Pfad im Archiv: {name}.",
    symlink: "Das Archiv enthält eine symbolische Verknüpfung ({name}); das ist nicht erlaubt.",
    encrypted: "Das Archiv ist verschlüsselt.",
    duplicate: "Das Archiv enthält die Datei {name} mehrfach.",
    fileTooBig: "Die Datei {name} ist größer als {mb} MB.",
    unpackedTooBig: "Das Archiv ist entpackt größer als {mb} MB.",
    tooManyFiles: "Das Archiv enthält mehr als {count} Dateien.",
    zipTooBig: "Das Archiv ist größer als {mb} MB.",
    notZip: "Das ist kein gültiges ZIP-Archiv.",
    manifestTooBig: "{file} ist größer als {kb} KB.",
    fileBroken: "Die Datei {name} im Archiv ist beschädigt.",
    unpackedTooBigShort: "Das Archiv ist entpackt zu groß.",
    folderSymlink:
      "Der Ordner enthält eine symbolische Verknüpfung ({name}); das ist nicht erlaubt.",
    folderFileTooBig: "Die Datei {name} ist größer als {mb} MB.",
    folderTooBig: "Der Ordner ist größer als {mb} MB.",
    folderTooManyFiles: "Der Ordner enthält mehr als {count} Dateien.",
  },
  pl: {
    unknownPlugin: "Unbekanntes Plugin.",
    pluginInvalid: "Die Beschreibung des Plugins ist fehlerhaft oder fehlt.",
    pluginIncompatible: "Das Plugin ist nicht mit dieser Version von Vrelka-Wiki kompatibel.",
    pluginDisabled: "Das Plugin ist nicht aktiviert.",
    unknownMethod: "Unbekannte Aktion.",
    pluginMissing: "Das Plugin existiert nicht.",
    setExpectSwitch: "Erwartet wird ein Schalter (an oder aus).",
    setExpectText: "Erwartet wird ein Text.",
    setTextTooLong: "Der Text darf höchstens {max} Zeichen lang sein.",
    setTextBadChars: "Der Text enthält unzulässige Zeichen.",
    setNotInChoice: "Der Wert ist nicht in der Auswahl.",
    setExpectNumber: "Erwartet wird eine Zahl.",
    setNumberRange: "Die Zahl muss zwischen {min} und {max} liegen.",
    setNumberStep: "Die Zahl muss in Schritten von {step} gewählt werden.",
    setUnknownType: "Unbekannte Feldart.",
    setLabel: "Einstellung {n}",
    setNotObject: "{label}: muss ein Objekt sein.",
    setBadKey:
      "{label}: Der Schlüssel fehlt oder ist ungültig (beginnt mit Kleinbuchstabe, nur Buchstaben und Ziffern, höchstens 40 Zeichen).",
    setBadLabel: "{name}: Die Beschriftung fehlt oder ist länger als 60 Zeichen.",
    setBadDescription: "{name}: Die Erklärung muss ein Text mit höchstens 200 Zeichen sein.",
    setBadType: "{name}: Die Feldart muss {types} sein.",
    setBadMaxLength: '{name}: "maxLength" muss eine ganze Zahl von 1 bis {max} sein.',
    setBadOptions: '{name}: "options" muss eine Liste mit 1 bis {max} Einträgen sein.',
    setBadOption:
      '{name}: Jeder Eintrag in "options" braucht einen eindeutigen Wert (Buchstaben, Ziffern, . _ -) und eine Beschriftung bis 60 Zeichen.',
    setBadMinMax:
      '{name}: "min" und "max" müssen Zahlen sein und min darf nicht größer als max sein.',
    setBadStep: '{name}: "step" muss eine Zahl größer als 0 sein.',
    setBadDefault: "{name}: Der Standardwert passt nicht: {error}",
    setBadList: '"contributes.settings" muss eine Liste mit höchstens {max} Einstellungen sein.',
    setDuplicate: 'Einstellung {n}: Der Schlüssel "{key}" kommt doppelt vor.',
    setReservedKey:
      'Einstellung {n}: Der Schlüssel "{key}" ist für Einstellungen der App reserviert.',
    setNeedsPermission: 'Einstellungen brauchen die Berechtigung "ui.settings".',
    stoBadKey:
      "Der Schlüssel ist ungültig (Kleinbuchstabe am Anfang, nur Buchstaben und Ziffern, höchstens 40 Zeichen).",
    stoNotJson: "Der Wert muss JSON sein.",
    stoTooMany: "Höchstens {max} Einträge.",
    stoFull: "Der Speicher des Plugins ist voll (256 KB).",
    timeout: "Zeitüberschreitung.",
    netBadRequest: "Ungültige Anfrage.",
    netBadUrl: "Die Adresse ist ungültig.",
    netProtocol: "Nur http und https sind erlaubt.",
    netCredentials: "Zugangsdaten in der Adresse sind nicht erlaubt.",
    netHostNotAllowed: "Der Server {host} steht nicht in der bestätigten Liste des Plugins.",
    netInsecure: "Unverschlüsseltes http ist nur für den eigenen Rechner (localhost) erlaubt.",
    netMethods: "Erlaubte Methoden: {methods}.",
    netBadHeaders: "Die Kopfzeilen sind ungültig.",
    netTooManyHeaders: "Zu viele Kopfzeilen.",
    netBadHeaderName: "Ein Kopfzeilenname ist ungültig.",
    netHeaderForbidden: 'Die Kopfzeile "{name}" ist nicht erlaubt.',
    netBadHeaderValue: 'Der Wert der Kopfzeile "{name}" ist ungültig.',
    netBodyText: "Der Inhalt muss ein Text sein.",
    netGetBody: "Eine GET-Anfrage hat keinen Inhalt.",
    netRequestTooLarge: "Die Anfrage ist zu groß.",
    netTooManyRequests: "Zu viele gleichzeitige Netzwerkanfragen.",
    netCancelled: "Die Anfrage wurde abgebrochen.",
    netTimeout: "Der Server hat nicht rechtzeitig geantwortet.",
    netResponseTooLarge: "Die Antwort ist zu groß.",
    netUnreachable: "Der Server ist nicht erreichbar{code}.",
    netStreamIdle: "Der Server hat zu lange nicht geantwortet.",
    netStreamBroken: "Die Verbindung wurde unterbrochen.",
    fieldInvalid: "{label} ist ungültig.",
    fieldPath: "Der Pfad",
    fieldTitle: "Der Titel",
    fieldCategory: "Die Kategorie",
    tooManyTags: "Zu viele Tags.",
    noteTooLarge: "Die Notiz ist zu groß.",
    badFileName: "Der Dateiname ist ungültig.",
    allowedExtensions: "Erlaubte Dateiendungen: {list}.",
    badLimit: '"limit" muss eine ganze Zahl von 1 bis {max} sein.',
    badQuery: "Die Suchanfrage ist ungültig.",
    badPath: "Der Pfad ist ungültig.",
    noteNotFound: "Notiz nicht gefunden.",
    needPathOrTitle: "Pfad oder Titel der Notiz muss angegeben werden.",
    badPathOrTitle: "Pfad oder Titel ist ungültig.",
    needPathOrTitleKey: '"path" oder "title" wird gebraucht.',
    needQueryOrPath: '"query" oder "path" wird gebraucht.',
    saveUnavailable: "Speichern ist nicht verfügbar.",
    contentText: "Der Inhalt muss ein Text sein.",
    fileTooLarge: "Die Datei ist zu groß.",
    createTitleText: "Der Titel muss ein Text sein.",
    createTitleMissing: "Der Titel fehlt.",
    createBodyText: "Der Text muss ein Text sein.",
    badChars: "Der Text enthält unzulässige Zeichen.",
    createBodyTooLarge: "Der Text ist zu groß (höchstens 200 KB).",
    createTagsList: "Die Tags müssen eine Liste sein.",
    createFailed: "Die Notiz konnte nicht angelegt werden.",
    planAction: "Aktion {n}",
    planChange: "{label}, Änderung {n}",
    planWhatParent: "Die Hauptkategorie",
    planWhatPath: "Der Pfad",
    planWhatTarget: "Das Ziel",
    planWhatInvalid: "{label}: {what} ist ungültig.",
    planSubInMain: "{label}: Unterkategorien gehören direkt in eine Hauptkategorie.",
    planPathInvalid: "{label}: Der Pfad ist ungültig.",
    planCategoryName: "{label}: Der Name der Kategorie ist ungültig.",
    planMoveKinds: "{label}: Verschoben werden können Notizen und Unterkategorien.",
    planMoveNoteTarget: "{label}: Notizen lassen sich nur in eine Unterkategorie verschieben.",
    planMoveSubTarget:
      "{label}: Unterkategorien lassen sich nur in eine Hauptkategorie verschieben.",
    planPathEntry: "{label}: Der Pfad muss eine Notiz oder Kategorie sein.",
    planNewName: "{label}: Der neue Name ist ungültig.",
    planPathNote: "{label}: Der Pfad muss eine Notiz sein.",
    planTemplateName: "{label}: Der Name der Vorlage ist ungültig.",
    planNested: "Änderungen an Pfaden, die ineinander liegen, gehören in getrennte Pläne.",
    planTargetChanged:
      "Ein Ziel darf im selben Plan nicht verändert werden. Bitte in getrennten Plänen vorschlagen.",
    planBadRequest: "Ungültige Anfrage.",
    planNoActions: "Der Plan braucht mindestens eine Aktion.",
    planTooManyActions: "Höchstens {max} Aktionen je Plan.",
    planNotObject: "{label}: muss ein Objekt sein.",
    planBadType: "{label}: Art muss {types} sein.",
    planBadSummary: '{label}: "summary" muss ein kurzer Text sein.',
    planTextMissing: '{label}: "text" fehlt.',
    planBodyText: '{label}: "body" muss ein Text sein.',
    planChangesCount: '{label}: "changes" braucht 1 bis {max} Einträge.',
    planFindInvalid: '{label}: "find" ist ungültig.',
    planReplaceText: '{label}: "replace" muss ein Text sein.',
    planAllBool: '{label}: "all" muss true oder false sein.',
    planLineInt: '{label}: "line" muss eine ganze Zahl ab 0 sein.',
    planLineAll: '{label}: "line" und "all" schließen sich aus.',
    planLineSingle: '{label}: Mit "line" müssen "find" und "replace" einzeilig sein.',
    planBadChars: "{label}: Der Text enthält unzulässige Zeichen.",
    planTooLarge: "Der Plan ist zu groß (höchstens 200 KB Text).",
    planNoteTwice:
      'Jede Notiz darf je Plan nur einmal vorkommen. Mehrere Änderungen gehören in "changes".',
    planTooManyDeletes: "Höchstens {max} Löschungen je Plan.",
    planPending: "Es wartet bereits ein Plan auf die Freigabe.",
    mfContributes: '"contributes" muss ein Objekt sein.',
    mfCommands: '"contributes.commands" muss eine Liste mit höchstens {max} Befehlen sein.',
    mfCommandLabel: "Befehl {n}",
    mfPanelLabel: "Panel {n}",
    mfNotObject: "{label}: muss ein Objekt sein.",
    mfBadEntryId:
      "{label}: Die Kennung fehlt oder ist ungültig (2 bis 48 Zeichen: Kleinbuchstaben, Ziffern, Bindestrich).",
    mfDuplicateId: '{label}: Die Kennung "{id}" kommt doppelt vor.',
    mfBadTitle: "{label}: Der Titel fehlt oder ist länger als 60 Zeichen.",
    mfBadEntryDescription:
      "{label}: Die Beschreibung muss ein Text mit höchstens 200 Zeichen sein.",
    mfBadWhere: '{label}: "where" muss eine nicht leere Liste aus {places} sein.',
    mfCommandsPermission: 'Befehle brauchen die Berechtigung "ui.command".',
    mfPanels: '"contributes.panels" muss eine Liste mit höchstens {max} Panels sein.',
    mfBadPage:
      '{label}: "page" muss eine .html-Datei im Plugin-Ordner sein (Buchstaben, Ziffern, . _ - /, ohne ".." und ohne versteckte Teile).',
    mfPanelsPermission: 'Panels brauchen die Berechtigung "ui.panel".',
    mfLanguages: '"contributes.languages" muss eine Liste mit höchstens {max} Sprachen sein.',
    mfBadCode: '{label}: Der Sprachcode fehlt oder ist ungültig (zum Beispiel "fr" oder "pt-BR").',
    mfReservedCode:
      '{label}: Die Sprachen "de" und "en" sind fest in der App und können nicht ersetzt werden.',
    mfDuplicateCode: '{label}: Der Sprachcode "{code}" kommt doppelt vor.',
    mfBadLanguageLabel: "{label}: Die Bezeichnung fehlt oder ist länger als 40 Zeichen.",
    mfBadFlag: "{label}: Das Flaggensymbol darf höchstens 8 Zeichen lang sein.",
    mfBadLocale: '{label}: "locale" ist ungültig (zum Beispiel "fr-FR").',
    mfBadSpellcheck: '{label}: "spellcheck" ist ungültig (zum Beispiel "fr").',
    mfFilesMissing: '{label}: "files" fehlt.',
    mfUnknownFileKind: '{label}: Unbekannte Datei-Art "{key}" (erlaubt: "app", "main", "plugins").',
    mfBadFileName:
      '{label}: Der Dateiname für "{key}" ist ungültig (relativer Pfad zu einer .json-Datei).',
    mfAppFileMissing: '{label}: "files.app" (Wörterbuch der Oberfläche) fehlt.',
    mfLanguagesPermission: 'Sprachen brauchen die Berechtigung "language.provide".',
    mfDesigns: '"contributes.designs" muss eine Liste mit höchstens {max} Designs sein.',
    mfBadDesignId:
      "{label}: Die Kennung fehlt oder ist ungültig (Kleinbuchstaben, Ziffern und Bindestriche).",
    mfBadDesignLabel: "{label}: Die Bezeichnung fehlt oder ist länger als 40 Zeichen.",
    mfBadDesignLayout: "{label}: Ungültige Anordnung (erlaubt: {layouts}).",
    mfBadDesignFile:
      '{label}: Die Datei für "{key}" ist ungültig (relativer Pfad, erlaubte Endung: {ext}).',
    mfDesignFileMissing: '{label}: "css" (Gestaltungsdatei) fehlt.',
    mfDesignPreviews: '{label}: "previews" muss eine Liste mit höchstens {max} Bildern sein.',
    mfDesignsPermission: 'Designs brauchen die Berechtigung "design.provide".',
    mfNetworkObject: '"network" muss ein Objekt sein.',
    mfNetworkHosts: '"network.hosts" muss eine Liste mit höchstens {max} Servern sein.',
    mfBadHost: 'Ungültiger Server {entry} (erwartet "host:port", zum Beispiel "localhost:11434").',
    mfHostsPermission: 'Server in "network.hosts" brauchen die Berechtigung "network".',
    mfNotObject2: "Die Beschreibungsdatei muss ein JSON-Objekt sein.",
    mfBadId:
      'Die Kennung "id" fehlt oder ist ungültig (2 bis 48 Zeichen: Kleinbuchstaben, Ziffern, Bindestrich, mit Buchstabe am Anfang).',
    mfIdFolder: 'Die Kennung "{id}" passt nicht zum Ordnernamen "{folder}".',
    mfBadName: "Der Name fehlt, ist länger als 80 Zeichen oder enthält Steuerzeichen.",
    mfBadVersion: "Die Version muss das Format X.Y.Z haben (zum Beispiel 1.0.0).",
    mfBadApi: 'Die Plugin-Schnittstelle "apiVersion" muss {api} sein.',
    mfBadDescription:
      "Die Beschreibung muss ein Text mit höchstens 400 Zeichen ohne Steuerzeichen sein.",
    mfBadAuthor: "Der Autor muss ein Text mit höchstens 80 Zeichen ohne Steuerzeichen sein.",
    mfBadPermissions: "Die Berechtigungen müssen eine Liste mit höchstens {max} Einträgen sein.",
    mfUnknownPermission: "Unbekannte Berechtigung: {permission}.",
    mfBadBackground: '"background" muss true oder false sein.',
    mfBadMinAppVersion: '"minAppVersion" muss das Format X.Y.Z haben.',
    mfBadMaxAppVersion: '"maxAppVersion" muss das Format X.Y.Z haben.',
    mfBadAppVersionRange: '"minAppVersion" darf nicht größer als "maxAppVersion" sein.',
    mfBadLicense: '"license" muss ein Text mit höchstens 80 Zeichen ohne Steuerzeichen sein.',
    mfBadRepository:
      '"repository" muss ein Text mit höchstens 240 Zeichen ohne Steuerzeichen sein.',
    mfBadDependencies:
      '"dependencies" muss ein Objekt mit gültigen Plugin-Kennungen und Versionen (X.Y.Z oder >=X.Y.Z) sein.',
    mfBadCapabilities: '"capabilities" muss eine Liste bekannter Fähigkeiten sein.',
    mfMissing: "{file} fehlt.",
    mfNotFile: "{file} ist keine normale Datei.",
    mfTooBig: "{file} ist größer als {kb} KB.",
    mfBadJson: "{file} ist kein gültiges JSON: {error}",
    instCancelled: "Installation abgebrochen",
    instAlready: "Das Plugin „{name}“ ist bereits installiert.",
    instFailed: "Das Plugin konnte nicht installiert werden.",
    instEmpty: "Das Archiv ist leer.",
    instFileNotFound: "Die Datei wurde nicht gefunden.",
    instNotFile: "Das ist keine Datei.",
    instArchiveNoManifest: "Im Archiv fehlt die Datei {file}.",
    instFolderNotFound: "Der Ordner wurde nicht gefunden.",
    instNotFolder: "Das ist kein Ordner.",
    instFolderNoManifest: "Im Ordner fehlt die Datei {file}.",
    instNoPath: "Es wurde kein Pfad angegeben.",
    instSourceNotFound: "Die Datei oder der Ordner wurde nicht gefunden.",
    instNeither: "Das ist weder eine Datei noch ein Ordner.",
    notAllowedCall: "Unberechtigter Aufruf",
  },
};
