export * from "./settings/engine_preference.ts";
export * from "./settings/show_player_settings.ts";
export * from "./sources/source_kinds.ts";
