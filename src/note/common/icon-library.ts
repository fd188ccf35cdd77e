// The icon library: the names of its icons, and the words by which they are found in either language.
// Only choosing an icon needs it; what is drawn everywhere needs the ids alone.

export interface IconLibraryEntry {
  /** The category, a slash and a name. Notes keep it. */
  id: string;
  /** The German name. */
  label: string;
  /**
   * The part of the id before the slash, such as "os" for "os/tux". It is the key into both
   * category tables, so a new category needs a name in each of them.
   */
  category: string;
  /** Further German words in lower case. */
  synonyms: readonly string[];
  /** The picture is the logo of a product or project. */
  brand: boolean;
}

/** In the order in which the picker shows them. */
export const ICON_CATEGORIES: Readonly<Record<string, string>> = {
  os: "Betriebssysteme",
  dev: "Entwicklung",
  network: "Netzwerk",
  hardware: "Hardware",
  security: "Sicherheit",
  docs: "Dokumentation",
  projects: "Projekte",
  media: "Medien & Audio",
  tools: "Werkzeuge & System",
  office: "Büro & Finanzen",
  lifestyle: "Reisen & Leben",
  ai: "Künstliche Intelligenz",
};

/**
 * Has the same keys as the German table. A key that is missing here makes the label fall back to
 * German, and the search then lacks the English category name for those icons.
 */
export const ICON_CATEGORIES_EN: Readonly<Record<string, string>> = {
  os: "Operating systems",
  dev: "Development",
  network: "Network",
  hardware: "Hardware",
  security: "Security",
  docs: "Documentation",
  projects: "Projects",
  media: "Media & Audio",
  tools: "Tools & System",
  office: "Office & Finance",
  lifestyle: "Travel & Lifestyle",
  ai: "Artificial Intelligence",
};

