/*
 * Lays the page's own choices over the player's defaults. Overlay and controls come from the
 * views, the start and the listener from the caller, and the picture fit from the application
 * state, read once per call.
 */
import {
  defaultPlayerConfiguration,
  type TarvixConfiguration,
  type TarvixEvent,
  type VideoFit,
} from "../../page_player/configuration/player_configuration.ts";
import { find } from "../../services/registry.ts";
import type { VideoScale } from "../../shared/video_scale.ts";
import type { PlayerPageViews } from "../page_views.ts";

const amber = 0xffffd740;
export const videoFits: Readonly<Record<VideoScale, VideoFit>> = { fit: "contain", cover: "cover", fill: "fill" };

/** Of the player on the page. */
export function playerPageConfiguration(
  views: PlayerPageViews,
  optionTitle: string,
  startMs: number,
  eventListener: (event: TarvixEvent) => void,
): TarvixConfiguration {
  // The spread below is shallow: naming `subtitlesConfiguration` there replaces the whole nested
  // object, so its other defaults are spread in again.
  const { subtitlesConfiguration } = defaultPlayerConfiguration;
  return {
    ...defaultPlayerConfiguration,
    autoPlay: true,
    startAt: startMs,
    // The overlay tells it, with more room
    errorBuilder: () => null,
    overlay: views.overlay,
    eventListener,
    fit: videoFits[find("appStateController").defaultVideoScale.peek()],
    subtitlesConfiguration: { ...subtitlesConfiguration, fontSize: 24, fontColor: amber },
    controlsConfiguration: views.controlsFor(optionTitle),
    restoreSubtitle: true,
    restoreAudio: true,
  };
}
