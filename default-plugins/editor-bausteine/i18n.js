/**
 * Holds the refusal's words by language code, with English as fallback.
 */
const DICT = {
  "de": {
    "noNote": "Öffne zuerst die Notiz, in die der Baustein soll."
  },
  "en": {
    "noNote": "First open the note that the block is for."
  }
};
