import type { TextCue } from "./text_cue.ts";

const partSeconds: Readonly<Record<string, number>> = { h: 3600, m: 60, s: 1, ms: 0.001 };

type Interval = Pick<TextCue, "startMs" | "endMs">;

/** The paragraphs of a TTML document that have times, which count from the beginning of what holds them. */
export function readTtmlCues(document: string): TextCue[] {
  const ticksPerSecond = Number(/\btickRate="(\d+)"/.exec(document)?.[1] ?? 1);
  const framesPerSecond = Number(/\bframeRate="(\d+)"/.exec(document)?.[1] ?? 30);
  const time = (head: string, name: string) => {
    const text = new RegExp(`\\s${name}="([^"]*)"`).exec(head)?.[1] ?? "";
    const clock = /^(\d+):(\d+):(\d+(?:\.\d+)?)(?::(\d+))?$/.exec(text);
    if (clock) {
      const [hours, minutes, seconds, frames] = clock.slice(1).map((part) => Number(part ?? 0));
      return (hours! * 3600 + minutes! * 60 + seconds! + frames! / framesPerSecond) * 1000;
    }
    const offset = /^(\d+(?:\.\d+)?)(h|ms|m|s|f|t)$/.exec(text);
    if (!offset) return null;
    const [, count, unit] = offset;
    const seconds = unit === "t" ? 1 / ticksPerSecond : unit === "f" ? 1 / framesPerSecond : partSeconds[unit!]!;
    return Number(count) * seconds * 1000;
  };
  const intervalOf = (head: string, { startMs, endMs }: Interval): Interval => {
    const begin = startMs + (time(head, "begin") ?? 0);
    const [end, length] = [time(head, "end"), time(head, "dur")];
    const ends = [endMs, end === null ? endMs : startMs + end, length === null ? endMs : begin + length];
    return { startMs: begin, endMs: Math.min(...ends) };
  };
  const cues: TextCue[] = [];
  const around: Interval[] = [{ startMs: 0, endMs: Number.POSITIVE_INFINITY }];
  for (const piece of document.split(/(?=<\/?(?:\w+:)?(?:body|div|p)[\s/>])/)) {
    const [tag, closing, name] = /^<(\/?)(?:\w+:)?(body|div|p)(?=[\s/>])/.exec(piece) ?? [];
    if (!tag) continue;
    if (closing) {
      if (name !== "p" && around.length > 1) around.pop();
      continue;
    }
    const head = piece.slice(0, piece.indexOf(">"));
    const interval = intervalOf(head, around.at(-1)!);
    if (name !== "p") {
      if (!head.endsWith("/")) around.push(interval);
    } else if (interval.endMs > interval.startMs && interval.endMs < Number.POSITIVE_INFINITY) {
      const text = piece.slice(head.length + 1).replace(/\s+/g, " ");
      cues.push({ ...interval, text: text.replace(/<(?:\w+:)?br\b[^<>]*>/g, "\n") });
    }
  }
  return cues;
}
