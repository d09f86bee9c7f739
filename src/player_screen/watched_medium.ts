import type { InfoMedia } from "../content_engine/options/info_media.ts";
import { find } from "../services/registry.ts";
import { progressItemId } from "../shared/items/index.ts";
import type { ItemBox } from "../shared/messages/index.ts";

const saveEveryMs = 10_000;

/** What the player was given, for which title, and how far it has got. Progress is kept for that title alone. */
export class WatchedMedium {
  readonly option: InfoMedia;
  readonly item: ItemBox | null;
  #positionMs: number;
  #durationMs = 0;
  #savedAt = 0;

  constructor(option: InfoMedia, item: ItemBox | null, startMs: number) {
    this.option = option;
    this.item = item;
    this.#positionMs = startMs;
  }

  get positionMs(): number {
    return this.#positionMs;
  }

  moveTo(positionMs: number, durationMs: number): void {
    if (durationMs <= 0) return;
    this.#positionMs = positionMs;
    this.#durationMs = durationMs;
    if (Date.now() - this.#savedAt > saveEveryMs) this.save();
  }

  /** Nothing for a medium without a length, such as a live stream. */
  save(): void {
    this.#savedAt = Date.now();
    const duration = Math.floor(this.#durationMs / 1000);
    if (!this.item || duration < 1) return;
    const seconds = Math.min(duration, Math.floor(this.#positionMs / 1000));
    void find("persistentBox").saveProgress(progressItemId(this.item), seconds, seconds / duration);
  }
}
