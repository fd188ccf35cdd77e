// Texts of plugins as they may stand beside the application's own: nothing in them is hidden, turns the
// text around, or ends the quotation marks around a name.

/** Signs that turn the text around or can't be seen, but for those that join letters and emoji. */
const HIDDEN_SIGNS = /(?!\u200c|\u200d|[\u{e0020}-\u{e007f}])\p{Cf}/gu;
const QUOTATION_MARKS = /(?!['’])\p{Quotation_Mark}/gu;
const IGNORED = /[\p{Default_Ignorable_Code_Point}\p{Cf}]/gu;
const NOTHING_VISIBLE = /^[\p{Default_Ignorable_Code_Point}\p{Z}\p{Cc}\u2800]*$/u;

/** The text without them; empty when there is nothing to see. */
export function shownText(value: unknown): string {
  const text = typeof value === "string" ? value.replace(HIDDEN_SIGNS, "").trim() : "";
  return NOTHING_VISIBLE.test(text) ? "" : text;
}

/** Of a name that sentences of the application put between quotation marks. Apostrophes stay. */
export function shownName(value: unknown): string {
  return shownText(typeof value === "string" ? value.replace(QUOTATION_MARKS, "") : "");
}

/** What two texts have in common that look the same. */
export const withoutHidden = (text: string): string => text.replace(IGNORED, "");

/** For texts of notes, which keep all their signs: those that turn the text around are seen as such. */
export const withSeenTurns = (text: string): string =>
  text.replace(/\p{Bidi_Control}/gu, (sign) => {
    const code = sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, "0");
    return `[U+${code}]`;
  });
