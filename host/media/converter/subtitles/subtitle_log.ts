import type { SubtitleCue, SubtitleCues } from "../../media_info.ts";
import { PgsReader } from "./pgs.ts";
import { type IndexedPicture, pngOf } from "./picture.ts";
import { textOfPacket } from "./text_of_packet.ts";
import { readVobsubPacket, readVobsubSettings } from "./vobsub.ts";

type StoredPacket = { timeMs: number; durationMs: number; data: Buffer };
type PictureCue = {
  startMs: number;
  endMs: number;
  pictures: IndexedPicture[];
  canvasWidth: number;
  canvasHeight: number;
};
/** A line that shows at some place may have begun this much before it. */
export const showsSinceMs = 4000;
/** What one uninterrupted reading has passed. */
export type Stretch = { fromMs: number; untilMs: number; packets: StoredPacket[] };

/** Text is small and stays. Of pictures only those around the place of reading do. */
const picturesKeptMs = 180_000;
const soonMs = 10_000;
const longestWithoutEndMs = 10_000;

/** The subtitles of one track that any reading has come past. */
export class SubtitleLog {
  readonly #codec: string;
  readonly #bitmap: boolean;
  readonly #settings: string;
  #stretches: Stretch[] = [];

  constructor(codec: string, bitmap: boolean, settings: string) {
    this.#codec = codec;
    this.#bitmap = bitmap;
    this.#settings = settings;
  }

  /** A reading begins at this time. The answer is to be given to the other two calls. */
  begin(fromMs: number): Stretch {
    const stretch = { fromMs, untilMs: fromMs, packets: [] };
    this.#stretches.push(stretch);
    return stretch;
  }

  add(stretch: Stretch, packet: StoredPacket): void {
    stretch.packets.push(packet);
  }

  passed(stretch: Stretch, timeMs: number): void {
    if (timeMs <= stretch.untilMs) return;
    stretch.untilMs = timeMs;
    if (this.#bitmap && timeMs - stretch.fromMs > picturesKeptMs) {
      stretch.fromMs = timeMs - picturesKeptMs / 2;
      stretch.packets = stretch.packets.filter((packet) => packet.timeMs >= stretch.fromMs);
    }
    this.#stretches = this.#stretches.filter(
      (other) => other === stretch || other.fromMs < stretch.fromMs || other.untilMs > stretch.untilMs,
    );
  }

  /** Whether the reading that began last will soon come past. */
  isExpected(timeMs: number): boolean {
    const last = this.#stretches.at(-1);
    return last !== undefined && timeMs >= last.untilMs && timeMs - last.untilMs < soonMs;
  }

  /** Null when no reading has passed the beginning of the range and what already shows there. */
  cues(fromMs: number, toMs: number): SubtitleCues | null {
    const found = this.#stretches
      .filter((stretch) => stretch.fromMs <= Math.max(0, fromMs - showsSinceMs) && stretch.untilMs > fromMs)
      .sort((a, b) => b.untilMs - a.untilMs)[0];
    if (found === undefined) return null;
    const inRange = (cue: { startMs: number; endMs: number }) => cue.endMs > fromMs && cue.startMs < toMs;
    const cues = this.#bitmap
      ? this.#pictureCues(found).filter(inRange).map(withPngs)
      : this.#textCues(found).filter(inRange);
    return { cues, untilMs: Math.round(Math.min(found.untilMs, toMs)) };
  }

  #textCues(stretch: Stretch): SubtitleCue[] {
    return stretch.packets.flatMap(({ timeMs, durationMs, data }) => {
      const text = textOfPacket(this.#codec, data);
      const endMs = timeMs + (durationMs || longestWithoutEndMs / 2);
      return text === "" ? [] : [{ startMs: Math.round(timeMs), endMs: Math.round(endMs), text, pictures: [] }];
    });
  }

  #pictureCues(stretch: Stretch): PictureCue[] {
    return this.#codec === "dvd_subtitle" ? this.#vobsubCues(stretch) : this.#pgsCues(stretch);
  }

  #vobsubCues(stretch: Stretch): PictureCue[] {
    const settings = readVobsubSettings(this.#settings);
    return stretch.packets.flatMap(({ timeMs, durationMs, data }, position) => {
      const display = readVobsubPacket(data, settings);
      if (display === null || display.picture === null) return [];
      const shownMs = display.endMs ?? (durationMs || longestWithoutEndMs);
      return {
        startMs: timeMs + display.startMs,
        // Some never end by themselves
        endMs: Math.min(timeMs + shownMs, stretch.packets[position + 1]?.timeMs ?? Number.POSITIVE_INFINITY),
        pictures: [display.picture],
        canvasWidth: settings.width,
        canvasHeight: settings.height,
      };
    });
  }

  /** Each packet ends what the one before it shows. */
  #pgsCues(stretch: Stretch): PictureCue[] {
    const reader = new PgsReader();
    const cues: PictureCue[] = [];
    let open: PictureCue | null = null;
    for (const { timeMs, data } of stretch.packets) {
      const display = reader.read(data);
      if (display === null) continue;
      if (open !== null) open.endMs = Math.min(open.endMs, timeMs);
      open = null;
      if (display.pictures.length === 0) continue;
      open = { startMs: timeMs, endMs: timeMs + longestWithoutEndMs, ...display };
      cues.push(open);
    }
    return cues;
  }
}

function withPngs(cue: PictureCue): SubtitleCue {
  const { canvasWidth, canvasHeight } = cue;
  return {
    startMs: Math.round(cue.startMs),
    endMs: Math.round(cue.endMs),
    text: null,
    pictures: cue.pictures.map((picture) => {
      const { left, top, width, height } = picture;
      return { png: pngOf(picture), left, top, width, height, canvasWidth, canvasHeight };
    }),
  };
}
