/**
 * Names the side panel's pages, which are the keys of its table.
 */
export type PanelName =
  "sources" | "subtitles" | "subtitleStyle" | "translation" | "audio" | "settings" | "speed" | "quality" | "scale";
