import { mostMissingInARow } from "../../../src/shared/hls/missing_segments.ts";
import { readHls } from "../../../src/shared/hls/read_hls.ts";

/** What a playlist names and its origin doesn't have: a film goes on behind it. */
export class MissingParts {
  /** The parts of each playlist in their order. */
  readonly #playlists = new Map<string, readonly (string | null)[]>();
  readonly #missing = new Set<string>();

  learnPlaylist(address: string, text: string): void {
    const parts = readHls(text, address).segments.map(({ url }) => url);
    if (parts.length > 0) this.#playlists.set(address, parts);
  }

  /** Told what became of a part. Answers whether so many are missing before it that the film can't go on. */
  hearOf(address: string, isMissing: boolean): boolean {
    if (!isMissing) {
      this.#missing.delete(address);
      return false;
    }
    this.#missing.add(address);
    return [...this.#playlists.values()].some((parts) => {
      const place = parts.indexOf(address);
      if (place < mostMissingInARow) return false;
      const before = parts.slice(place - mostMissingInARow, place);
      return before.every((part) => part !== null && this.#missing.has(part));
    });
  }
}
