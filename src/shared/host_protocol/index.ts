export type { CoreFrame, WireError } from "./frames.ts";
export * from "./peer.ts";
