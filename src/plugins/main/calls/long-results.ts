// Long answers to plugins, written as JSON in pieces: a server may answer with many megabytes, and others
// get their turn between two pieces.
import { isRecord } from "../../../basics/common/objects";

/** In code units. */
export const LONG_RESULT = 65_536;
const PIECE_LENGTH = 262_144;

export function* writeInPieces(result: unknown): Generator<Uint8Array> {
  const body = isRecord(result) ? result.body : undefined;
  if (typeof body !== "string") {
    const bytes = Buffer.from(JSON.stringify(result));
    for (let start = 0; start < bytes.length; start += PIECE_LENGTH) {
      yield bytes.subarray(start, start + PIECE_LENGTH);
    }
    return;
  }
  // Whatever is longer than a piece is the body of a note or of a server's answer.
  const { body: _, ...others } = result as Record<string, unknown>;
  yield Buffer.from(JSON.stringify({ ...others, body: "" }).slice(0, -2));
  for (let start = 0; start < body.length; start += PIECE_LENGTH) {
    // Half a character becomes an escape, and whole again when the text is read.
    yield Buffer.from(JSON.stringify(body.slice(start, start + PIECE_LENGTH)).slice(1, -1));
  }
  yield Buffer.from('"}');
}
