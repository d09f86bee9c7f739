/** The envelope of everything that sender and receiver tell each other. */
export interface GoogleCastMessage {
  readonly source: string;
  readonly destination: string;
  readonly namespace: string;
  /** Null for a binary message. */
  readonly text: string | null;
}

/** Receivers send less; more than this is nonsense. */
const largestGoogleCastMessage = 1024 * 1024;

const encoder = new TextEncoder();
const decoder = new TextDecoder();

// Each field begins with its number times 8, plus 2 when a length and bytes follow, or 0 for a number.
const sourceField = 2;
const destinationField = 3;
const namespaceField = 4;
const textField = 6;

/** With its length in front. */
export function encodeGoogleCastMessage({ source, destination, namespace, text }: GoogleCastMessage): Uint8Array {
  const bytes: number[][] = [];
  // The value goes out as one byte, which is a whole number of the protocol only below 128; both
  // calls pass 0.
  const number = (field: number, value: number) => bytes.push([field * 8, value]);
  const string = (field: number, value: string) => {
    const content = encoder.encode(value);
    bytes.push([field * 8 + 2, ...varint(content.length)], [...content]);
  };
  number(1, 0);
  string(sourceField, source);
  string(destinationField, destination);
  string(namespaceField, namespace);
  number(5, 0);
  // Null is written as an empty text, so a reader gives back "" and not null.
  string(textField, text ?? "");
  const body = Uint8Array.from(bytes.flat());
  const message = new Uint8Array(body.length + 4);
  // Big-endian, as `setUint32` writes by default: a body of 17 bytes gets 00 00 00 11 in front.
  new DataView(message.buffer).setUint32(0, body.length);
  message.set(body, 4);
  return message;
}

/** Gathers what comes over a connection into messages. Throws when it is nonsense. */
export class GoogleCastMessageReader {
  /**
   * The beginning of a message whose end hasn't come yet; the next `read` puts it before the new
   * bytes.
   */
  #rest: Uint8Array = new Uint8Array();

  read(bytes: Uint8Array): GoogleCastMessage[] {
    const all = new Uint8Array(this.#rest.length + bytes.length);
    all.set(this.#rest);
    all.set(bytes, this.#rest.length);
    const view = new DataView(all.buffer);
    const messages: GoogleCastMessage[] = [];
    let at = 0;
    while (at + 4 <= all.length) {
      const length = view.getUint32(at);
      // Must come before the wait for the rest, or a nonsensical length would keep the reader
      // gathering bytes for a message that never ends.
      if (length > largestGoogleCastMessage) throw new Error("The message is too long");
      if (at + 4 + length > all.length) break;
      messages.push(decodeBody(all.subarray(at + 4, at + 4 + length)));
      at += 4 + length;
    }
    this.#rest = all.subarray(at);
    return messages;
  }
}

function decodeBody(body: Uint8Array): GoogleCastMessage {
  const texts = new Map<number, string>();
  let at = 0;
  const readVarint = () => {
    // Multiplies instead of shifting, since shifts work on 32 bits alone. The limit allows seven
    // bytes of seven bits each, which a double still holds exactly. The bytes ac 02 give 44 + 2 *
    // 128 = 300.
    for (let value = 0, factor = 1; at < body.length && factor < 2 ** 49; factor *= 128) {
      const byte = body[at++]!;
      value += (byte & 127) * factor;
      if (byte < 128) return value;
    }
    throw new Error("A message breaks off");
  };
  while (at < body.length) {
    const key = readVarint();
    // Numbers are read only to get past them; no part of the result comes from one.
    if (key % 8 === 0) readVarint();
    else if (key % 8 === 2) {
      const length = readVarint();
      if (at + length > body.length) throw new Error("A message breaks off");
      // Key 50 (hex 32) gives (50 - 2) / 8 = 6, the text field. A field that comes twice keeps its
      // last value, and unknown fields are gathered but ignored.
      texts.set((key - 2) / 8, decoder.decode(body.subarray(at, at + length)));
      at += length;
    } else throw new Error("A message has a field of an unknown kind");
  }
  return {
    source: texts.get(sourceField) ?? "",
    destination: texts.get(destinationField) ?? "",
    namespace: texts.get(namespaceField) ?? "",
    text: texts.get(textField) ?? null,
  };
}

function varint(value: number): number[] {
  const bytes: number[] = [];
  // Seven bits a byte, lowest first, with 128 added while more follow: 200 becomes c8 (72 + 128),
  // then 01.
  for (let rest = value; ; rest = Math.floor(rest / 128)) {
    if (rest < 128) return [...bytes, rest];
    bytes.push((rest % 128) + 128);
  }
}