/** Id (a star marks logos), German name and words, English name and words. */
const TABLE = `
docs/file-code | Code-Datei: quelltext, programm, skript | Code File: source, program, script
docs/file-spreadsheet | Tabellendatei: tabelle, kalkulation, zahlen | Spreadsheet: table, sheet, numbers
docs/file-archive | Archivdatei: zip, gepackt, komprimiert | Archive File: zip, packed, compressed
docs/file-signature | Vertrag: unterschrift, signatur, vereinbarung | Contract: signature, signed, agreement
docs/folder-git | Git-Ordner: repository, versionierung | Git Folder: repository, version control
docs/folder-archive | Archivordner: abgelegt, alt | Archive Folder: filed, old
security/shield-check | Schild Geschützt: sicherheit, schutz, ok, geprueft | Shield Checked: security, protected, safe
security/shield-alert | Schild Warnung: sicherheit, gefahr, angriff | Shield Alert: security, danger, attack
security/key-round | Schlüssel: schluessel, zugang, passwort | Round Key: key, access, password
security/badge-check | Geprüft: verifiziert, bestätigt, siegel | Verified: badge, confirmed, seal
network/wifi | WLAN: wifi, funknetz, drahtlos | Wi-Fi: wifi, wlan, wireless
network/globe | Internet / Globus: netzwerk, welt, internet, web, weltkugel, www | Globe / Web: network, web, internet, world, globe, www
network/rss | RSS-Feed: nachrichten, abonnement, blog | RSS Feed: news, subscription, blog
hardware/hard-drive | Festplatte: laufwerk, speicher, ssd | Hard Drive: disk, storage, ssd
hardware/smartphone | Smartphone: handy, telefon, mobil | Smartphone: phone, mobile
hardware/printer | Drucker: drucken, papier | Printer: print, paper
projects/kanban | Kanban: board, spalten, planung | Kanban: board, columns, planning
projects/milestone | Meilenstein: etappe, wegweiser | Milestone: stage, signpost
projects/list-todo | Aufgabenliste: projekt, todo, tasks, haken | Task List: project, todo, tasks, checklist
projects/target | Zielscheibe: projekt, ziel, target, fokus | Target: project, goal, aim, focus
dev/file-json | JSON-Datei: daten, konfiguration | JSON File: data, configuration
ai/sparkles | KI-Magie: ki, ai, funkeln, generativ | AI Magic: ai, sparkles, generative
ai/bot | KI-Assistent: ki, ai, roboter, chatbot, agent | AI Assistant: ai, robot, chatbot, agent
ai/brain-circuit | Neuronales Gehirn: ki, ai, gehirn, neural, deep learning, modell | Neural Brain: ai, brain, neural, deep learning, model
ai/cpu | KI-Prozessor (NPU): ki, ai, chip, npu, tensor, hardware, compute | AI Processor (NPU): ai, chip, npu, tensor, compute
ai/wand | Zauberstab: ki, ai, prompt, generieren | Magic Wand: ai, prompt, generate
ai/message-square-code | KI-Chat: ki, ai, prompt, dialog, code | AI Chat: ai, prompt, conversation, code
ai/neural-network | Neuronales Netz: ki, ai, knoten, schichten, modell | Neural Network: ai, nodes, layers, model
ai/ollama * Ollama (Lokal): ki, ai, ollama, llama, lokal, modell | Ollama (Local): ai, ollama, llama, local, model
ai/openai * OpenAI: ki, ai, gpt, sprachmodell | OpenAI: ai, gpt, language model
os/windows * Windows: fenster, pc | Windows: pc, desktop
dev/javascript * JavaScript: js, web, skript | JavaScript: js, web, script
dev/typescript * TypeScript: ts, web, typen | TypeScript: ts, web, types
dev/git-fork | Git-Fork: git, abspaltung, kopie | Git fork: git, split, copy
media/music | Musik: lied, note, klang | Music: song, note, tune
media/volume-2 | Lautsprecher: audio, ton, sound, lautstärke | Speaker: audio, sound, volume
media/mic | Mikrofon: aufnahme, sprache, podcast | Microphone: recording, voice, podcast
media/camera | Kamera: foto, bild, aufnahme | Camera: photo, picture
media/video | Videokamera: aufnahme, konferenz | Video Camera: recording, conference
media/play | Abspielen: start, wiedergabe | Play: start, playback
media/film | Film: kino, streifen, video | Film: movie, cinema, video
media/image | Bild: foto, grafik, galerie | Image: photo, picture, gallery
tools/wrench | Schraubenschlüssel: werkzeug, reparatur | Wrench: tool, spanner, repair
tools/settings | Einstellungen: zahnrad, optionen, konfiguration | Settings: gear, options, configuration
tools/search | Suche: lupe, finden | Search: magnifier, find
tools/trash | Papierkorb: müll, löschen | Trash: bin, delete
tools/download | Download: herunterladen, empfangen | Download: receive, save
tools/upload | Upload: hochladen, senden | Upload: send, publish
tools/cloud | Cloud: wolke, speicher, online | Cloud: storage, online
tools/battery | Batterie: akku, energie, strom | Battery: power, energy, charge
tools/zap | Blitz: energie, strom, schnell | Lightning: energy, power, fast
office/chart-bar | Balkendiagramm: statistik, auswertung, zahlen | Bar Chart: statistics, report, figures
office/chart-pie | Tortendiagramm: statistik, anteile, verteilung | Pie Chart: statistics, shares
office/mail | E-Mail: brief, post, nachricht | Email: letter, message, post
office/calculator | Taschenrechner: rechnen, mathematik, summe | Calculator: calculate, maths, sum
office/credit-card | Kreditkarte: bezahlen, bank, konto | Credit Card: pay, bank, account
office/wallet | Geldbörse: geld, brieftasche, ausgaben | Wallet: money, purse, expenses
office/percent | Prozent: rabatt, anteil, zinsen | Percent: discount, share, interest
office/file-check | Freigegebenes Dokument: freigabe, unterlagen, abgehakt | Approved Document: approval, paperwork, checked
lifestyle/compass | Kompass: richtung, norden, navigation | Compass: direction, north, navigation
lifestyle/map | Landkarte: karte, route, reise | Map: route, trip
lifestyle/plane | Flugzeug: flug, reise, urlaub | Airplane: flight, trip, holiday
lifestyle/car | Auto: fahrzeug, wagen, fahren | Car: vehicle, drive
lifestyle/coffee | Kaffee: tasse, pause, tee | Coffee: cup, break, tea
lifestyle/heart | Herz: liebe, gesundheit | Heart: love, health
lifestyle/star | Stern: favorit, bewertung | Star: favourite, rating
lifestyle/flame | Flamme: feuer, heiß, trend | Flame: fire, hot, trend
os/tux * Linux (Tux): linux, pinguin, penguin, tux | Linux (Tux): linux, penguin, tux
os/debian * Debian: linux, distribution, server | Debian: linux, distribution, server
os/ubuntu * Ubuntu: linux, distribution | Ubuntu: linux, distribution
os/fedora * Fedora: linux, distribution | Fedora: linux, distribution
os/archlinux * Arch Linux: linux, distribution | Arch Linux: linux, distribution
os/opensuse * openSUSE: linux, distribution, suse | openSUSE: linux, distribution, suse
os/apple * Apple: apfel, mac, macos | Apple: mac, macos
os/android * Android: handy, mobil | Android: phone, mobile
dev/terminal | Terminal: linux, konsole, shell, cli, kommandozeile | Terminal: linux, console, shell, cli, command line
dev/terminal-square | Konsole: linux, terminal, eingabeaufforderung | Console: linux, terminal, prompt
dev/gnubash * Bash: linux, shell, skript | Bash: linux, shell, script
dev/git * Git: versionierung, repository | Git: version control, repository
dev/git-branch | Git-Branch: git, zweig, verzweigung | Git branch: git, feature
dev/git-commit | Git-Commit: git | Git commit: git
dev/git-merge | Git-Merge: git, zusammenführen | Git merge: git, combine
dev/git-pull-request | Pull-Request: git, änderung, begutachtung | Pull request: git, change, review
dev/github * GitHub: git, repository, quelltext | GitHub: git, repository, source
dev/docker * Docker: container, abbild | Docker: container, image
dev/kubernetes * Kubernetes: container, cluster, orchestrierung | Kubernetes: container, cluster, orchestration
dev/nodedotjs * Node.js: javascript, server, npm | Node.js: javascript, server, npm
dev/python * Python: programmiersprache, skript | Python: programming language, script
dev/rust * Rust: programmiersprache, cargo | Rust: programming language, cargo
dev/mysql * MySQL: datenbank, sql | MySQL: database, sql
dev/postgresql * PostgreSQL: datenbank, sql, postgres | PostgreSQL: database, sql, postgres
dev/nginx * nginx: webserver, proxy | nginx: web server, proxy
dev/code | Code: quelltext, programmieren, html | Code: source, programming, html
dev/brackets | Klammern: syntax, array, code | Brackets: syntax, array, code
dev/function-square | Funktion: formel, mathematik, methode | Function: formula, maths, method
dev/database | Datenbank: sql, daten, tabellen | Database: sql, data, tables
dev/server | Server: rechenzentrum, hosting, rack | Server: data centre, hosting, rack
dev/bug | Fehler/Debugging: debug, fehler, bug | Error/Debugging: debug, error, bug
network/router | Router: internet, modem, anschluss | Router: internet, modem
network/network | Netzwerk: lan, verbindung, topologie | Network: lan, connection, topology
network/cloud | Cloud: wolke, synchronisation, online | Cloud: sync, online
network/shield | Firewall: schild, schutz, abwehr | Firewall: shield, protection, defence
network/signal | Signalstärke: empfang, balken, mobilfunk | Signal Strength: reception, bars, mobile
network/radio | Radio: funk, sender, antenne | Radio: transmitter, broadcast
network/satellite | Satellit: weltraum, gps, empfang | Satellite: space, gps
network/plug | Stecker: strom, anschluss, verbindung | Plug: power, connector
hardware/cpu | Prozessor: cpu, chip, rechenleistung | Processor: cpu, chip
hardware/monitor | Monitor: bildschirm, anzeige | Monitor: screen, display
hardware/laptop | Laptop: notebook, computer | Laptop: notebook, computer
hardware/battery | Akku: battery, strom | Battery: power
hardware/usb | USB: stick, kabel, anschluss | USB: stick, cable, port
hardware/keyboard | Tastatur: tippen, eingabe | Keyboard: typing, input
hardware/mouse | Maus: zeiger, klick | Mouse: pointer, click
hardware/camera | Kamera: webcam, foto | Camera: webcam, photo
hardware/speaker | Lautsprecher: box, ton, musik | Speaker: box, sound, music
hardware/headphones | Kopfhörer: headset, ton, musik | Headphones: headset, sound, music
hardware/raspberrypi * Raspberry Pi: pi, einplatinencomputer, linux | Raspberry Pi: pi, single-board computer, linux
security/lock | Schloss: gesperrt, privat, sicher | Lock: locked, private, secure
security/key | Schlüssel: passwort, zugang | Key: password, access
security/fingerprint | Fingerabdruck: biometrie, identität | Fingerprint: biometrics, identity
security/scan | Scan: erfassen, erkennung | Scan: capture, recognition
security/eye | Sichtbar: auge, ansehen, anzeigen | Visible: eye, view, show
security/eye-off | Verborgen: auge, versteckt, unsichtbar | Hidden: eye, invisible
security/user-check | Bestätigter Benutzer: person, zugang, freigegeben | Confirmed User: person, access, approved
security/alert-triangle | Warnung: achtung, gefahr, dreieck | Warning: caution, danger, triangle
security/bell | Glocke: benachrichtigung, erinnerung, alarm | Bell: notification, reminder, alarm
docs/book | Buch: lesen, handbuch | Book: read, manual
docs/book-open | Aufgeschlagenes Buch: lesen, wissen | Open Book: read, knowledge
docs/notebook | Notizbuch: heft, tagebuch, notizen | Notebook: notes, journal, diary
docs/file-text | Textdokument: dokument, markdown | Text document: document, markdown
docs/file | Datei: blatt, leer | File: sheet, blank
docs/files | Dateien: kopien, stapel | Files: copies, stack
docs/folder | Ordner: verzeichnis, ablage | Folder: directory
docs/clipboard | Klemmbrett: zwischenablage | Clipboard: paste
docs/clipboard-list | Protokoll: klemmbrett, liste, punkte | Minutes: clipboard, list, items
docs/bookmark | Lesezeichen: merken, markierung | Bookmark: remember, mark
docs/tag | Schlagwort: etikett, tag | Tag: label, keyword
docs/tags | Schlagwörter: etiketten, tags | Tags: labels, keywords
projects/wrench | Werkzeug: wartung, bauen, basteln | Tool: maintenance, build
projects/settings | Zahnrad: technik, ablauf, einstellungen | Gear: mechanics, process, settings
projects/check-square | Erledigt: haken, fertig, aufgabe | Done: tick, finished, task
projects/list-checks | Aufgabenliste: checkliste, todo | Task list: checklist, todo
projects/calendar | Kalender: termin, datum | Calendar: date, appointment
projects/clock | Uhr: zeit, termin, frist | Clock: time, deadline
projects/lightbulb | Idee: glühbirne, einfall, licht | Idea: light bulb, thought
projects/layout-dashboard | Dashboard: übersicht, kacheln | Dashboard: overview, tiles
projects/package | Paket: lieferung, versand | Package: delivery, parcel
projects/box | Kiste: karton, lager, würfel | Box: crate, cube
projects/archive | Archiv: ablage, aufbewahren | Archive: storage, keep
projects/flag | Flagge: fahne, etappe | Flag: stage
projects/star | Stern: wichtig, favorit | Star: important, favourite
projects/trophy | Erfolg: pokal, ziel erreicht | Success: trophy, goal reached
projects/rocket | Rakete: start, schnell | Rocket: launch, start, fast
projects/zap | Blitz: aktion, schnell, energie | Lightning: action, fast, energy
projects/sparkles | Glanz: funkeln, neu, besonders | Sparkles: shine, new, special
projects/users | Team: personen, gruppe, benutzer | Team: people, group, users
projects/user | Person: benutzer, kontakt, profil | Person: user, contact, profile
projects/hexagon | Sechseck: form, wabe, baustein | Hexagon: shape, honeycomb
projects/layers | Ebenen: schichten, stapel, struktur | Layers: stack, structure
`;

