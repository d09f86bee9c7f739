/**
 * Builds a message in one growing byte array, lowest byte first. The write methods reserve room
 * through `#reserve`, which moves the end forward and may replace the array, so a reference to the
 * array must be taken after reserving. `takeBytes` copies out what has been written. The scratch
 * buffer is shared by all writers, which works because it is filled and copied within one call.
 */
const maxDepth = 2147483647;
const encoder = new TextEncoder();
const scratch = new ArrayBuffer(8);
const scratchView = new DataView(scratch);
const scratchBytes = new Uint8Array(scratch);

/** Writes one message; throw it away after a failure. */
export class BincodeSerializer {
  #bytes = new Uint8Array(256);
  #length = 0;
  #depth = maxDepth;

  #reserve(count: number): number {
    const start = this.#length;
    const end = start + count;
    if (end > this.#bytes.length) {
      // At least doubles, so many small writes cause few copies: at 250 used bytes, 10 more need
      // 260 and the array goes from 256 to 512.
      const grown = new Uint8Array(Math.max(end, this.#bytes.length * 2));
      grown.set(this.#bytes.subarray(0, start));
      this.#bytes = grown;
    }
    this.#length = end;
    return start;
  }

  writeU8(value: number): void {
    // Reserving may replace the array.
    const at = this.#reserve(1);
    this.#bytes[at] = value;
  }

  writeBool(value: boolean): void {
    this.writeU8(value ? 1 : 0);
  }

  writeOptionTag(present: boolean): void {
    this.writeBool(present);
  }

  writeI32(value: number): void {
    if (!Number.isInteger(value) || value < -2147483648 || value > 2147483647) throw outOfRange(value, 32);
    this.#writeLow32(value);
  }

  writeU32(value: number): void {
    if (!Number.isInteger(value) || value < -4294967296 || value > 4294967295) throw outOfRange(value, 32);
    this.#writeLow32(value);
  }

  #writeLow32(value: number): void {
    const at = this.#reserve(4);
    const bytes = this.#bytes;
    // A byte array keeps the low 8 bits of what is stored, so no masking is needed.
    bytes[at] = value;
    bytes[at + 1] = value >> 8;
    bytes[at + 2] = value >> 16;
    bytes[at + 3] = value >> 24;
  }

  writeVariantIndex(index: number): void {
    this.writeU32(index);
  }

  /** Only whole numbers that a `number` holds exactly. */
  writeI64(value: number): void {
    if (!Number.isSafeInteger(value)) throw outOfRange(value, 64);
    this.#writeLow32(value | 0);
    // Rounding down, not toward zero, gives negative values the right upper half: -1 has -1 in
    // both halves, eight bytes of ff.
    this.#writeLow32(Math.floor(value / 4294967296));
  }

  writeU64(value: bigint): void {
    this.#writeLow32(Number(BigInt.asIntN(32, value)));
    this.#writeLow32(Number(BigInt.asIntN(32, value >> 32n)));
  }

  writeF64(value: number): void {
    const at = this.#reserve(8);
    scratchView.setFloat64(0, value, true);
    this.#bytes.set(scratchBytes, at);
  }

  writeLength(count: number): void {
    this.#writeLow32(count | 0);
    this.#writeLow32(Math.floor(count / 4294967296));
  }

  writeBytes(value: Uint8Array): void {
    this.writeLength(value.length);
    const at = this.#reserve(value.length);
    this.#bytes.set(value, at);
  }

  writeString(text: string): void {
    const units = text.length;
    // UTF-8 needs at most 3 bytes per UTF-16 unit (a surrogate pair takes 4 for its two), so the
    // encoder can't run out of room.
    const lengthAt = this.#reserve(8 + units * 3);
    const textAt = lengthAt + 8;
    const bytes = this.#bytes;
    let written = 0;
    // Short texts are mostly plain letters, which the loop copies faster than a call of the encoder.
    if (units < 96) {
      while (written < units) {
        const unit = text.charCodeAt(written);
        if (unit > 127) break;
        bytes[textAt + written] = unit;
        written++;
      }
    }
    // So far each unit took one byte, so `written` is both the place in the text and the count of
    // bytes.
    if (written < units) {
      written += encoder.encodeInto(
        written === 0 ? text : text.slice(written),
        bytes.subarray(textAt + written),
      ).written;
    }
    // The byte length is known only now: step back to write it into the reserved gap, then end
    // right after the text. "é" reserves 11 bytes and keeps 10.
    this.#length = lengthAt;
    this.writeLength(written);
    this.#length = textAt + written;
  }

  enterContainer(): void {
    if (this.#depth === 0) throw new Error("exceeded maximum container depth");
    this.#depth--;
  }

  leaveContainer(): void {
    this.#depth++;
  }

  takeBytes(): Uint8Array<ArrayBuffer> {
    return this.#bytes.slice(0, this.#length);
  }
}

function outOfRange(value: number, bits: number): Error {
  return new Error(`The integer literal ${value} can't be represented in ${bits} bits.`);
}
