/*
 * Builds the settings of the page player for films kept on the device: the defaults with a few
 * entries replaced, and two hooks around one watched medium. The event listener tells that medium
 * where the film is, and the dispose hook hands its played time to the back ad.
 */
import { defaultControlsConfiguration } from "../../../player/configuration/controls_configuration.ts";
import {
  defaultPlayerConfiguration,
  type TarvixConfiguration,
  type TarvixEvent,
} from "../../../player/configuration/player_configuration.ts";
import { showBackAd } from "../../../player_screen/playback/back_ad.ts";
import { WatchedMedium } from "../../../player_screen/playback/watched_medium.ts";
import { videoFits } from "../../../player_screen/players/page_player_configuration.ts";
import { findOrNull } from "../../../services/registry.ts";
import { currentColorScheme, themeGradient } from "../../../ui_kit/index.ts";

interface LocalPlayback {
  readonly autoPlay?: boolean;
  readonly title?: string | null;
}

/** Of the player on a page for everything that the downloads page plays. What is remembered of a medium holds. */
export function localPlaybackConfiguration({ autoPlay = true, title = null }: LocalPlayback = {}): TarvixConfiguration {
  // Made anew on each call, so the played time of one player isn't mixed with that of another.
  const watched = new WatchedMedium(null, 0);
  // The defaults are spread first, here and in the controls below, so that the entries after them
  // win.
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
 * Events may come without parameters, which then count as empty.
 */
function followPlace(watched: WatchedMedium, { type, parameters }: TarvixEvent): void {
  const { progress, duration } = parameters ?? {};
  // A missing duration gives NaN, which becomes 0, so the place is followed even while the length
  // isn't known.
  if (type === "progress" && typeof progress === "number") watched.moveTo(progress, Number(duration) || 0);
}
