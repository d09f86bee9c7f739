export * from "./settings/engine_preference.ts";
