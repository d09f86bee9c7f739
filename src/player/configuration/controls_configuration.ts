/*
 * Describes the layer of controls over the player's picture and gives a full set of defaults for
 * it.
 */
import type { ComponentChildren } from "preact";
import type { Icon } from "../../ui_kit/index.ts";
import type { TarvixTheme } from "./player_enums.ts";

export interface TarvixOverflowMenuItem {
  readonly icon: Icon;
  readonly title: string;
  readonly action: () => void;
}

/** The layer of controls over the picture. Times in milliseconds. */
export interface TarvixControlsConfiguration {
  readonly showControls: boolean;
  /** Null: drawn as "material". */
  readonly controlsTheme: TarvixTheme | null;
  /**
   * The default of 4500 is 4.5 seconds; the two skips default to 10 seconds each.
   */
  readonly controlsHideTime: number;
  readonly skipBackMs: number;
  readonly skipForwardMs: number;
  readonly overflowMenuItems: readonly TarvixOverflowMenuItem[];
  readonly topBar: ComponentChildren;
  readonly title: string | null;
  readonly optionTitle: string | null;
}

/**
 * One object shared by whoever imports it, so copy it with a spread to change single fields.
 * Controls stay off unless `showControls` is overridden.
 */
export const defaultControlsConfiguration: TarvixControlsConfiguration = {
  showControls: false,
  controlsTheme: null,
  controlsHideTime: 4500,
  skipBackMs: 10_000,
  skipForwardMs: 10_000,
  overflowMenuItems: [],
  topBar: null,
  title: null,
  optionTitle: null,
};
