/*
 * Chooses what subtitles to draw and gives them to `SubtitleLayer` with the look, the film's size
 * and its fit. A selected source with a native track index takes texts and pictures from the
 * engine's value; otherwise the application's own timed lines are shown. Events about the controls
 * set an attribute, by which the style can tell whether the bars are there.
 */
import { type ReadonlySignal, useComputed, useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { SubtitleLayer } from "../../../ui_kit/index.ts";
import type { TarvixConfiguration, TarvixEvent, VideoFit } from "../../configuration/player_configuration.ts";
import { freshVideoValue } from "../../engines/video_value.ts";
import { picturesAtBottom } from "./png_pictures.ts";
import { type TimedSubtitles, useShownSubtitles } from "./use_shown_subtitles.ts";
import "./subtitles_drawer.css";

interface DrawnSubtitles extends TimedSubtitles {
  readonly selectedSubtitleSource: ReadonlySignal<TarvixSubtitlesSource | null>;
  readonly subtitleFontSize: ReadonlySignal<number>;
  /** An ARGB number. */
  readonly subtitleFontColor: ReadonlySignal<number>;
  readonly overriddenFit: ReadonlySignal<VideoFit | null>;
}

/** The player whose subtitles are drawn. */
interface DrawnPlayer {
  readonly state: DrawnSubtitles;
  readonly configuration: TarvixConfiguration;
  listenToEvents(listener: (event: TarvixEvent) => void): () => void;
}

/**
 * One shared object, so that an unknown size stays the same value for the signals and causes no
 * redraw.
 */
const unknownSize = { width: 0, height: 0 };

/** The subtitles over the film: those of the application, or what the engine reads out of the medium itself. */
export function TarvixSubtitlesDrawer({ controller }: { readonly controller: DrawnPlayer }) {
  const { state, configuration } = controller;
  // A hook has to be called at each draw, so this one runs even while the medium's own subtitles
  // are shown.
  const ownLines = useShownSubtitles(state);
  const size = useComputed(() => state.videoController.value?.value.value.size ?? unknownSize);
  // The engine's value changes with each position, but this signal passes a change on only if the
  // texts are another array. `images` works alike and spares placing the pictures anew.
  const texts = useComputed(() => (state.videoController.value?.value.value ?? freshVideoValue).subtitleTexts);
  const images = useComputed(() => (state.videoController.value?.value.value ?? freshVideoValue).subtitleImages);
  const shown = useComputed(() => {
    // Compared with null because index 0 is a track too.
    const isInMedium = (state.selectedSubtitleSource.value?.nativeTrackIndex ?? null) !== null;
    if (!isInMedium) return ownLines.value;
    // With an unknown size the widest picture sets the canvas: one of 1280×100 gives 1280×720, and
    // its top lies at 720 × 0.96 − 100 = 591.2.
    return { texts: texts.value, pictures: picturesAtBottom(images.value, size.value) };
  });
  const areControlsShown = useControlsShown(controller);
  const fit = state.overriddenFit.value ?? configuration.fit;
  return (
    <div class="player subtitles-drawer" data-bars={areControlsShown ? "shown" : undefined}>
      <SubtitleLayer
        shown={shown.value}
        style={{ size: state.subtitleFontSize.value, color: state.subtitleFontColor.value }}
        pictureSize={size.value}
        scale={fit === "contain" ? "fit" : "fill"}
      />
    </div>
  );
}

/**
 * Starts with the controls taken as hidden and follows their events from then on; the function
 * that `listenToEvents` answers ends this when the view goes.
 */
function useControlsShown(controller: DrawnPlayer): boolean {
  const areShown = useSignal(false);
  useEffect(
    () =>
      controller.listenToEvents(({ type }) => {
        if (type === "controlsVisible") areShown.value = true;
        // Waits for the end of the hiding, so the mark stays while the controls are still on their
        // way out.
        if (type === "controlsHiddenEnd") areShown.value = false;
      }),
    [controller],
  );
  return areShown.value;
}
