export type * from "./calls.ts";
export type * from "./media_fault_code.ts";
export type * from "./media_info.ts";
