export type { CoreFrame, WireError } from "./frames.ts";
export * from "./peer.ts";
export { SteadyWire } from "./steady_wire.ts";
