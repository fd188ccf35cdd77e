// HTML whose end is missing would hide the rest of the note: it is shown as text.

const START = /<(?:!--|\?|!\[CDATA\[|[!/]?[a-z][a-z0-9]*)/gi;
const BLOCK_START = /^ {0,3}(<(?:!--|\?|!\[CDATA\[|![a-z]|(?:script|style|textarea)(?=[\s>])))/i;
const ENDS: Record<string, string> = { "<!--": "-->", "<?": "?>", "<![cdata[": "]]>" };
/** Elements that show nothing of what stands in them, or show it as text. */
const HIDING =
  /^<(?:script|style|title|textarea|template|no(?:script|embed|frames)|iframe|plaintext|xmp|svg|audio|video)$/;

/**
 * Whether a block of HTML that begins here would take all that follows. `lastEnds` remembers, for the texts that
 * are the rest of this one, how far from their end the last end of each kind stands.
 */
export function beginsOpenHtml(text: string, lastEnds: Map<string, number>): boolean {
  const start = BLOCK_START.exec(text)?.[1];
  if (!start) return false;
  const end = endOf(start);
  const place = lastEnds.get(end) ?? text.length - text.toLowerCase().lastIndexOf(end);
  lastEnds.set(end, place);
  return place > text.length;
}

/** Escapes what begins in a block of HTML and does not end there. */
export function showOpenHtml(html: string): string {
  const text = html.toLowerCase();
  const lastEnds = new Map<string, number>();
  return html.replace(START, (start: string, place: number) => {
    const end = endOf(start);
    const lastEnd = lastEnds.get(end) ?? text.lastIndexOf(end);
    lastEnds.set(end, lastEnd);
    return place < lastEnd ? start : `&lt;${start.slice(1)}`;
  });
}

function endOf(start: string): string {
  const name = start.toLowerCase();
  return ENDS[name] ?? (HIDING.test(name) ? `</${name.slice(1)}` : ">");
}
