import type { ComponentChildren } from "preact";
import type { Gradient, Icon } from "../../ui_kit/index.ts";
import type { TarvixTheme } from "./player_enums.ts";

export interface PlayerMenuItem {
  readonly icon: Icon;
  readonly title: string;
  /** After the menu has closed. */
  readonly onTap: () => void;
}

/** The layer of controls over the picture. */
export interface TarvixControlsConfiguration {
  readonly showControls: boolean;
  /** Null: drawn as "material". */
  readonly controlsTheme: TarvixTheme | null;
  /** In place of the player's own sets. */
  readonly customControls: ComponentChildren;
  /** After the player's own entries; asked when the menu opens. */
  readonly overflowMenuItems: () => readonly PlayerMenuItem[];
  /** In place of the arrow that leads back. */
  readonly customLeading: ComponentChildren;
  /** Where the top bar has room for them. */
  readonly topBarActions: readonly ComponentChildren[];
  readonly title: string | null;
  /** A second line below the title. */
  readonly optionTitle: string | null;
  /** Over the controls' own message that playback failed. */
  readonly errorOverlay: ComponentChildren;
  /** Null: white. */
  readonly progressGradientColors: Gradient | null;
  /** 0 to 1, for a viewer who never chose one; null keeps it as it is. */
  readonly initialBrightness: number | null;
}

export const defaultControlsConfiguration: TarvixControlsConfiguration = {
  showControls: false,
  controlsTheme: null,
  customControls: null,
  overflowMenuItems: () => [],
  customLeading: null,
  topBarActions: [],
  title: null,
  optionTitle: null,
  errorOverlay: null,
  progressGradientColors: null,
  initialBrightness: null,
};
