/*
 * Turns the reported position of a film and a list of cues into one signal with the lines to draw.
 * An effect feeds each new video value to a `RunningPosition` and has the clock look again, while
 * two more hand the clock its sync values and its cues. The clock asks that position for the time
 * and writes its result to the signal that the hook returns.
 */
import { effect, type ReadonlySignal, useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import { cuesOfText } from "../../../shared/subtitles/cue_source.ts";
import type { TarvixSubtitle } from "../../../shared/subtitles/parse_subtitles.ts";
import { nothingShown, type ShownSubtitles, SubtitleClock } from "../../../shared/subtitles/subtitle_clock.ts";
import type { VideoController } from "../../engines/video_controller.ts";
import { freshVideoValue } from "../../engines/video_value.ts";
import { RunningPosition } from "./running_position.ts";

/** What tells the time of a film, and the subtitles for it that the application draws. Milliseconds. */
export interface TimedSubtitles {
  readonly videoController: ReadonlySignal<VideoController | null>;
  readonly subtitleCues: ReadonlySignal<readonly TarvixSubtitle[]>;
  readonly subtitleOffset: ReadonlySignal<number>;
  readonly subtitleSpeedFactor: ReadonlySignal<number>;
}

/** The lines that show now. They change with the film, not with every position that it reports. */
export function useShownSubtitles(subtitles: TimedSubtitles): ReadonlySignal<ShownSubtitles> {
  const { videoController, subtitleCues, subtitleOffset, subtitleSpeedFactor } = subtitles;
  const shown = useSignal(nothingShown);
  // Keyed on the identity of the object: a caller that builds a new one for each render tears down
  // the clock and its effects every time.
  useEffect(() => {
    const position = new RunningPosition();
    const clock = new SubtitleClock(
      () => position.now(),
      (next) => {
        shown.value = next;
      },
    );
    // One effect for each concern, so a new offset doesn't hand the cues over again. An empty list
    // counts as no subtitles and becomes null.
    const ends = [
      effect(() => {
        // Reads the controller and its value as signals, so a change of either runs this again.
        // Without a controller a fresh value is followed.
        position.follow(videoController.value?.value.value ?? freshVideoValue);
        clock.update();
      }),
      effect(() => clock.setSync({ offset: subtitleOffset.value, speedFactor: subtitleSpeedFactor.value })),
      effect(() => clock.use(subtitleCues.value.length > 0 ? cuesOfText(subtitleCues.value) : null)),
    ];
    // The effects end before the clock gets null, so none of them can give it cues afterwards.
    return () => {
      for (const end of ends) end();
      clock.use(null);
    };
  }, [subtitles]);
  return shown;
}
