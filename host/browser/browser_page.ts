import type { LoadedPage, ViewSize, WebPageRequest } from "../../src/shared/browser_service.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import { browserFault } from "./browser_fault.ts";
import type { Devtools, Parameters } from "./devtools.ts";

/** How long a page whose text is there may wait for pictures and scripts that don't come. */
const stragglersMs = 10_000;
/** More would not fit into one message between page and host. */
const longestText = 8_000_000;

const progressOf: Readonly<Record<string, number>> = { init: 0.3, DOMContentLoaded: 0.7, load: 1 };

interface Evaluation {
  readonly result: { readonly value?: unknown };
  readonly exceptionDetails?: {
    readonly text: string;
    readonly exception?: { readonly className?: string; readonly description?: string };
  };
}

export class ScriptError extends PlatformError {
  /** It will never run, whatever the page becomes. */
  readonly isMalformed: boolean;

  constructor(message: string, isMalformed: boolean) {
    super("script_failed", message);
    this.isMalformed = isMalformed;
  }
}

interface BrowserPageOptions {
  readonly devtools: Devtools;
  readonly target: { readonly sessionId: string; readonly targetId: string };
  /** For pages that ask for no other. */
  readonly userAgent: string;
  onClose(): void;
}

/** One page of the driven browser. */
export class BrowserPage {
  readonly #options: BrowserPageOptions;
  readonly #listeners = new Map<string, (parameters: never) => void>();
  readonly #textThere = Promise.withResolvers<void>();
  readonly #loaded = Promise.withResolvers<void>();
  #request: WebPageRequest | null = null;
  #emptyLoader = "";
  #isClosed = false;

  /** 0 to 1, for each page that is loaded here. */
  onProgress: (value: number) => void = () => {};
  onCrash: (error: PlatformError) => void = () => {};

  constructor(options: BrowserPageOptions) {
    this.#options = options;
    const { devtools, target } = options;
    devtools.listen((method, parameters) => this.#listeners.get(method)?.(parameters), target.sessionId);
  }

  call<T = unknown>(method: string, parameters: Parameters = {}): Promise<T> {
    return this.#options.devtools.call<T>(method, parameters, this.#options.target.sessionId);
  }

  /** One listener for each kind of event. */
  on<T>(method: string, listener: (parameters: T) => void): void {
    this.#listeners.set(method, listener);
  }

  async prepare(request: WebPageRequest, size: ViewSize): Promise<void> {
    this.#request = request;
    this.on("Inspector.targetCrashed", () => {
      const error = browserFault("crashed", "The page has crashed");
      this.onCrash(error);
      this.close(error);
    });
    // Nobody sees these questions, and the page stands still until they are answered.
    this.on<{ type: string }>("Page.javascriptDialogOpening", ({ type }) => {
      const accept = type === "alert" || type === "beforeunload";
      this.call("Page.handleJavaScriptDialog", { accept }).catch(() => {});
    });
    await Promise.all([
      this.call("Inspector.enable"),
      this.call("Page.enable"),
      this.call("Page.setInterceptFileChooserDialog", { enabled: true, cancel: true }),
      this.call("Emulation.setUserAgentOverride", {
        userAgent: request.userAgent ?? this.#options.userAgent,
        acceptLanguage: request.language,
      }),
      this.resize(size),
    ]);
    const { frameTree } = await this.call<{ frameTree: { frame: { loaderId: string } } }>("Page.getFrameTree");
    this.#emptyLoader = frameTree.frame.loaderId;
    this.on<{ frameId: string; loaderId: string; name: string }>("Page.lifecycleEvent", (event) => {
      if (event.frameId !== this.#options.target.targetId || event.loaderId === this.#emptyLoader) return;
      if (event.name === "DOMContentLoaded") this.#textThere.resolve();
      if (event.name === "load") this.#loaded.resolve();
      const progress = progressOf[event.name];
      if (progress !== undefined) this.onProgress(progress);
    });
    await this.call("Page.setLifecycleEventsEnabled", { enabled: true });
  }

  async resize({ width, height, scale, isTouch }: ViewSize): Promise<void> {
    await Promise.all([
      this.call("Emulation.setDeviceMetricsOverride", { width, height, deviceScaleFactor: scale, mobile: isTouch }),
      this.call("Emulation.setTouchEmulationEnabled", { enabled: isTouch }),
    ]);
  }

  /** Ends when the page's text has arrived. */
  async load(): Promise<void> {
    const { url, headers } = this.#request!;
    if (Object.keys(headers).length > 0) await this.#addToFirstRequest(headers);
    const { errorText } = await this.call<{ errorText?: string }>("Page.navigate", { url });
    if (errorText) throw browserFault("unreachable", `The page can't be loaded: ${errorText}`);
    await this.#textThere.promise;
  }

  /** Ends when all parts of the page have arrived, or those that are missing have had their time. */
  async complete(): Promise<void> {
    const { promise, resolve } = Promise.withResolvers<void>();
    const timer = setTimeout(resolve, stragglersMs);
    await Promise.race([this.#loaded.promise, promise]).finally(() => clearTimeout(timer));
  }

  /** Runs a script as if the user had just pressed something; a promise is waited for. */
  async evaluate(script: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.call<Evaluation>("Runtime.evaluate", {
      expression: script,
      returnByValue: true,
      awaitPromise: true,
      userGesture: true,
    }).catch((error: unknown) => {
      // Such as a result that can't be written down, or a page that went away under the script.
      throw error instanceof PlatformError ? error : new ScriptError((error as Error).message, false);
    });
    if (exceptionDetails) {
      const { text, exception } = exceptionDetails;
      const message = exception?.description?.split("\n")[0] ?? text;
      throw new ScriptError(`The page's script failed: ${message}`, exception?.className === "SyntaxError");
    }
    return result.value ?? null;
  }

  /** The page as it is now, with what a script gave. */
  async capture(result: unknown): Promise<LoadedPage> {
    const script = "({ url: location.href, html: document.documentElement?.outerHTML ?? '' })";
    const { url, html } = (await this.evaluate(script)) as { url: string; html: string };
    if (html.length + JSON.stringify(result).length > longestText) {
      throw browserFault("too_large", "The page is too long");
    }
    return { url, html, result };
  }

  /** Open calls fail with the reason. */
  close(reason: unknown = browserFault("crashed", "The page was closed")): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    const { devtools, target, onClose } = this.#options;
    this.#textThere.promise.catch(() => {});
    this.#loaded.promise.catch(() => {});
    this.#textThere.reject(reason);
    this.#loaded.reject(reason);
    devtools.endSession(target.sessionId, reason);
    devtools.call("Target.closeTarget", { targetId: target.targetId }).catch(() => {});
    onClose();
  }

  async #addToFirstRequest(headers: Readonly<Record<string, string>>): Promise<void> {
    this.on<{ requestId: string; request: { headers: Record<string, string> } }>("Fetch.requestPaused", (paused) => {
      const own = new Set(Object.keys(headers).map((name) => name.toLowerCase()));
      const kept = Object.entries(paused.request.headers).filter(([name]) => !own.has(name.toLowerCase()));
      const all = [...kept, ...Object.entries(headers)].map(([name, value]) => ({ name, value }));
      this.call("Fetch.continueRequest", { requestId: paused.requestId, headers: all }).catch(() => {});
      this.call("Fetch.disable").catch(() => {});
    });
    await this.call("Fetch.enable", { patterns: [{ resourceType: "Document" }] });
  }
}
