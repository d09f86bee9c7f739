const maxDepth = 2147483647;
const maxByteCount = 4294967296;
const maxSigned = 9223372036854775807n;
const decoder = new TextDecoder("utf-8", { fatal: true, ignoreBOM: true });

/** Reads one payload; throw it away after a failure. */
export class BincodeDeserializer {
  readonly #bytes: Uint8Array;
  readonly #view: DataView;
  #position = 0;
  #depth = maxDepth;

  constructor(bytes: Uint8Array) {
    this.#bytes = bytes;
    this.#view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  }

  get position(): number {
    return this.#position;
  }

  get remaining(): number {
    return this.#bytes.length - this.#position;
  }

  #take(count: number): number {
    const start = this.#position;
    if (start + count > this.#bytes.length) throw new RangeError("The payload ends too early");
    this.#position = start + count;
    return start;
  }

  readU8(): number {
    return this.#bytes[this.#take(1)]!;
  }

  readBool(): boolean {
    const byte = this.readU8();
    if (byte > 1) throw new Error(`Invalid boolean: expected 0 or 1, but got ${byte}`);
    return byte === 1;
  }

  readOptionTag(): boolean {
    return this.readBool();
  }

  readI32(): number {
    return this.#view.getInt32(this.#take(4), true);
  }

  readU32(): number {
    return this.#view.getUint32(this.#take(4), true);
  }

  readVariantIndex(): number {
    return this.readU32();
  }

  /** A value that a `number` can't hold exactly fails the message. */
  readI64(): number {
    const at = this.#take(8);
    const value = this.#view.getUint32(at, true) + this.#view.getInt32(at + 4, true) * 4294967296;
    if (!Number.isSafeInteger(value)) throw new RangeError("A 64-bit integer is outside the exact range");
    return value;
  }

  readU64(): bigint {
    return this.#view.getBigUint64(this.#take(8), true);
  }

  readF64(): number {
    return this.#view.getFloat64(this.#take(8), true);
  }

  /** Saturates at the largest signed 64-bit value, as a `number`. */
  readLength(): number {
    const at = this.#take(8);
    const high = this.#view.getUint32(at + 4, true);
    if (high >= 2147483648) return Number(maxSigned);
    return high * 4294967296 + this.#view.getUint32(at, true);
  }

  /** An element count, refused when the rest of the payload can't hold it. */
  readCount(smallestElement: number): number {
    const count = this.readLength();
    if (count * smallestElement > this.remaining) throw new RangeError("The payload ends too early");
    return count;
  }

  #takeCounted(): [start: number, end: number] {
    const length = this.readLength();
    if (length > maxByteCount) throw new Error("The length of an array cannot exceed MAXINT");
    const start = this.#take(length);
    return [start, start + length];
  }

  readBytes(): Uint8Array<ArrayBuffer> {
    const [start, end] = this.#takeCounted();
    return this.#bytes.slice(start, end) as Uint8Array<ArrayBuffer>;
  }

  readString(): string {
    const [start, end] = this.#takeCounted();
    const bytes = this.#bytes;
    // Short plain texts are put together faster than the decoder is called.
    if (end - start < 24) {
      let text = "";
      let at = start;
      for (; at < end; at++) {
        const byte = bytes[at]!;
        if (byte > 127) break;
        text += String.fromCharCode(byte);
      }
      if (at === end) return text;
    }
    return decoder.decode(bytes.subarray(start, end));
  }

  enterContainer(): void {
    if (this.#depth === 0) throw new Error("exceeded maximum container depth");
    this.#depth--;
  }

  leaveContainer(): void {
    this.#depth++;
  }
}

/** The signed value of an unsigned one; too large ones become the largest signed value. */
export function uint64ToSigned(value: bigint): bigint {
  return value > maxSigned ? maxSigned : value;
}
