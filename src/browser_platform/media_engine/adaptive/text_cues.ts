/*
 * Collects the cues that Shaka hands over and keeps them as one flat list in milliseconds, sorted
 * by start, for whoever reads it through `around`. A change puts a new array in place of the old
 * one before the listeners are called, so they read the new state. The functions below the class
 * flatten Shaka's nested cues: they gather the times at which a line's text may change, then build
 * the text for each stretch between them.
 */
import type shaka from "shaka-player/dist/shaka-player.compiled-es2021.js";
import type { SubtitleCue } from "../../../shared/media_service/index.ts";
import type { CueSource } from "../../../shared/subtitles/cue_source.ts";

/** Takes the cues of the chosen text track instead of drawing them. */
export class TextCues implements shaka.extern.TextDisplayer, CueSource {
  #cues: SubtitleCue[] = [];
  #isVisible = false;
  readonly #listeners = new Set<() => void>();

  around(): readonly SubtitleCue[] {
    return this.#cues;
  }

  onMore(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  append(cues: shaka.text.Cue[]): void {
    const added = cues.flatMap(linesOf);
    // A cue with the start, end and text of one already held is dropped, so a stretch that is
    // appended again adds nothing.
    const isNew = (cue: SubtitleCue) =>
      !this.#cues.some(
        (other) => other.startMs === cue.startMs && other.endMs === cue.endMs && other.text === cue.text,
      );
    this.#change([...this.#cues, ...added.filter(isNew)].sort((a, b) => a.startMs - b.startMs));
  }

  remove(startTime: number, endTime: number): boolean {
    // Takes seconds, while the list holds milliseconds. Only cues that lie wholly inside go:
    // `remove(10, 20)` drops 12000 to 15000 but keeps 18000 to 21000.
    this.#change(this.#cues.filter((cue) => cue.startMs < startTime * 1000 || cue.endMs > endTime * 1000));
    return true;
  }

  async destroy(): Promise<void> {
    // Before the listeners are cleared, so that they still hear of the empty list.
    this.#change([]);
    this.#listeners.clear();
  }

  configure(): void {}
  setTextLanguage(): void {}

  isTextVisible(): boolean {
    return this.#isVisible;
  }

  setTextVisibility(on: boolean): void {
    this.#isVisible = on;
  }

  #change(cues: SubtitleCue[]): void {
    this.#cues = cues;
    for (const listener of this.#listeners) listener();
  }
}

/** A whole document may come as one cue that holds the others, and parts of a line may have times of their own. */
function linesOf(cue: shaka.text.Cue): SubtitleCue[] {
  if (cue.isContainer) return cue.nestedCues.flatMap(linesOf);
  // A cue from 0 to 4 with a part that starts at 2 gives the stretches 0 to 2 and 2 to 4.
  const changes = new Set(timesIn(cue).filter((time) => time > cue.startTime && time < cue.endTime));
  const times = [cue.startTime, ...[...changes].sort((a, b) => a - b), cue.endTime];
  const lines: SubtitleCue[] = [];
  for (const [place, start] of times.slice(0, -1).entries()) {
    const [text, endMs] = [textOf(cue, start).trim(), times[place + 1]! * 1000];
    const before = lines.at(-1);
    // Stretches that touch and read the same become one line again.
    if (text !== "" && before?.text === text && before.endMs === start * 1000)
      lines[lines.length - 1] = { ...before, endMs };
    else if (text !== "") lines.push({ startMs: start * 1000, endMs, text, pictures: [] });
  }
  return lines;
}

function timesIn({ nestedCues }: shaka.text.Cue): number[] {
  return nestedCues.flatMap((cue) => [cue.startTime, cue.endTime, ...timesIn(cue)]);
}

/** As it is at that time, in seconds. */
function textOf(cue: shaka.text.Cue, time: number): string {
  // How a word is read, which would stand above it
  if (cue.rubyTag === "rt" || cue.rubyTag === "rp") return "";
  // The end is exclusive: where one part ends and the next begins, only the next is read.
  if (cue.startTime > time || cue.endTime <= time) return "";
  if (cue.lineBreak) return "\n";
  let text = cue.payload + cue.nestedCues.map((part) => textOf(part, time)).join("");
  // Blank text gets no tags, or `linesOf` could not trim it away.
  if (text.trim() === "") return text;
  if (String(cue.fontStyle) === "italic") text = `<i>${text}</i>`;
  return Number(cue.fontWeight) >= 700 ? `<b>${text}</b>` : text;
}
