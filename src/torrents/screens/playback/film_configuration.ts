/*
 * Builds the player configuration for films by laying a few settings over the defaults, with the
 * fit and the gradient colours taken from the app's services.
 */
import { defaultControlsConfiguration } from "../../../player/configuration/controls_configuration.ts";
import {
  defaultPlayerConfiguration,
  type TarvixConfiguration,
} from "../../../player/configuration/player_configuration.ts";
import { find } from "../../../services/registry.ts";
import { themeGradient } from "../../../ui_kit/index.ts";

/**
 * From the app's scale setting to the player's fit; just "fit" changes its name, to "contain".
 */
const fits = { fit: "contain", cover: "cover", fill: "fill" } as const;

/** Of the player that shows a film on the device: it goes on where the viewer left it. */
export function filmConfiguration(): TarvixConfiguration {
  // Made anew at each call. peek reads the scale without subscribing, so a later change of the
  // setting doesn't alter a configuration already handed out.
  return {
    ...defaultPlayerConfiguration,
    autoPlay: true,
    restoreProgress: true,
    restoreSubtitle: true,
    restoreAudio: true,
    fit: fits[find("appStateController").defaultVideoScale.peek()],
    controlsConfiguration: {
      ...defaultControlsConfiguration,
      showControls: true,
      controlsTheme: "premium",
      progressGradientColors: themeGradient(find("themeService").currentThemePair().dark.colorScheme),
    },
  };
}
