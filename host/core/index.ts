/*
 * Puts the native core together from its jobs and gives it a way to close them all at once.
 */
import type { Settings } from "../settings.ts";
import { type CoreHandlers, createCore, type NativeCore } from "./core.ts";
import { createStore } from "./store/index.ts";
import { unavailable } from "./unavailable.ts";

export type { CoreLink, NativeCore } from "./core.ts";

export interface HostCoreOptions {
  readonly settings: Settings;
  readonly dataFolder: string;
}

/** The native core with all its jobs. */
export function createHostCore(_options: HostCoreOptions): NativeCore {
  const jobs = [createStore()];
  // Later sources win, so `unavailable` has to come first: it remains for the messages that no job
  // handles.
  const handlers = Object.assign({}, unavailable, ...jobs.map((job) => job.handlers)) as CoreHandlers;
  return createCore(handlers, async () => {
    await Promise.all(jobs.map((job) => job.close()));
  });
}
