/*
 * Links the views to the platform's browser channel: calls go out, events come in and errors are
 * reduced to fault codes.
 */
import { channelNames, PlatformError, platform } from "../../platform/index.ts";
import type { BrowserCalls, BrowserFault, ViewEvent } from "../../shared/browser_service.ts";
import type { Caller } from "../../shared/channels/index.ts";

/** Asks the browser that the host drives. */
export const callBrowser: Caller<BrowserCalls> = (method, ...args) =>
  platform()
    .channel(channelNames.browser)
    .invoke(method, ...args);

/**
 * The channel carries the events of all views, so those with another name are dropped here.
 * StreamedPage calls the returned function when it unmounts.
 */
export function listenToView(view: string, hear: (event: ViewEvent) => void): () => void {
  return platform()
    .events(channelNames.browser)
    .listen({
      data(event) {
        if (event.view === view) hear(event);
      },
    });
}

/**
 * Anything that isn't a PlatformError counts as browser_failed.
 */
export function faultOf(error: unknown): BrowserFault {
  return error instanceof PlatformError ? (error.code as BrowserFault) : "browser_failed";
}
