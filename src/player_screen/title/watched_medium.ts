import { savePlaybackProgress } from "../../player_kit/memory/playback_progress.ts";
import { type KeepPlace, placeOfTitle, WatchedPlace } from "../../player_kit/memory/watched_place.ts";
import { progressItemId } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { RememberedSource } from "../../shared/native_player.ts";

const saveEveryMs = 30_000;

/** What a player was given, for which title, and how far that has got. Its place is kept for that title alone. */
export class WatchedMedium extends WatchedPlace {
  /** Null for something that belongs to no title. */
  readonly item: ItemBox | null;
  #savedAt = Date.now();

  constructor(item: ItemBox | null, startMs: number, keep: KeepPlace = placeOfTitle(item && progressItemId(item))) {
    super(startMs, keep);
    this.item = item;
  }

  override moveTo(positionMs: number, durationMs: number): void {
    super.moveTo(positionMs, durationMs);
    if (durationMs > 0 && Date.now() - this.#savedAt >= saveEveryMs) void this.save();
  }

  override save(): Promise<void> {
    this.#savedAt = Date.now();
    return super.save();
  }
}

/** What belongs to no title: its place is kept under the source itself. */
export function watchedSource(source: RememberedSource, startMs: number): WatchedMedium {
  return new WatchedMedium(null, startMs, (position, duration) => savePlaybackProgress(source, position, duration));
}
