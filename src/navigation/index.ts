export type { KeptPage } from "./history_mirror.ts";
export * from "./navigator.ts";
export { rememberPageInFront } from "./page_of_origin.ts";
export * from "./route_table.ts";
