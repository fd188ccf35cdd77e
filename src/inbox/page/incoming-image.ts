// Under which address a page shows the image of an entry.

/** As for every other picture: more would take a gigabyte of the page's memory. */
const MOST_POINTS = 50_000_000;
/** What a PNG file says of itself first, in Base64. Browsers send no other kind. */
const PNG_HEAD = /^data:image\/png;base64,(.{32})/;

/** The back end has a smaller one of an image that would not fit into memory. */
export const imageAddress = (incomingId: string, dataUrl: string): string =>
  countPoints(dataUrl) > MOST_POINTS ? `incoming-images/${incomingId}` : dataUrl;

function countPoints(dataUrl: string): number {
  const head = PNG_HEAD.exec(dataUrl)?.[1];
  if (!head) return 0;
  const bytes = Uint8Array.from(atob(head), (character) => character.charCodeAt(0));
  const numbers = new DataView(bytes.buffer);
  return numbers.getUint32(16) * numbers.getUint32(20);
}
