export type { CoreFrame } from "./frames.ts";
export * from "./peer.ts";
