import { savePlaybackProgress } from "../../player_kit/memory/playback_progress.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { progressItemId } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

const saveEveryMs = 30_000;
/** Of two reports that lie further apart, nobody knows what was watched between them. */
const longestGapMs = 3000;
/** A report so near to the end doesn't mean that the viewer went back. */
const endMs = 5000;

/** Milliseconds. */
export type KeepPlace = (positionMs: number, durationMs: number) => void;

/** What a player was given, for which title, and how far it has got. Its place is kept for that title alone. */
export class WatchedMedium {
  /** Null for something that belongs to no title. */
  readonly item: ItemBox | null;
  readonly #keep: KeepPlace;
  #positionMs: number;
  #durationMs = 0;
  #hasEnded = false;
  #playedMs = 0;
  #reportedAt = Number.NEGATIVE_INFINITY;
  #savedAt = Date.now();
  #savedMs: number | null = null;

  constructor(item: ItemBox | null, startMs: number, keep: KeepPlace = keepPlaceOf(item)) {
    this.#keep = keep;
    this.item = item;
    this.#positionMs = startMs;
  }

  get positionMs(): number {
    return this.#positionMs;
  }

  /** 0 while it isn't known, and for a live stream. */
  get durationMs(): number {
    return this.#durationMs;
  }

  get hasEnded(): boolean {
    return this.#hasEnded;
  }

  /** How long it was really watched. */
  get playedMs(): number {
    return this.#playedMs;
  }

  moveTo(positionMs: number, durationMs: number): void {
    const now = Date.now();
    const elapsed = now - this.#reportedAt;
    if (positionMs > this.#positionMs && elapsed <= longestGapMs) this.#playedMs += elapsed;
    this.#reportedAt = now;
    if (durationMs <= 0) return;
    this.#positionMs = positionMs;
    this.#durationMs = durationMs;
    if (positionMs < durationMs - endMs) this.#hasEnded = false;
    if (now - this.#savedAt >= saveEveryMs) this.save();
  }

  end(): void {
    this.#hasEnded = true;
    this.save();
  }

  /** Nothing for a medium without a length, such as a live stream. */
  save(): void {
    this.#savedAt = Date.now();
    const position = this.#hasEnded ? this.#durationMs : Math.min(this.#positionMs, this.#durationMs);
    // While it stands still here, the viewer may have gone on elsewhere
    if (this.#durationMs < 1000 || position === this.#savedMs) return;
    this.#savedMs = position;
    this.#keep(position, this.#durationMs);
  }
}

/** What belongs to no title: its place is kept under the source itself. */
export function watchedSource(source: TarvixDataSource, startMs: number): WatchedMedium {
  return new WatchedMedium(null, startMs, (position, duration) => {
    savePlaybackProgress(source, position, duration).catch((error) => log(`Place not kept: ${errorText(error)}`));
  });
}

function keepPlaceOf(item: ItemBox | null): KeepPlace {
  return (positionMs, durationMs) => {
    if (!item) return;
    const [seconds, duration] = [Math.floor(positionMs / 1000), Math.floor(durationMs / 1000)];
    void find("persistentBox").saveProgress(progressItemId(item), seconds, seconds / duration);
  };
}
