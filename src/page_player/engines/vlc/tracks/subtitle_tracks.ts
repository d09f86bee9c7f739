import { errorText, log } from "../../../../shared/log.ts";
import { later } from "../later.ts";
import type { VlcTrack } from "../vlc_media_info.ts";
import { findTrack, inSamePlace, isSelectable, type PlayedMedium } from "./played_medium.ts";

const retrySeconds = [2, 4, 8, 16, 30, 30];
const longestWaitMs = 800;

/** The subtitles inside one film, which the engine draws itself. It may find them only some time after it began. */
export class SubtitleTracks {
  readonly #medium: PlayedMedium;
  /** Ends when the engine opens the film anew. */
  #opening = new AbortController();
  #tracks: readonly VlcTrack[] = [];
  /** Kept once it is over for good. */
  #discovery: Promise<void> | null = null;
  #retries = 0;
  #isRetryAhead = false;
  #requested: { readonly name: string | null; readonly index: number } | null = null;

  constructor(medium: PlayedMedium) {
    this.#medium = medium;
  }

  /** Those that are known, after a short wait when there are none yet. */
  async list(): Promise<readonly VlcTrack[]> {
    if (this.#tracks.length === 0) {
      await Promise.race([this.#discover(), new Promise((resolve) => setTimeout(resolve, longestWaitMs))]);
    }
    return this.#tracks;
  }

  /** `index`: the place in the list; below 0: none. A track that isn't known yet shows as soon as it is. */
  async select(name: string | null, index: number): Promise<void> {
    this.#requested = { name, index };
    if (index < 0 || this.#tracks.length > 0) await this.#apply();
    else void this.#discover();
  }

  /** To be called as long as the film plays: looks for its tracks as often as makes sense. */
  follow(): void {
    if (!this.#isRetryAhead) void this.#discover();
  }

  forget(): void {
    this.#opening.abort();
    this.#opening = new AbortController();
    this.#tracks = [];
    this.#discovery = null;
    this.#retries = 0;
    this.#isRetryAhead = false;
  }

  /** Never fails. */
  #discover(): Promise<void> {
    this.#discovery ??= this.#search(AbortSignal.any([this.#medium.signal, this.#opening.signal]));
    return this.#discovery;
  }

  async #search(signal: AbortSignal): Promise<void> {
    try {
      const tracks = (await this.#medium.controller.getSubtitleTracks()).filter(isSelectable);
      if (signal.aborted) return;
      this.#tracks = tracks;
      const names = tracks.map(({ id, name }) => `${id}:${name}`).join(", ");
      log(`VLC discovered ${tracks.length} subtitle tracks: ${names}`);
      if (tracks.length > 0) await this.#apply();
      else this.#tryAgain(signal);
    } catch (error) {
      if (!signal.aborted) log(`Unable to discover VLC subtitle tracks: ${errorText(error)}`);
    }
  }

  #tryAgain(signal: AbortSignal): void {
    if (!this.#isRetryAhead) {
      const wait = retrySeconds[this.#retries++];
      if (wait === undefined) return;
      this.#isRetryAhead = true;
      later(wait * 1000, signal, () => {
        this.#isRetryAhead = false;
        void this.#discover();
      });
    }
    this.#discovery = null;
  }

  async #apply(): Promise<void> {
    if (!this.#requested) return;
    const { controller } = this.#medium;
    const { name, index } = this.#requested;
    if (index < 0) return controller.disableSubtitle();
    const track = findTrack(this.#tracks, name, this.#tracks[index]);
    if (!track) return;
    log(`VLC selecting subtitle ${track.id}:${track.name} (requested name=${name}, index=${index})`);
    await inSamePlace(this.#medium, () => controller.setSubtitleTrack(track.id));
  }
}
