/*
 * Builds a black box in the given place that holds the current video and a subtitle element, and
 * swaps the PlayedSource inside when another film is set. Settings and fit are kept here rather
 * than in the source, so they carry over to the next one. Events and subtitles pass through only
 * while the source they come from is the current one.
 */
import { h, render } from "preact";
import type { VlcPlayerEvent, VlcSourceMap, VlcVideoFit } from "../../shared/channels/vlc_player.ts";
import type { ShownSubtitles } from "../../shared/subtitles/subtitle_clock.ts";
import { SubtitleLayer, type SubtitleStyle } from "../../ui_kit/index.ts";
import { type PlaybackSettings, PlayedSource, type PlayedSourceOptions } from "./played_source.ts";
import { readSubtitleStyle } from "./subtitle_style.ts";

export type ViewPlayerOptions = Pick<PlayedSourceOptions, "service" | "volume"> & {
  place: Element;
  options: readonly string[];
  fit: VlcVideoFit;
  tell(event: VlcPlayerEvent): void;
};

const scales = { contain: "fit", cover: "cover", fill: "fill" } as const;

/** A player with a view of its own, in which it also draws the subtitles of its films. */
export class ViewPlayer {
  readonly #parts: ViewPlayerOptions;
  readonly #view = document.createElement("div");
  readonly #subtitles = document.createElement("div");
  readonly #style: SubtitleStyle;
  /**
   * Kept whole because apply() wants all of it; set() merges partial changes into this same
   * object.
   */
  readonly #settings: PlaybackSettings = { volumePercent: 100, speed: 1, subtitleDelayMs: 0 };
  #fit: VlcVideoFit;
  #shown: ShownSubtitles | null = null;
  #source: PlayedSource | null = null;

  constructor(parts: ViewPlayerOptions) {
    this.#parts = parts;
    this.#fit = parts.fit;
    this.#style = readSubtitleStyle(parts.options);
    this.#view.style.cssText = "position: relative; width: 100%; height: 100%; overflow: hidden; background: #000";
    this.#view.append(this.#subtitles);
    parts.place.append(this.#view);
  }

  /** Null until there is one. */
  get source(): PlayedSource | null {
    return this.#source;
  }

  async setSource(source: VlcSourceMap): Promise<void> {
    const { service, volume, tell } = this.#parts;
    const before = this.#source;
    const next = new PlayedSource({
      source,
      service,
      volume,
      tell: (event) => {
        // The source before may still report while it closes. #source already points to its
        // successor by then, so its events end here.
        if (this.#source === next) tell(event);
      },
      show: (shown) => {
        if (this.#source === next) this.#draw(shown);
      },
    });
    // Comes before open(), whose first event would otherwise be held back by the check above.
    this.#source = next;
    this.#draw(null);
    // Done before the opening, so that the film starts with the volume and speed already chosen.
    next.apply(this.#settings);
    this.setFit(this.#fit);
    // In front of the subtitle element in document order. The video of the source before stays in
    // the view until its close() is done.
    this.#view.prepend(next.video);
    // The answer tells that it was accepted; what comes of it are events
    void next.open();
    await before?.close();
  }

  set(settings: Partial<PlaybackSettings>): void {
    Object.assign(this.#settings, settings);
    this.#source?.apply(this.#settings);
  }

  setFit(fit: VlcVideoFit): void {
    this.#fit = fit;
    if (this.#source) this.#source.video.style.objectFit = fit;
    // The subtitle layer is laid out by the fit as well, so what is shown is drawn again.
    this.#draw(this.#shown);
  }

  async dispose(): Promise<void> {
    const source = this.#source;
    // Cleared before the wait, so that late events of the closing source are no longer passed on.
    this.#source = null;
    render(null, this.#subtitles);
    await source?.close();
    this.#view.remove();
  }

  #draw(shown: ShownSubtitles | null): void {
    this.#shown = shown;
    // Both are 0 without a source, and also until the element knows the size of its picture.
    const { videoWidth: width = 0, videoHeight: height = 0 } = this.#source?.video ?? {};
    const layer = { style: this.#style, pictureSize: { width, height }, scale: scales[this.#fit] };
    render(shown && h(SubtitleLayer, { shown, ...layer }), this.#subtitles);
  }
}
