/**
 * Holds the messages about saving by language code; t fills {file} with the saved file's name and
 * takes English for a language not listed.
 */
const DICT = {
  "de": {
    "saved": "Gespeichert als „{file}“.",
    "cancelled": "Es wurde nichts gespeichert.",
    "tooLarge":
      "Die Notiz ist zu groß, um sie als Text zu speichern. Es wurde nichts gespeichert. Als Markdown-Datei lässt sie sich ganz exportieren."
  },
  "en": {
    "saved": "Saved as “{file}”.",
    "cancelled": "Nothing was saved.",
    "tooLarge":
      "The note is too large to be saved as text. Nothing was saved. You can export all of it as a Markdown file."
  }
};
