import type { SubtitleCue, SubtitlePicture } from "../media_service/index.ts";
import type { CueSource } from "./cue_source.ts";
import { adjustedSubtitlePosition, inStep, positionOfSubtitle, type SubtitleSync } from "./subtitle_sync.ts";

export type ShownSubtitles = {
  /** One for each cue, with all its lines: a mark such as <i> may go on from one to the next. */
  readonly texts: readonly string[];
  readonly pictures: readonly SubtitlePicture[];
};

export const nothingShown: ShownSubtitles = { texts: [], pictures: [] };

/** `speed` is 0 while the film stands still. */
export interface FilmTime {
  readonly positionMs: number;
  readonly speed: number;
}

const longestWaitMs = 1000;
const shortestWaitMs = 10;

/** Tells what shows at each moment of a film, when it changes. */
export class SubtitleClock {
  readonly #now: () => FilmTime;
  readonly #show: (shown: ShownSubtitles) => void;
  #source: CueSource | null = null;
  #stopHearing = () => {};
  #sync = inStep;
  #shown: readonly SubtitleCue[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(now: () => FilmTime, show: (shown: ShownSubtitles) => void) {
    this.#now = now;
    this.#show = show;
  }

  /** Null: none. */
  use(source: CueSource | null): void {
    this.#stopHearing();
    this.#source = source;
    this.#stopHearing = source?.onMore(() => this.update()) ?? (() => {});
    this.update();
  }

  setSync(sync: SubtitleSync): void {
    this.#sync = sync;
    this.update();
  }

  /** To be called when the film starts, stops or is somewhere else. */
  update(): void {
    clearTimeout(this.#timer);
    const { positionMs, speed } = this.#now();
    const { cues, changeMs } = this.#at(adjustedSubtitlePosition(positionMs, this.#sync));
    if (cues.length !== this.#shown.length || cues.some((cue, index) => cue !== this.#shown[index])) {
      this.#shown = cues;
      this.#show({
        texts: cues.flatMap(({ text }) => withoutBlankLines(text ?? "") || []),
        pictures: cues.flatMap(({ pictures }) => pictures),
      });
    }
    if (this.#source === null || speed === 0) return;
    const wait = (positionOfSubtitle(changeMs, this.#sync) - positionMs) / speed;
    this.#timer = setTimeout(() => this.update(), Math.min(Math.max(wait, shortestWaitMs), longestWaitMs));
  }

  /** What shows, and when that changes. Films have thousands of cues, so this makes nothing of them. */
  #at(timeMs: number): { cues: readonly SubtitleCue[]; changeMs: number } {
    const source = this.#source;
    const cues: SubtitleCue[] = [];
    let changeMs = Number.POSITIVE_INFINITY;
    for (const cue of source?.around(timeMs) ?? []) {
      if (cue.startMs > timeMs) changeMs = Math.min(changeMs, cue.startMs);
      else if (source?.showsOneAtATime ? timeMs <= cue.endMs && cues.length === 0 : timeMs < cue.endMs) {
        changeMs = Math.min(changeMs, cue.endMs);
        cues.push(cue);
      }
    }
    return { cues, changeMs };
  }
}

function withoutBlankLines(text: string): string {
  const lines = text.split("\n").filter((line) => line.trim() !== "");
  return lines.join("\n");
}
