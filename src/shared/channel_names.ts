/** Names of the platform channels that page and host both answer or call. */
export const channelNames = {
  ads: "lumora/ads",
  application: "lumora/application",
  appUpdate: "lumora/app_update",
  /** The browser that the host drives. */
  browser: "lumora/browser",
  /** Receivers: all of the platform's part but for what the core does. */
  cast: "com.velt.lumora_cast/methods",
  castDevices: "com.velt.lumora_cast/devices",
  castSession: "com.velt.lumora_cast/session",
  discoverySockets: "lumora/discovery_sockets",
  discoveryAnswers: "lumora/discovery_answers",
  files: "lumora/files",
  folders: "lumora/folders",
  /** Whether the outside can be reached. */
  line: "lumora/line",
  /** The host's media service, used by the players in the page. */
  media: "lumora/media",
  /** The full-screen player, which is no part of the application. */
  nativePlayer: "lumora/native_player",
  nativeUtilities: "lumora/native_utilities",
  player: "tarvix_channel",
  preferences: "lumora/preferences",
  push: "lumora/push",
  rendererSelect: "lumora/renderer_select",
  settings: "settings",
  /** A second engine for the player. */
  vlcPlayer: "vlc_player",
} as const;
