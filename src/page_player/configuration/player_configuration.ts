/*
 * Describes what a player can be told at its start and supplies a default for each part. The main
 * configuration nests those for subtitles, controls and the native view, and its default is put
 * together from theirs. As every field is required, a caller spreads the default and overrides
 * single fields; a nested part is replaced whole, so it needs a spread of its own.
 */
import type { ComponentChildren } from "preact";
import type { Orientation } from "../../platform/index.ts";
import type { TarvixEngine } from "../../player_kit/settings/engine_preference.ts";
import { defaultControlsConfiguration, type TarvixControlsConfiguration } from "./controls_configuration.ts";
import type { TarvixAndroidViewType, TarvixDecoderMode, TarvixEventType } from "./player_enums.ts";

export interface TarvixEvent {
  readonly type: TarvixEventType;
  /**
   * The values are untyped, so a listener has to check for null and narrow each one before using
   * it.
   */
  readonly parameters: Readonly<Record<string, unknown>> | null;
}

/** How the picture fills the box of the player. */
export type VideoFit = "fill" | "contain" | "cover" | "none";

/** Sizes in CSS pixels, colours as ARGB numbers. */
export interface TarvixSubtitlesConfiguration {
  readonly fontSize: number;
  /**
   * The highest byte is the opacity: 0xffffffff is opaque white. Take it out with >>> 24, which
   * gives 255; >> 24 gives -1, because bit operations work on signed numbers.
   */
  readonly fontColor: number;
  readonly outlineEnabled: boolean;
  readonly outlineColor: number;
  readonly outlineSize: number;
  readonly fontFamily: string;
  readonly leftPadding: number;
  readonly rightPadding: number;
  readonly bottomPadding: number;
  /**
   * 0 has no opacity either, so it means no background and not a black one.
   */
  readonly backgroundColor: number;
}

export interface TarvixNativeViewConfiguration {
  readonly filterDolbyDecoders: boolean;
  readonly filterHdrDecoders: boolean;
  readonly decoderMode: TarvixDecoderMode;
  readonly androidViewType: TarvixAndroidViewType;
}

export interface TarvixConfiguration {
  readonly autoPlay: boolean;
  /** Of the first source, in milliseconds. When set, no saved progress is restored. */
  readonly startAt: number | null;
  /**
   * The text may be null, so a builder needs something to show without it.
   */
  readonly errorBuilder: ((errorText: string | null) => ComponentChildren) | null;
  /** Over the film, its controls included. */
  readonly overlay: ComponentChildren;
  readonly fullScreenByDefault: boolean;
  readonly fullscreenOrientation: Orientation;
  readonly orientationAfterFullscreen: Orientation;
  /**
   * There is room for one listener; setting another in a spread replaces the first.
   */
  readonly eventListener: ((event: TarvixEvent) => void) | null;
  readonly onDispose: (() => void) | null;
  readonly subtitlesConfiguration: TarvixSubtitlesConfiguration;
  readonly controlsConfiguration: TarvixControlsConfiguration;
  readonly fit: VideoFit;
  readonly restoreProgress: boolean;
  readonly restoreSubtitle: boolean;
  readonly restoreAudio: boolean;
  readonly engine: TarvixEngine;
  readonly nativeViewConfiguration: TarvixNativeViewConfiguration;
}

export const defaultNativeViewConfiguration: TarvixNativeViewConfiguration = {
  filterDolbyDecoders: false,
  filterHdrDecoders: false,
  decoderMode: "auto",
  androidViewType: "texture",
};

/**
 * Not exported: other modules reach it as the subtitles part of the default player configuration.
 */
const defaultSubtitlesConfiguration: TarvixSubtitlesConfiguration = {
  fontSize: 14,
  fontColor: 0xffffffff,
  outlineEnabled: true,
  outlineColor: 0xff000000,
  outlineSize: 2,
  fontFamily: "Roboto",
  leftPadding: 8,
  rightPadding: 8,
  bottomPadding: 20,
  backgroundColor: 0,
};

/**
 * One object shared by all who import it, nested parts included. Readonly holds only for the type
 * checker, so copy it and never write to it.
 */
export const defaultPlayerConfiguration: TarvixConfiguration = {
  autoPlay: false,
  startAt: null,
  errorBuilder: null,
  overlay: null,
  fullScreenByDefault: false,
  fullscreenOrientation: "landscape",
  orientationAfterFullscreen: "portrait",
  eventListener: null,
  onDispose: null,
  subtitlesConfiguration: defaultSubtitlesConfiguration,
  controlsConfiguration: defaultControlsConfiguration,
  fit: "fill",
  restoreProgress: false,
  restoreSubtitle: false,
  restoreAudio: false,
  engine: "auto",
  nativeViewConfiguration: defaultNativeViewConfiguration,
};
