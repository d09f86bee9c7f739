/*
 * Builds the configuration for playing local films, on top of the default one. The player's
 * progress events feed a medium that belongs to no title, and its played time decides on the ad
 * when the player is disposed of.
 */
import { defaultControlsConfiguration } from "../../page_player/configuration/controls_configuration.ts";
import {
  defaultPlayerConfiguration,
  type TarvixConfiguration,
  type TarvixEvent,
} from "../../page_player/configuration/player_configuration.ts";
import { findOrNull } from "../../services/registry.ts";
import { currentColorScheme, themeGradient } from "../../ui_kit/index.ts";
import { WatchedMedium } from "../title/watched_medium.ts";
import { showBackAd } from "./back_ad.ts";
import { videoFits } from "./page_player_configuration.ts";

interface LocalPlayback {
  readonly autoPlay?: boolean;
  readonly title?: string | null;
}

/** Of the player on a page for films that lie on the device or are downloaded to it. What is remembered of a medium holds. */
export function localPlaybackConfiguration({ autoPlay = true, title = null }: LocalPlayback = {}): TarvixConfiguration {
  // Made anew with each configuration, so that the played time of one player never counts for the
  // next.
  const watched = new WatchedMedium(null, 0);
  return {
    ...defaultPlayerConfiguration,
    autoPlay,
    fit: videoFits[findOrNull("appStateController")?.defaultVideoScale.peek() ?? "fit"],
    restoreProgress: true,
    restoreSubtitle: true,
    restoreAudio: true,
    eventListener: (event) => followPlace(watched, event),
    onDispose: () => void showBackAd(watched.playedMs),
    controlsConfiguration: {
      ...defaultControlsConfiguration,
      showControls: true,
      controlsTheme: "premium",
      title,
      progressGradientColors: themeGradient(currentColorScheme.value),
    },
  };
}

/**
 * Ignores progress without a numeric place. A duration that is null, missing or not a number
 * becomes 0, as `Number(undefined)` is NaN and falls through to 0.
 */
function followPlace(watched: WatchedMedium, { type, parameters }: TarvixEvent): void {
  const { progress, duration } = parameters ?? {};
  if (type === "progress" && typeof progress === "number") watched.moveTo(progress, Number(duration) || 0);
}
