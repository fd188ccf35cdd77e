// What is new in each published version, newest first. The releases are published with the same words.
import type { ReleaseNotes } from "./update-status";

/**
 * Each key is the bare version, without a leading "v", because the lookup strips that from what it
 * is given; a key written "v2.9.3" would never be found. A new version goes to the top, since the
 * order of the keys is also the order of the exported list below. Both languages are required by
 * the type, and an intro may stay empty.
 */
const RELEASE_NOTES: Record<string, { de: ReleaseNotes; en: ReleaseNotes }> = {
  "2.9.3": {
    de: {
      intro: "",
      sections: [
        {
          title: "✍️ SCHREIBEN UND FINDEN",
          items: [
            "Notizen: Markdown-Dateien in einem Ordner deiner Wahl, mit Vorschau, Tabellen, Formeln, Diagrammen und Aufgaben zum Abhaken.",
            "Verknüpfungen: Jede Notiz zeigt, welche anderen auf sie verweisen. Ginge durch einen neuen Titel ein Link ins Leere, wirst du vorher gefragt.",
            "Suche: Sie findet Wörter in allen Notizen schon beim Tippen, auch in sehr großen Wikis.",
            "Übersichten: Startseite, Tags, Statistik, Archiv und Wissenspflege mit kaputten Links und leeren Notizen.",
          ],
        },
        {
          title: "🛡️ SICHER AUFBEWAHRT",
          items: [
            "Speichern: Getippter Text speichert sich selbst. Was ein anderes Programm geändert hat, wird nicht überschrieben.",
            "Backups: geprüfte Archive, von selbst oder auf Knopfdruck, und ein Papierkorb, aus dem alles zurückkommt.",
            "Synchronisation: über deinen eigenen WebDAV-Server. Bei Konflikten entscheidest du.",
            "Sperre: Ein Passwort verschließt das Fenster, ohne deine Dateien zu verändern.",
          ],
        },
        {
          title: "🧩 ERWEITERBAR",
          items: [
            "Plugins: Aufgaben-Kalender, Editor-Bausteine und Text-Export sind dabei. Jedes Plugin darf nur, was du ihm erlaubst.",
            "Web-Clipper: Text, Seiten und Bilder kommen aus dem Browser in den Eingang.",
            "Aussehen: vier Designs, hell und dunkel, dazu Designs und Sprachen aus Paketen.",
          ],
        },
        {
          title: "📦 EINE DATEI",
          items: [
            "Updates: Vrelka-Wiki kommt als eine Datei und hält sich selbst aktuell. Es nimmt nur an, was sein Hersteller unterschrieben hat, und installiert nur, wenn du klickst.",
          ],
        },
      ],
    },
    en: {
      intro: "",
      sections: [
        {
          title: "✍️ WRITE AND FIND",
          items: [
            "Notes: Markdown files in a folder of your choice, with a preview, tables, formulas, diagrams and tasks to tick.",
            "Links: every note shows which others refer to it. If a new title would break a link, you are asked first.",
            "Search: finds words in all notes while you type, in very large wikis too.",
            "Overviews: start page, tags, statistics, archive, and knowledge care with broken links and empty notes.",
          ],
        },
        {
          title: "🛡️ KEPT SAFE",
          items: [
            "Saving: typed text saves itself. What another program has changed is not overwritten.",
            "Backups: checked archives, by themselves or at the press of a button, and a trash that gives everything back.",
            "Synchronisation: through your own WebDAV server. You decide about conflicts.",
            "Lock: a password keeps others out of the window, and your files stay as they are.",
          ],
        },
        {
          title: "🧩 EXTENSIBLE",
          items: [
            "Plugins: a task calendar, building blocks for the editor and a text export are included. A plugin may only do what you allow.",
            "Web clipper: text, pages and images come from the browser into the inbox.",
            "Looks: four designs, light and dark, and more designs and languages from packs.",
          ],
        },
        {
          title: "📦 ONE FILE",
          items: [
            "Updates: Vrelka-Wiki comes as one file and keeps itself up to date. It accepts only what its maker has signed, and installs only when you click.",
          ],
        },
      ],
    },
  },
};

/**
 * Taken once, when the module loads. Object.keys keeps the order of writing for keys such as
 * "2.9.3". A key that is a plain whole number, such as "3", would move to the front, so versions
 * need their dots.
 */
export const RELEASED_VERSIONS = Object.keys(RELEASE_NOTES);

/** Null for a version without notes. Every language but German gets the English ones. */
export function getReleaseNotesForVersion(version: string, language = "de"): ReleaseNotes | null {
  // The type promises an entry for every string, but an unknown version gives undefined. The
  // optional access in the next step and its fallback turn that into null.
  const notes = RELEASE_NOTES[normalizeVersion(version)];
  // The comparison is exact: "de" gets the German notes, while a longer tag such as "de-DE" gets
  // the English ones. Callers must pass the short form.
  return (language === "de" ? notes?.de : notes?.en) ?? null;
}

/**
 * Brings a version to the form of the table's keys: " V2.9.3 " becomes "2.9.3". Null becomes an
 * empty string, for which the table has no entry. A suffix stays, so "2.9.3-beta" finds no notes
 * of its own.
 */
export function normalizeVersion(version: string | null): string {
  // Trimmed first, because the pattern looks only at the very start: with a space in front, the
  // "v" would stay. Just one is removed.
  return (version ?? "").trim().replace(/^v/i, "");
}
