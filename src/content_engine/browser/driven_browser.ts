import { channelNames, PlatformError, platform } from "../../platform/index.ts";
import type { BrowserCalls, BrowserFault, ViewEvent } from "../../shared/browser_service.ts";

/** Asks the browser that the host drives. */
export function callBrowser<K extends keyof BrowserCalls>(
  method: K,
  args: BrowserCalls[K]["args"],
): Promise<BrowserCalls[K]["result"]> {
  return platform().channel(channelNames.browser).invoke(method, args) as Promise<BrowserCalls[K]["result"]>;
}

export function listenToView(view: string, hear: (event: ViewEvent) => void): () => void {
  return platform()
    .events(channelNames.browser)
    .listen({
      data(event) {
        if ((event as ViewEvent).view === view) hear(event as ViewEvent);
      },
    });
}

export function faultOf(error: unknown): BrowserFault {
  return error instanceof PlatformError ? (error.code as BrowserFault) : "browser_failed";
}
