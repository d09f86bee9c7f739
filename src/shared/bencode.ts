/** Data nested deeper is no torrent. */
const deepest = 64;
const [digit0, digit9, colon] = [0x30, 0x39, 0x3a];
const [dictionary, end, integer, list] = [0x64, 0x65, 0x69, 0x6c];

/** Steps over bencoded values and checks their form, without keeping them. */
class TorrentFileParser {
  readonly #bytes: Uint8Array;
  readonly #mostValues: number;
  #at = 0;
  #values = 0;
  #longestName = 0;

  constructor(bytes: Uint8Array, mostValues = Number.POSITIVE_INFINITY) {
    this.#bytes = bytes;
    this.#mostValues = mostValues;
  }

  /** Stops as soon as there are more than the most. */
  measure(): BencodedSizes {
    this.#skipValue(0);
    return { values: this.#values, longestName: this.#longestName };
  }

  findInfoSpan(): [start: number, end: number] | null {
    if (this.#bytes[0] !== dictionary) return null;
    this.#at = 1;
    while (this.#at < this.#bytes.length && this.#bytes[this.#at] !== end) {
      const key = new TextDecoder().decode(this.#readString());
      const start = this.#at;
      this.#skipValue(0);
      if (key === "info") return [start, this.#at];
    }
    return null;
  }

  #skipValue(depth: number, key?: Uint8Array): void {
    const marker = this.#bytes[this.#at];
    if (marker === undefined) throw new SyntaxError("Truncated bencode value.");
    if (depth > deepest) throw new SyntaxError("Bencode values are nested too deeply.");
    if (++this.#values > this.#mostValues) return;
    if (marker >= digit0 && marker <= digit9) {
      const { length } = this.#readString();
      const isName = key && length > this.#longestName && /^name(\.utf-8)?$/.test(new TextDecoder().decode(key));
      if (isName) this.#longestName = length;
    } else if (marker === integer) {
      const last = this.#bytes.indexOf(end, this.#at + 1);
      if (last < 0) throw new SyntaxError("Truncated bencode integer.");
      this.#at = last + 1;
    } else if (marker === list || marker === dictionary) {
      this.#at++;
      while (this.#bytes[this.#at] !== end) {
        if (this.#values > this.#mostValues) return;
        if (this.#at >= this.#bytes.length) {
          throw new SyntaxError(`Truncated bencode ${marker === list ? "list" : "dictionary"}.`);
        }
        this.#skipValue(depth + 1, marker === dictionary ? this.#readString() : undefined);
      }
      this.#at++;
    } else throw new SyntaxError("Unknown bencode marker.");
  }

  #readString(): Uint8Array {
    let length = 0;
    const first = this.#at;
    for (; this.#bytes[this.#at] !== colon; this.#at++) {
      const digit = this.#bytes[this.#at];
      if (digit === undefined) throw new SyntaxError("Truncated bencode string.");
      if (digit < digit0 || digit > digit9) throw new SyntaxError("Invalid bencode string length.");
      length = length * 10 + digit - digit0;
    }
    if (this.#at === first) throw new SyntaxError("Invalid bencode string length.");
    const start = ++this.#at;
    this.#at += length;
    if (this.#at > this.#bytes.length) throw new SyntaxError("Truncated bencode value.");
    return this.#bytes.subarray(start, this.#at);
  }
}

/** Where the value of "info" stands in a .torrent file; null when these bytes are none. */
export function findInfoSpan(bytes: Uint8Array): [start: number, end: number] | null {
  try {
    return new TorrentFileParser(bytes).findInfoSpan();
  } catch {
    return null;
  }
}

interface BencodedSizes {
  /** Their keys don't count. */
  readonly values: number;
  /** Of those that name a torrent, in bytes. */
  readonly longestName: number;
}

/** Fails when these bytes are no such values; of more than `mostValues` it only tells that. */
export function measureBencoded(bytes: Uint8Array, mostValues: number): BencodedSizes {
  return new TorrentFileParser(bytes, mostValues).measure();
}

export function isTorrentFileBytes(bytes: Uint8Array): boolean {
  return findInfoSpan(bytes) !== null;
}
