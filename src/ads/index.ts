export * from "./ads_manager.ts";
