import type { CastSessionState } from "../../cast/models/cast_session_state.ts";
import { placeOfTitle, WatchedPlace } from "../../player_kit/memory/watched_place.ts";
import { hasStarted } from "./start_waiter.ts";

const saveEveryMs = 10_000;
/** So long, televisions may still tell where the film before was. */
const settleMs = 2500;

/** What the receiver was given. */
interface FollowedFilm {
  /** Null: its place isn't kept. */
  readonly progressId: string | null;
  readonly mediaId: string;
  /** Where it was to begin, in milliseconds. */
  readonly startPosition: number;
}

/** Keeps the place of what plays on the receiver, under the film's own name. */
export class CastProgress {
  #film: FollowedFilm | null = null;
  #place: WatchedPlace | null = null;
  #position = 0;
  #startedAt: number | null = null;
  #savedAt = Number.NEGATIVE_INFINITY;

  /** Called when a film goes out to the receiver. The place of the one before is kept. */
  follow(film: FollowedFilm): void {
    void this.save();
    this.#film = film;
    this.#place = new WatchedPlace(film.startPosition, placeOfTitle(film.progressId));
    this.#position = film.startPosition;
    this.#startedAt = null;
    this.#savedAt = Number.NEGATIVE_INFINITY;
  }

  /** Of what went out to the receiver last. */
  get progressId(): string | null {
    return this.#film?.progressId ?? null;
  }

  /** The receiver plays it, or did so last. */
  hasPlayed(progressId: string): boolean {
    return this.#film?.progressId === progressId && this.#startedAt !== null;
  }

  note(state: CastSessionState): void {
    if (!this.#film) {
      const film = filmIn(state);
      if (film) this.follow(film);
    }
    const place = this.#place;
    if (!place || state.media?.mediaId !== this.#film?.mediaId) return;
    const { position, duration, playback } = state;
    const isAtEnd = playback === "ended" && this.#startedAt !== null;
    if (!hasStarted(state) && !isAtEnd) return;
    this.#startedAt ??= Date.now();
    if (Date.now() - this.#startedAt < settleMs) return;
    // Some receivers are back at the beginning when they report the end
    if (!isAtEnd || position > 0) this.#position = position;
    if ((duration ?? 0) >= 1000) place.moveTo(this.#position, duration!);
    if (isAtEnd || Date.now() - this.#savedAt >= saveEveryMs) void this.save();
  }

  /** At once, whenever the last time was. Ends when it is stored. */
  async save(): Promise<void> {
    this.#savedAt = Date.now();
    await this.#place?.save();
  }
}

/** A film may have been sent by a page before this one. */
function filmIn({ media }: CastSessionState): FollowedFilm | null {
  const progressId = media?.metadata.progressId;
  if (!media || typeof progressId !== "string") return null;
  return { progressId, mediaId: media.mediaId, startPosition: media.startPosition };
}
