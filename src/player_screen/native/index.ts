export * from "./data_source_for_option.ts";
export * from "./launch_request.ts";
export * from "./native_player_channel.ts";
export * from "./native_player_event.ts";
export { translateLanguages } from "./translate_languages.ts";
