export * from "./options/info_media.ts";
export * from "./options/info_media_json.ts";
export * from "./options/option_facts.ts";
export * from "./options/source_cache_policy.ts";
export * from "./seasons/episode_query.ts";
export * from "./seasons/season_ranges.ts";
