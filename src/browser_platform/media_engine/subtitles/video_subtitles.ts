/*
 * Drives a subtitle clock from a video element. The clock gets a callback for position and speed,
 * where paused means speed 0, and is updated whenever a media event changes either.
 */
import { type ShownSubtitles, SubtitleClock } from "../../../shared/subtitles/subtitle_clock.ts";

/** A clock that follows a video element until the signal ends it. */
export function followVideo(
  video: HTMLVideoElement,
  show: (shown: ShownSubtitles) => void,
  signal: AbortSignal,
): SubtitleClock {
  const now = () => ({ positionMs: video.currentTime * 1000, speed: video.paused ? 0 : video.playbackRate });
  const clock = new SubtitleClock(now, show);
  for (const event of ["playing", "pause", "seeking", "seeked", "ratechange"]) {
    video.addEventListener(event, () => clock.update(), { signal });
  }
  signal.addEventListener("abort", () => clock.use(null));
  return clock;
}