/**
 * The text starts and ends with a line break, so without the trim the first and last rows would be
 * empty strings and become icons without an id. This runs while the module loads, which works
 * because readRow and readNames are function declarations and therefore usable before their place
 * in the text. As arrow functions in constants they would throw here.
 */
const ROWS = TABLE.trim().split("\n").map(readRow);

/**
 * Keeps the order of the rows, which is also the order of search results. Rows of one category
 * need not stand together: some of "docs" come first and the others much further down. The spread
 * adds the German label and synonyms, so an entry carries German texts itself, while the English
 * ones are looked up by id. The id must contain a slash: without one, indexOf gives -1 and the
 * slice would just cut off the last character.
 */
export const ICON_LIBRARY: readonly IconLibraryEntry[] = ROWS.map(({ id, brand, german }) => ({
  id,
  category: id.slice(0, id.indexOf("/")),
  brand,
  ...german,
}));

/**
 * Keyed by id, so search and labels can get from an entry to its English texts without scanning
 * the rows. Ids have to be unique in the table: with a repeated id the last row would win here,
 * while the list above would keep both entries, and both would then show the same English name.
 */
export const ICON_LIBRARY_EN: Readonly<Record<string, NamedIcon>> = Object.fromEntries(
  ROWS.map(({ id, english }) => [id, english]),
);

