/**
 * Fixed sets of names in which the player's parts speak to one another: what the controller
 * announces, what happens in playback, and the permitted themes, decoder modes and Android view
 * types. They are plain string unions, checked when compiling, with nothing left of them at run
 * time.
 */
export type TarvixControllerEvent =
  | "openFullscreen"
  | "hideFullscreen"
  | "setupDataSource"
  | "play"
  | "changeSubtitles"
  | "preparationChanged"
  | "playbackControllerChanged"
  | "changeOverriddenFit";

export type TarvixEventType =
  | "initialized"
  | "play"
  | "pause"
  | "seekTo"
  | "progress"
  | "finished"
  | "exception"
  | "bufferingStart"
  | "bufferingUpdate"
  | "bufferingEnd"
  | "setVolume"
  | "setSpeed"
  | "changedSubtitles"
  | "changedTrack"
  | "changedPlaylistItem"
  | "changedPlayerVisibility"
  | "openFullscreen"
  | "hideFullscreen"
  | "controlsVisible"
  | "controlsHiddenStart"
  | "controlsHiddenEnd"
  | "pipStart"
  | "pipStop"
  | "setupDataSource"
  | "torrentProgress"
  | "hardwareDecoderUnsupported"
  | "sourceAuthFailure";

export type TarvixTheme = "material" | "cupertino" | "premium";
export type TarvixDecoderMode = "auto";
export type TarvixAndroidViewType = "texture" | "surfaceView";
