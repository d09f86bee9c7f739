import type { TarvixSubtitlesSource } from "../../src/player_kit/sources/subtitle_source.ts";
import { memorySubtitleSource } from "../../src/player_kit/sources/subtitle_source.ts";
import { readSubtitleFileBytes } from "../../src/player_kit/subtitles/import/import_subtitles.ts";
import {
  parseEmbeddedSubtitleTracks,
  sourceFromEmbeddedTrack,
} from "../../src/player_kit/tracks/embedded_subtitles.ts";
import { Watching } from "./controller_page.tsx";

export { connect } from "./player_page.ts";

/** Frames in a second of the sample films. */
const filmRate = 24;

/** A film with subtitles, and what is seen of them. */
export class Reading extends Watching {
  /** As the viewer picks a file. */
  async pick(name: string, content: string | Uint8Array): Promise<void> {
    const bytes = typeof content === "string" ? new TextEncoder().encode(content) : content;
    const [entry] = await readSubtitleFileBytes(bytes, name);
    await this.controller.upsertSubtitleSource(memorySubtitleSource(entry!));
  }

  /** The subtitles inside the film. */
  async embedded(): Promise<TarvixSubtitlesSource[]> {
    const player = this.controller.state.videoController.value!;
    const maps = await player.ask((engine, textureId) => engine.getSubtitleTracks(textureId));
    return parseEmbeddedSubtitleTracks(maps ?? []).map(sourceFromEmbeddedTrack);
  }

  async choose(source: TarvixSubtitlesSource): Promise<void> {
    await this.controller.chooseSubtitle(source);
  }

  /** Lines and pictures at a moment of the film, when there are so many of them or some seconds have passed. */
  async shownAt(positionMs: number, count: number): Promise<{ lines: string[]; pictures: number }> {
    await this.controller.pause();
    await this.controller.seekTo(positionMs);
    const until = performance.now() + 8000;
    for (;;) {
      await new Promise((resolve) => setTimeout(resolve, 300));
      const lines = [...this.place.querySelectorAll(".subtitles__lines p")].map((line) => line.textContent!);
      const pictures = this.place.querySelectorAll(".subtitles__picture").length;
      if (lines.length + pictures === count || performance.now() > until) return { lines, pictures };
    }
  }

  /** Of the film's frames in the next seconds, how many are never shown, with the lines drawn or without. */
  async lostFrames(drawsLines: boolean, seconds: number): Promise<number> {
    const wanted = this.controller.state.subtitleSources.value.find(({ type }) => (type === "none") !== drawsLines)!;
    await this.controller.chooseSubtitle(wanted);
    const nextFrame = () =>
      new Promise<VideoFrameCallbackMetadata>((resolve) => {
        this.video.requestVideoFrameCallback((_, frame) => resolve(frame));
      });
    const first = await nextFrame();
    await new Promise((resolve) => setTimeout(resolve, seconds * 1000));
    const last = await nextFrame();
    const frames = Math.round((last.mediaTime - first.mediaTime) * filmRate);
    return frames - (last.presentedFrames - first.presentedFrames);
  }
}
