import type { BrowserCalls, LoadedPage } from "../../src/shared/browser_service.ts";
import { ParallelLimit } from "../../src/shared/parallel_limit.ts";
import { aborted } from "../aborted.ts";
import { browserFault } from "./browser_fault.ts";
import type { InstalledBrowser } from "./installed_browser.ts";

const mostAtOnce = 4;
const size = { width: 1280, height: 800, scale: 1, isTouch: false };

/** Loads pages that nobody sees; more than a few wait for their turn, which counts as part of their time. */
export class UnseenPages {
  readonly #browser: InstalledBrowser;
  readonly #limit = new ParallelLimit(mostAtOnce);

  constructor(browser: InstalledBrowser) {
    this.#browser = browser;
  }

  async load(request: BrowserCalls["loadUnseen"]["args"], cancelled: AbortSignal): Promise<LoadedPage> {
    const ended = new AbortController();
    const timer = setTimeout(
      () => ended.abort(browserFault("timeout", "The page took too long")),
      Math.max(0, request.timeoutMs),
    );
    const signal = AbortSignal.any([cancelled, ended.signal]);
    try {
      return await Promise.race([this.#limit.run(() => this.#load(request, signal)), aborted(signal)]);
    } finally {
      clearTimeout(timer);
      ended.abort();
    }
  }

  async #load({ page: request, script }: BrowserCalls["loadUnseen"]["args"], signal: AbortSignal): Promise<LoadedPage> {
    signal.throwIfAborted();
    const page = await this.#browser.openPage(request, size);
    const close = () => page.close(signal.reason);
    signal.addEventListener("abort", close, { once: true });
    try {
      signal.throwIfAborted();
      await page.load();
      await page.complete();
      return await page.capture(script === null ? null : await page.evaluate(script));
    } finally {
      signal.removeEventListener("abort", close);
      page.close();
    }
  }
}
