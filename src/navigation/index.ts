export type { KeptPage } from "./history_mirror.ts";
export * from "./navigator.ts";
export * from "./route_table.ts";
