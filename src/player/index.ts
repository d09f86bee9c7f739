export * from "./settings/engine_preference.ts";
export * from "./sources/source_kinds.ts";
