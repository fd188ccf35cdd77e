// Calls between the back end and the window host, in both directions over one pipe. A call or an
// answer is one line of JSON; page texts and file contents follow it as bytes that nobody parses.
import { messageOf } from "../basics/common/errors";

export interface Call {
  /** A window's id, or 0 for the desktop as a whole. */
  target: number;
  name: string;
  arguments: unknown[];
}

export interface Reply {
  value?: unknown;
  bytes?: Uint8Array;
}

/**
 * The JSON line of either kind of packet: with `call` it is a call, otherwise the answer to the
 * question numbered `answer`. `size` is there only when bytes follow.
 */
interface Head {
  call?: Call;
  /** Numbers a call that expects an answer. */
  id?: number;
  answer?: number;
  value?: unknown;
  error?: string;
  size?: number;
}

export interface Pipe {
  tell(target: number, name: string, args: unknown[], bytes?: Uint8Array): void;
  ask(target: number, name: string, args: unknown[], bytes?: Uint8Array): Promise<Reply>;
  /** Takes what has arrived, in pieces of any size, and answers how many bytes it copied. */
  read(chunk: Uint8Array): number;
  /** Every question still open fails with `reason`. */
  end(reason: Error): void;
}

export interface PipeOptions {
  write(...chunks: Uint8Array[]): void;
  handle(call: Call, bytes: Uint8Array): Reply | Promise<Reply>;
  onError(error: unknown): void;
}

export function createPipe({ write, handle, onError }: PipeOptions): Pipe {
  // Open questions by id. Answers may come in another order than the questions, since calls are
  // served side by side.
  const questions = new Map<number, { resolve(reply: Reply): void; reject(error: Error): void }>();
  const encoder = new TextEncoder();
  let lastId = 0;
  let ended: Error | undefined;

  // JSON text escapes line breaks inside strings, so the first one in a packet is the end of its
  // head. After `end` nothing is written.
  function send(head: Head, bytes?: Uint8Array): void {
    if (ended) return;
    if (bytes && bytes.length > 0) {
      write(encoder.encode(`${JSON.stringify({ ...head, size: bytes.length })}\n`), bytes);
    } else {
      write(encoder.encode(`${JSON.stringify(head)}\n`));
    }
  }

  // Without an id nobody waits: the reply is dropped and an error goes to `onError`. With one, the
  // error's text travels back and rejects the question there.
  async function serve(call: Call, id: number | undefined, bytes: Uint8Array): Promise<void> {
    try {
      const reply = await handle(call, bytes);
      if (id !== undefined) send({ answer: id, value: reply.value }, reply.bytes);
    } catch (error) {
      if (id === undefined) onError(error);
      else send({ answer: id, error: messageOf(error) });
    }
  }

  return {
    tell: (target, name, args, bytes) => send({ call: { target, name, arguments: args } }, bytes),
    ask(target, name, args, bytes) {
      if (ended) return Promise.reject(ended);
      return new Promise((resolve, reject) => {
        const id = ++lastId;
        // Noted before sending, so that even an answer that comes during the write finds its
        // question.
        questions.set(id, { resolve, reject });
        send({ id, call: { target, name, arguments: args } }, bytes);
      });
    },
    read: joinPackets((head, bytes) => {
      if (head.call) {
        void serve(head.call, head.id, bytes);
        return;
      }
      // Ids start at 1, so 0 finds nothing, and an answer to no open question is ignored.
      const question = questions.get(head.answer ?? 0);
      questions.delete(head.answer ?? 0);
      if (head.error !== undefined) question?.reject(new Error(head.error));
      else question?.resolve({ value: head.value, bytes });
    }),
    end(reason) {
      ended = reason;
      for (const question of questions.values()) question.reject(reason);
      questions.clear();
    },
  };
}

/**
 * Keeps an unfinished head or body between chunks; `missing` is what the body still lacks. One
 * chunk may also hold several packets, which the loop hands on in order.
 */
function joinPackets(onPacket: (head: Head, bytes: Uint8Array) => void) {
  const decoder = new TextDecoder();
  let parts: Uint8Array[] = [];
  let head: Head | undefined;
  let missing = 0;
  return (chunk: Uint8Array) => {
    let rest = chunk;
    let copied = 0;
    while (rest.length > 0) {
      if (!head) {
        const end = rest.indexOf(10);
        parts.push(end < 0 ? rest : rest.subarray(0, end));
        if (end < 0) return copied;
        rest = rest.subarray(end + 1);
        const text = join(parts);
        head = JSON.parse(decoder.decode(text)) as Head;
        // A head counts three times its length and a body once: a head of 30 bytes with a body of
        // 5 adds 95. Unfinished parts count only when their packet is joined.
        copied += 3 * text.length;
        parts = [];
        missing = head.size ?? 0;
      }
      // Without a body `missing` is 0, so this part is empty and the packet goes out at once, even
      // at the chunk's end.
      const part = rest.subarray(0, missing);
      rest = rest.subarray(part.length);
      missing -= part.length;
      parts.push(part);
      if (missing > 0) return copied;
      const packet = { head, bytes: join(parts) };
      head = undefined;
      parts = [];
      copied += packet.bytes.length;
      onPacket(packet.head, packet.bytes);
    }
    return copied;
  };
}

/**
 * A single part comes back uncopied and shares its memory with the chunk it was cut from, so
 * whoever feeds `read` must not overwrite a chunk later.
 */
export function join(parts: Uint8Array[]): Uint8Array {
  if (parts.length === 1 && parts[0]) return parts[0];
  const whole = new Uint8Array(parts.reduce((size, part) => size + part.length, 0));
  let position = 0;
  for (const part of parts) {
    whole.set(part, position);
    position += part.length;
  }
  return whole;
}