/** Finds the query in the words of both languages, whatever the language of the page. */
export function searchIconLibrary(query: string): IconLibraryEntry[] {
  // " LINUX " becomes "linux". A blank query becomes the empty string, which is contained in every
  // string, so the whole library is returned without a special case. Umlauts are not folded:
  // "schluessel" finds the round key just because the table lists that spelling among its words.
  const wanted = query.trim().toLowerCase();
  // Filtering keeps the table order and returns a new array, so a caller may sort the result
  // without disturbing the library. There is no ranking: a hit in the name counts as much as one
  // in the category.
  return ICON_LIBRARY.filter((entry) => {
    // Typed as always present, since the record accepts any string as a key, but an unknown id
    // gives undefined at run time. That is why the reads below use optional chaining.
    const english = ICON_LIBRARY_EN[entry.id];
    // Both languages go into one list, so "office" and "Büro" find the same eight icons through
    // their category names. The id is left out on purpose of the list's meaning: "2" does not find
    // "media/volume-2", whose texts have no digit. The picture's English file name is thus no
    // search word unless the table repeats it.
    const words = [
      entry.label,
      ICON_CATEGORIES[entry.category],
      ...entry.synonyms,
      english?.label,
      ...(english?.synonyms ?? []),
      ICON_CATEGORIES_EN[entry.category],
    ];
    // Labels and category names have capitals, so each word is lowered to match the lowered query.
    // A part of a word is enough: "key" also finds the keyboard, and the tag through "keyword".
    // Each word is tested by itself, so "deep learning" matches because it is a single synonym,
    // whereas "key access" finds nothing, although the round key has both words. A missing text
    // gives undefined and simply does not match.
    return words.some((word) => word?.toLowerCase().includes(wanted));
  });
}

