/** Names of the platform channels that page and host both answer or call. */
export const channelNames = {
  application: "lumora/application",
  appUpdate: "lumora/app_update",
  /** The browser that the host drives. */
  browser: "lumora/browser",
  files: "lumora/files",
  folders: "lumora/folders",
  /** The host's media service, used by the players in the page. */
  media: "lumora/media",
  /** The full-screen player, which is no part of the application. */
  nativePlayer: "lumora/native_player",
  nativeUtilities: "lumora/native_utilities",
  player: "tarvix_channel",
  preferences: "lumora/preferences",
  push: "lumora/push",
  rendererSelect: "lumora/renderer_select",
} as const;

/** How the window's graphics are drawn, as the renderer-select channel names it. */
export const rendererNames = ["hardware", "software"] as const;
export type RendererName = (typeof rendererNames)[number];
/** The key of the first renderer's back end in the status of the renderer-select channel. */
export const rendererBackendKey = "hardwareBackend";

/** The most that one call carries of a file, in bytes; longer files travel in several. */
export const largestFilePart = 8 * 1024 * 1024;
