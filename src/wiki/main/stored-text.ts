// The text of a note's file. A tree of notes needs only the first lines of each, and reading no more of a
// large wiki takes a third of the time: the rest is read when somebody asks for it.
import { readFileSync, readSync } from "node:fs";

const LINE_BREAK = 0x0a;
const HYPHEN = 0x2d;
const BYTE_ORDER_MARK = 0xef;
const ROOM_SIZE = 1024 * 1024;

/** Most notes fit into it. */
const start = Buffer.alloc(8192);

export class StoredText {
  /**
   * What may be front matter, up to the end of its last line. Nothing when it takes the whole text to
   * tell.
   */
  readonly head: string | undefined;
  private text: string | undefined;
  /** A short text is read whole at once: opening its file again would take longer. */
  private bytes: Buffer | undefined;

  constructor(
    private readonly path: string,
    descriptor: number,
    size: number,
  ) {
    const first = start.subarray(0, readSync(descriptor, start, 0, start.length, 0));
    this.head = headOf(first);
    if (first.length === size) this.bytes = keep(first);
  }

  /** A change since the first lines were read may be in it already, and shows in the next listing. */
  toString(): string {
    this.text ??= this.bytes?.toString("utf8") ?? readFileSync(this.path, "utf8");
    this.bytes = undefined;
    return this.text;
  }

  /** Of texts that nobody has asked for nothing is known. */
  isKnownToEqual(other: StoredText): boolean {
    // The head may be older than the rest.
    return this.text !== undefined && this.head === other.head && this.text === String(other);
  }
}

/** In few large pieces of memory, since thousands of small ones take longer. */
let room = Buffer.alloc(0);

function keep(bytes: Buffer): Buffer {
  if (room.length < bytes.length) room = Buffer.allocUnsafeSlow(ROOM_SIZE);
  const kept = room.subarray(0, bytes.length);
  bytes.copy(kept);
  room = room.subarray(bytes.length);
  return kept;
}

function headOf(bytes: Buffer): string | undefined {
  if (bytes[0] === BYTE_ORDER_MARK) return undefined;
  if (bytes[0] !== HYPHEN) return "";
  const closing = bytes.indexOf("\n---");
  const end = closing < 0 ? -1 : bytes.indexOf(LINE_BREAK, closing + 1);
  return end < 0 ? undefined : bytes.toString("utf8", 0, end + 1);
}
