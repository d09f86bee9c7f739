import type { TextCue } from "./text_cue.ts";

const partSeconds: Readonly<Record<string, number>> = { h: 3600, m: 60, s: 1, ms: 0.001 };

/** The paragraphs of a TTML document that have times. */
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
  return document
    .split(/<(?:\w+:)?p(?=[\s>])/)
    .slice(1)
    .flatMap((paragraph) => {
      const head = paragraph.slice(0, paragraph.indexOf(">"));
      const startMs = time(head, "begin");
      const length = time(head, "dur");
      const endMs = time(head, "end") ?? (startMs !== null && length !== null ? startMs + length : null);
      if (startMs === null || endMs === null || endMs <= startMs) return [];
      const inside = paragraph.slice(head.length + 1).split(/<\/(?:\w+:)?p>/)[0]!;
      const text = inside.replace(/\s+/g, " ").replace(/<(?:\w+:)?br\b[^<>]*>/g, "\n");
      return [{ startMs, endMs, text }];
    });
}
