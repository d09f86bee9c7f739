const headerBytes = 16;

/** Finds where an MP4 ends from its own parts, while it comes piece by piece. */
export class Mp4Length {
  readonly #seen = new Set<string>();
  #header = Buffer.alloc(0);
  /** Where the pieces so far end. */
  #at = 0;
  #nextBox = 0;

  /** Undefined: it isn't known yet. Null: it isn't told, as in what goes on for ever. */
  add(piece: Buffer): number | null | undefined {
    const start = this.#at;
    this.#at += piece.length;
    for (;;) {
      const from = this.#nextBox + this.#header.length - start;
      if (from >= piece.length) return undefined;
      this.#header = Buffer.concat([this.#header, piece.subarray(from, from + headerBytes - this.#header.length)]);
      if (this.#header.length < headerBytes) return undefined;
      const short = this.#header.readUInt32BE(0);
      const size = short === 1 ? Number(this.#header.readBigUInt64BE(8)) : short;
      const type = this.#header.toString("latin1", 4, 8);
      if (size < 8 || (start + from === 0 && type !== "ftyp") || type === "moof") return null;
      this.#seen.add(type);
      this.#nextBox += size;
      if (this.#seen.has("moov") && this.#seen.has("mdat")) return this.#nextBox;
      this.#header = Buffer.alloc(0);
    }
  }
}
