import type { CastSessionState } from "../../cast/models/cast_session_state.ts";
import { find } from "../../services/registry.ts";
import { hasStarted } from "./start_waiter.ts";

const saveEveryMs = 10_000;
/** So long, televisions may still tell where the film before was. */
const settleMs = 2500;

/** What the receiver was given. */
interface FollowedFilm {
  /** Null: its place isn't kept. */
  readonly progressId: string | null;
  readonly mediaId: string;
}

/** Keeps the place of what plays on the receiver, under the film's own name. Milliseconds. */
export class CastProgress {
  #film: FollowedFilm | null = null;
  /** Null until the receiver is sure to speak of this film. */
  #place: { readonly position: number; readonly duration: number } | null = null;
  #startedAt: number | null = null;
  #savedAt = Number.NEGATIVE_INFINITY;

  /** Called when a film goes out to the receiver. The place of the one before is kept. */
  follow(film: FollowedFilm): void {
    void this.save();
    this.#film = film;
    this.#place = null;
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
    this.#film ??= filmIn(state);
    if (!this.#film || state.media?.mediaId !== this.#film.mediaId) return;
    const { position, duration, playback } = state;
    const isAtEnd = playback === "ended" && this.#place !== null;
    if (!hasStarted(state) && !isAtEnd) return;
    this.#startedAt ??= Date.now();
    if (Date.now() - this.#startedAt < settleMs) return;
    // Some receivers are back at the beginning when they report the end
    const reached = isAtEnd && position === 0 ? this.#place!.position : position;
    if ((duration ?? 0) >= 1000) this.#place = { position: reached, duration: duration! };
    if (isAtEnd || Date.now() - this.#savedAt >= saveEveryMs) void this.save();
    if (isAtEnd) this.#place = null;
  }

  /** At once, whenever the last time was. Ends when it is stored. */
  async save(): Promise<void> {
    if (!this.#place || !this.#film?.progressId) return;
    this.#savedAt = Date.now();
    const duration = Math.floor(this.#place.duration / 1000);
    const seconds = Math.min(duration, Math.max(0, Math.floor(this.#place.position / 1000)));
    await find("persistentBox").saveProgress(this.#film.progressId, seconds, seconds / duration);
  }
}

/** A film may have been sent by a page before this one. */
function filmIn({ media }: CastSessionState): FollowedFilm | null {
  const progressId = media?.metadata.progressId;
  return media && typeof progressId === "string" ? { progressId, mediaId: media.mediaId } : null;
}
