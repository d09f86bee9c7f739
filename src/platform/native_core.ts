import type { CoreFrame } from "../shared/host_protocol/index.ts";

/** The native core library as the application sees it: bytes by message name. */
export interface CoreLibrary {
  /** Where the core posts its messages; call before `start`. */
  prepare(post: (message: CoreFrame) => void): void;
  /** Starting again is harmless. */
  start(): Promise<void>;
  send(message: CoreFrame): void;
  /** Ends when the core has written everything down. */
  stop(): Promise<void>;
}
