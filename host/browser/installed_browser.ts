import { randomUUID } from "node:crypto";
import { rm } from "node:fs/promises";
import type { ViewSize, WebPageRequest } from "../../src/shared/browser_service.ts";
import { errorText } from "../../src/shared/log.ts";
import { webAddress } from "../../src/shared/web_address.ts";
import { browserFault } from "./browser_fault.ts";
import { folderForBrowser } from "./browser_folder.ts";
import { BrowserPage } from "./browser_page.ts";
import { type BrowserProcess, startBrowser } from "./browser_process.ts";
import { findBrowser } from "./find_browser.ts";

const idleMs = 60_000;

export interface InstalledBrowserOptions {
  /** Empty: the first one found. */
  readonly browserPath: string;
  /** A folder for nothing else, of this host alone. What a killed one left there goes. */
  readonly profileFolder: string;
  log(line: string): void;
}

interface AttachedTarget {
  readonly sessionId: string;
  readonly targetInfo: { readonly targetId: string; readonly url: string };
}

/** The browser of this device, started for the first page and ended when none has been open for a while. */
export class InstalledBrowser {
  readonly #options: InstalledBrowserOptions;
  readonly #awaited = new Map<string, PromiseWithResolvers<AttachedTarget>>();
  /** Where profiles lie or may have been left, and when they are gone. */
  readonly #emptied = new Map<string, Promise<void>>();
  #process: Promise<BrowserProcess> | null = null;
  #openPages = 0;
  #idle: NodeJS.Timeout | undefined;
  #isClosed = false;

  constructor(options: InstalledBrowserOptions) {
    this.#options = options;
    const browser = findBrowser(options.browserPath);
    void this.#emptyProfile(options.profileFolder);
    if (browser) void this.#emptyProfile(folderForBrowser(browser, options.profileFolder));
  }

  /** An empty page, made ready for the one that it is to load. */
  async openPage(request: WebPageRequest, size: ViewSize): Promise<BrowserPage> {
    if (!webAddress(request.url)) throw browserFault("invalid", "Only http and https pages can be opened");
    this.#openPages++;
    clearTimeout(this.#idle);
    const page = await this.#emptyPage(size).catch((error: unknown) => {
      this.#pageClosed();
      throw error;
    });
    try {
      await page.prepare(request, size);
      return page;
    } catch (error) {
      page.close();
      throw error;
    }
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    await this.#end();
    await Promise.all(this.#emptied.values());
    await Promise.all([...this.#emptied.keys()].map((folder) => this.#removeProfile(folder)));
  }

  /** Only the first time: cookies last as long as the host, over several starts of the browser. */
  #emptyProfile(folder: string): Promise<void> {
    const known = this.#emptied.get(folder);
    if (known) return known;
    const emptied = this.#removeProfile(folder);
    this.#emptied.set(folder, emptied);
    return emptied;
  }

  async #removeProfile(folder: string): Promise<void> {
    // A browser that is just ending may still write.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch((error) =>
      this.#options.log(`Browser: its profile could not be removed: ${errorText(error)}`),
    );
  }

  async #emptyPage({ width, height }: ViewSize): Promise<BrowserPage> {
    const { devtools, userAgent } = await this.#running();
    const place = `about:blank#${randomUUID()}`;
    const attached = Promise.withResolvers<AttachedTarget>();
    this.#awaited.set(place, attached);
    const created = devtools.call("Target.createTarget", { url: place, newWindow: true, width, height });
    const [{ sessionId, targetInfo }] = await Promise.all([attached.promise, created]);
    const target = { sessionId, targetId: targetInfo.targetId };
    return new BrowserPage({ devtools, target, userAgent, onClose: () => this.#pageClosed() });
  }

  #pageClosed(): void {
    this.#openPages--;
    if (this.#openPages === 0) this.#idle = setTimeout(() => void this.#end(), idleMs).unref();
  }

  async #end(): Promise<void> {
    clearTimeout(this.#idle);
    const ending = this.#process;
    this.#process = null;
    await (await ending?.catch(() => null))?.close();
  }

  async #running(): Promise<BrowserProcess> {
    if (this.#isClosed) throw browserFault("browser_failed", "Lumora is closing");
    const starting = (this.#process ??= this.#start());
    try {
      const running = await starting;
      if (!running.hasEnded) return running;
    } catch (error) {
      if (this.#process === starting) this.#process = null;
      throw error;
    }
    if (this.#process === starting) this.#process = null;
    return this.#running();
  }

  async #start(): Promise<BrowserProcess> {
    const path = findBrowser(this.#options.browserPath);
    if (!path) {
      const missing = this.#options.browserPath
        ? "The browser that the setting browserPath names is not there"
        : "There is no Chromium, Chrome or Edge on this device; install one, or name it in the setting browserPath";
      throw browserFault("browser_missing", missing);
    }
    const profileFolder = folderForBrowser(path, this.#options.profileFolder);
    await this.#emptyProfile(profileFolder);
    const process = await startBrowser(path, profileFolder, () => {
      this.#options.log("Browser: ended");
      for (const { reject } of this.#awaited.values()) reject(browserFault("browser_failed", "The browser has ended"));
      this.#awaited.clear();
    });
    this.#options.log("Browser: started");
    const { devtools } = process;
    devtools.listen((method, target: AttachedTarget & { readonly sessionId: string }) => {
      if (method === "Target.attachedToTarget") this.#attached(process, target);
      else if (method === "Target.detachedFromTarget") {
        devtools.endSession(target.sessionId, browserFault("crashed", "The page has ended"));
      }
    });
    await devtools.call("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }, { exclude: true }],
    });
    return process;
  }

  /** A page that nobody here asked for is a new window of another page: it goes before it has loaded anything. */
  #attached({ devtools }: BrowserProcess, target: AttachedTarget): void {
    const { url, targetId } = target.targetInfo;
    const expected = this.#awaited.get(url);
    this.#awaited.delete(url);
    if (!expected) devtools.call("Target.closeTarget", { targetId }).catch(() => {});
    // Its opener stands still until it goes on.
    devtools.call("Runtime.runIfWaitingForDebugger", {}, target.sessionId).catch(() => {});
    expected?.resolve(target);
  }
}
