// Texts of plugins as they may stand beside the application's own: nothing in them is hidden, turns the
// text around, or ends the quotation marks around a name.

const UNSEEN = /[\p{Cf}\p{Default_Ignorable_Code_Point}\u2800]/gu;
/** They join and vary emoji, and letters of other scripts than ours. */
const SHAPING =
  /(?<=(?!\p{Script=Latin}|\p{VS})[\p{L}\p{M}\p{ExtPict}\p{Emoji_Modifier}\u{e0020}-\u{e007e}]\ufe0f?)(?:\p{Join_Control}|\p{VS}|[\u{e0020}-\u{e007f}])/u;
const HIDDEN_SIGNS = new RegExp(`(?!\\ufe0f\\u20e3|${SHAPING.source})${UNSEEN.source}`, "gu");
/** Also what only looks like them, and apostrophes that stand together. */
const QUOTATION_MARKS =
  /(?!['’])\p{Quotation_Mark}|[\u02ba\u02dd\u02ee\u02f5\u02f6\u05f4\u2033-\u2037\u2057\u226a\u226b\u275b-\u2760\u276e\u276f\u27ea\u27eb\u3003\u300a\u300b\u{1f676}-\u{1f678}]|['’`´ʹʼˈ′,<>]{2,}/gu;
const NOTHING_VISIBLE = /^[\p{Default_Ignorable_Code_Point}\p{Z}\p{Cc}\u2800]*$/u;

/** The text without them; empty when there is nothing to see. */
export function shownText(value: unknown): string {
  const text = typeof value === "string" ? value.replace(HIDDEN_SIGNS, "").trim() : "";
  return NOTHING_VISIBLE.test(text) ? "" : text;
}

/** Of a name that sentences of the application put between quotation marks. One apostrophe stays. */
export const shownName = (value: unknown): string =>
  shownText(value)
    .replace(QUOTATION_MARKS, "")
    .replace(/\p{Zs}+/gu, " ")
    .trim();

/** What two texts have in common that look the same. */
export const withoutHidden = (text: string): string => text.replace(UNSEEN, "");

/** Letters and signs that are written from right to left, with what lies between them in one line or name. */
const FROM_RIGHT =
  "[\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}]+";
const RUN_FROM_RIGHT = new RegExp(`${FROM_RIGHT}(?:[ -.:-?\\u2010-\\u2027]+${FROM_RIGHT})*`, "gu");

/**
 * For texts of notes, which keep all their signs: those that turn the text around are seen as such. A letter
 * from the right stands for itself, or the numbers behind it would change places.
 */
export const withSeenTurns = (text: string): string =>
  text
    .replace(/\p{Bidi_Control}/gu, (sign) => {
      const code = sign.charCodeAt(0).toString(16).toUpperCase().padStart(4, "0");
      return `[U+${code}]`;
    })
    .replace(RUN_FROM_RIGHT, "\u2068$&\u2069");
