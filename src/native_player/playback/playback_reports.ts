/*
 * Turns the state of a playback, and its errors, into plain events and hands each to the callback
 * given at construction. No copy is kept between calls, so a report carries what the playback
 * holds at that moment.
 */
import type { MediaError } from "../../browser_platform/media_engine/media_error.ts";
import type { NativePlayerReport } from "../../shared/native_player.ts";
import type { Playback } from "./native_playback.ts";

/** Tells the application of the film. */
export class PlaybackReports {
  readonly #playback: Playback;
  readonly #report: (event: NativePlayerReport) => void;

  constructor(playback: Playback, report: (event: NativePlayerReport) => void) {
    this.#playback = playback;
    this.#report = report;
  }

  progress(): void {
    const { bufferedMs } = this.#playback;
    this.#report({ type: "progress", ...this.place(), bufferedMs });
  }

  initialized(): void {
    this.#report({ type: "initialized", ...this.#playback.medium.value });
  }

  error({ codeNumber, codeName, message, httpStatus }: MediaError): void {
    // Without a status the key is left out of the event, not sent as null.
    const status = httpStatus === null ? {} : { httpStatus };
    this.#report({ type: "error", code: codeNumber, name: codeName, message, ...status });
  }

  place(): { positionMs: number; durationMs: number } {
    const { positionMs, durationMs } = this.#playback;
    // Only the position is rounded: 1234.6 goes out as 1235.
    return { positionMs: Math.round(positionMs.value), durationMs };
  }
}
