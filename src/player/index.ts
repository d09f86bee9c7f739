export * from "./settings/engine_preference.ts";
export * from "./settings/show_player_settings.ts";
export * from "./sources/buffering.ts";
export * from "./sources/data_source.ts";
export * from "./sources/source_kinds.ts";
export * from "./sources/torrent_options.ts";
export * from "./subtitles/parse_subtitles.ts";
export * from "./subtitles/subtitle_source.ts";
