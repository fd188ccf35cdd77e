// Shortens texts at a word.

/** Cuts no word in two, unless it is longer than all that is shown. */
export function endAtWord(text: string, length: number): string {
  if (text.length <= length) return text;
  const space = text.lastIndexOf(" ", length);
  // An emoji cut in half would show as a box.
  const end =
    space > length / 2
      ? text.slice(0, space)
      : text.slice(0, length).replace(/[\ud800-\udbff]$/, "");
  return `${end.replace(/[\s,;:–-]+$/, "")}…`;
}

export function beginAtWord(text: string, length: number): string {
  if (text.length <= length) return text;
  const from = text.length - length;
  const space = text.indexOf(" ", from);
  const start = space < 0 || space > text.length - length / 2 ? from : space + 1;
  return `…${text.slice(start).replace(/^[\udc00-\udfff]/, "")}`;
}