/** Every language but English gets the German name. */
export function iconLabel({ id, label }: Pick<IconLibraryEntry, "id" | "label">, language = "de") {
  // Just the exact code "en" selects English, so "en-GB" would get the German name. The fallback
  // also covers an id that the table does not have: the label passed in is then returned, so the
  // result is a string in each case. For "security/key-round" this gives "Round Key" in "en" and
  // "Schlüssel" in "fr".
  return (language === "en" && ICON_LIBRARY_EN[id]?.label) || label;
}

/**
 * Unlike iconLabel, this has no label from the caller to fall back on, so a category that neither
 * table knows gives undefined, and the caller has to deal with that.
 */
export function iconCategoryLabel(category: string, language = "de"): string | undefined {
  // The German table is read both for other languages and when the English one has no entry:
  // "lifestyle" gives "Travel & Lifestyle" in "en" and "Reisen & Leben" in "fr".
  return (language === "en" && ICON_CATEGORIES_EN[category]) || ICON_CATEGORIES[category];
}

/**
 * One language's half of a table row. The German half is merged into the library entry and the
 * English half is kept by id, so the field names must match those of IconLibraryEntry.
 */
interface NamedIcon {
  /**
   * The text before the first colon and space, with its capitals kept for display.
   */
  label: string;
  /**
   * Holds one empty string, not nothing, when the row gives no words after the name.
   */
  synonyms: string[];
}

/**
 * Splits a row into its id, its mark and the two language halves, and leaves the halves to
 * readNames. For "os/tux * Linux (Tux): linux, pinguin, penguin, tux | Linux (Tux): linux,
 * penguin, tux" the id is "os/tux", the star makes it a brand, and the last bar divides German
 * from English.
 */
function readRow(row: string) {
  // The mark after the id is either a bar or a star, with one space on each side, and the id
  // itself cannot contain spaces. A row of another shape does not throw: exec returns null, the
  // empty array takes its place, and the defaults make the id and both halves empty. The test that
  // wants every text filled fails on such a row.
  const [, id = "", mark, german = "", english = ""] =
    /^(\S+) ([|*]) (.+) \| (.+)$/.exec(row) ?? [];
  // A plain bar means no logo. So does a row that did not match, since its mark is undefined.
  return { id, brand: mark === "*", german: readNames(german), english: readNames(english) };
}

/**
 * Reads a name and its words, as in "Wi-Fi: wifi, wlan, wireless", which gives the label "Wi-Fi"
 * and three synonyms. The space after the colon and after each comma is part of the separator, so
 * a comma without a space would leave two words joined as one.
 */
function readNames(text: string): NamedIcon {
  // Just the first two parts are used, so a second colon followed by a space would drop the rest
  // of the text. Brackets and slashes are fine in a name: "Fehler/Debugging: debug, fehler, bug"
  // has the label "Fehler/Debugging".
  const [label = "", synonyms = ""] = text.split(": ");
  // Splitting at comma and space, not at spaces alone, keeps phrases such as "version control"
  // whole, so they can be searched as typed.
  return { label, synonyms: synonyms.split(", ") };
}
