/*
 * Picks the cues due at the video's position and reports them when the selection changes. Video
 * events, news from the source, a changed delay and a timer all lead to `#update`, which compares
 * with what was shown last and, while the video plays, sets the next timer.
 */
import type { SubtitleCue } from "../../../shared/media_service/index.ts";
import type { ShownSubtitles } from "../medium.ts";
import type { CueSource } from "./cue_source.ts";

const LONGEST_WAIT_MS = 1000;

/** Tells what shows at each moment, when it changes. */
export class SubtitleClock {
  readonly #video: HTMLVideoElement;
  readonly #show: (shown: ShownSubtitles) => void;
  readonly #closed = new AbortController();
  #source: CueSource | null = null;
  #stopHearing = () => {};
  #delayMs = 0;
  #shown: SubtitleCue[] = [];
  #timer = 0;

  constructor(video: HTMLVideoElement, show: (shown: ShownSubtitles) => void) {
    this.#video = video;
    this.#show = show;
    const options = { signal: this.#closed.signal };
    for (const event of ["playing", "pause", "seeking", "seeked", "ratechange"]) {
      video.addEventListener(event, () => this.#update(), options);
    }
  }

  /** Null: none. */
  use(source: CueSource | null): void {
    this.#stopHearing();
    this.#source = source;
    this.#stopHearing = source?.onMore(() => this.#update()) ?? (() => {});
    this.#update();
  }

  setDelay(delayMs: number): void {
    this.#delayMs = delayMs;
    this.#update();
  }

  close(): void {
    this.#closed.abort();
    // Also empties what is shown and stops the timer.
    this.use(null);
  }

  #update(): void {
    clearTimeout(this.#timer);
    // A positive delay shows cues later: at second 10 with 2000, those for 8000 are due.
    const timeMs = this.#video.currentTime * 1000 - this.#delayMs;
    const cues = this.#source?.around(timeMs) ?? [];
    const showing = cues.filter((cue) => cue.startMs <= timeMs && timeMs < cue.endMs);
    // Compared by identity, so equal cues in new objects are reported again.
    if (showing.length !== this.#shown.length || showing.some((cue, index) => cue !== this.#shown[index])) {
      this.#shown = showing;
      this.#show({
        texts: showing.flatMap(({ text }) => text?.split("\n").filter((line) => line.trim() !== "") ?? []),
        pictures: showing.flatMap(({ pictures }) => pictures),
      });
    }
    if (this.#source === null || this.#video.paused) return;
    const changes = cues.flatMap(({ startMs, endMs }) => [startMs, endMs]).filter((change) => change > timeMs);
    // At double speed a change 600 ms ahead is due in 300. With no change ahead `Math.min` gives
    // infinity, and the longest wait applies, so the source is still asked every second.
    const wait = (Math.min(...changes) - timeMs) / (this.#video.playbackRate || 1);
    this.#timer = window.setTimeout(() => this.#update(), Math.min(Math.max(wait, 10), LONGEST_WAIT_MS));
  }
}
