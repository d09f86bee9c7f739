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
    const added = cues.map((cue): SubtitleCue => {
      return { startMs: cue.startTime * 1000, endMs: cue.endTime * 1000, text: textOf(cue), pictures: [] };
    });
    const isNew = (cue: SubtitleCue) =>
      !this.#cues.some(
        (other) => other.startMs === cue.startMs && other.endMs === cue.endMs && other.text === cue.text,
      );
    this.#change([...this.#cues, ...added.filter(isNew)].sort((a, b) => a.startMs - b.startMs));
  }

  remove(startTime: number, endTime: number): boolean {
    this.#change(this.#cues.filter((cue) => cue.startMs < startTime * 1000 || cue.endMs > endTime * 1000));
    return true;
  }

  async destroy(): Promise<void> {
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

function textOf(cue: shaka.text.Cue): string {
  if (cue.lineBreak) return "\n";
  let text = cue.payload + cue.nestedCues.map(textOf).join("");
  if (text.trim() === "") return text;
  if (String(cue.fontStyle) === "italic") text = `<i>${text}</i>`;
  return Number(cue.fontWeight) >= 700 ? `<b>${text}</b>` : text;
}
