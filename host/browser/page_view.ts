import { setTimeout as delay } from "node:timers/promises";
import type { BrowserCalls, BrowserFault, ViewEvent, ViewInput, ViewSize } from "../../src/shared/browser_service.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import { type BrowserPage, ScriptError } from "./browser_page.ts";
import type { InstalledBrowser } from "./installed_browser.ts";

type Told = ViewEvent extends infer Event ? (Event extends ViewEvent ? Omit<Event, "view"> : never) : never;

const lookAgainMs = 400;
const pictureQuality = 75;

const inputMethods: Readonly<Record<ViewInput["kind"], string>> = {
  mouse: "Input.dispatchMouseEvent",
  touch: "Input.dispatchTouchEvent",
  key: "Input.dispatchKeyEvent",
  text: "Input.insertText",
};

/** Runs beside the page's own code, unseen by it. */
const watcher = `
  const tell = (kind, isOn) => lumoraTell(JSON.stringify({ kind, isOn }));
  const isField = (element) => element?.matches?.("input, textarea, [contenteditable]") ?? false;
  document.addEventListener("fullscreenchange", () => tell("fullscreen", document.fullscreenElement !== null), true);
  document.addEventListener("focusin", ({ target }) => tell("typing", isField(target)), true);
  document.addEventListener("focusout", () => tell("typing", false), true);
`;

/** A page that the user sees as pictures and uses through its view. */
export class PageView {
  readonly #tell: (event: Told) => void;
  readonly #page: Promise<BrowserPage>;
  #isClosed = false;

  constructor(
    browser: InstalledBrowser,
    { page, script, size }: Omit<BrowserCalls["openView"]["args"], "view">,
    tell: (event: Told) => void,
  ) {
    this.#tell = (event) => {
      if (!this.#isClosed) tell(event);
    };
    this.#page = browser.openPage(page, size);
    this.#show(script, size).catch((error: unknown) => this.#fail(error));
  }

  resize(size: ViewSize): Promise<unknown> {
    return this.#use(async (page) => {
      await Promise.all([page.resize(size), page.call("Page.stopScreencast")]);
      await takePictures(page, size);
    });
  }

  async sendInput({ kind, ...event }: ViewInput): Promise<void> {
    const method = inputMethods[kind];
    // The page's answer may be long in coming, and the next input doesn't wait for it.
    if (method) void this.#use((page) => page.call(method, event));
  }

  pictureSeen(picture: number): Promise<unknown> {
    return this.#use((page) => page.call("Page.screencastFrameAck", { sessionId: picture }));
  }

  leaveFullscreen(): Promise<unknown> {
    return this.#use((page) => page.evaluate("document.exitFullscreen()"));
  }

  close(): void {
    this.#isClosed = true;
    this.#page.then(
      (page) => page.close(),
      () => {},
    );
  }

  async #show(script: string | null, size: ViewSize): Promise<void> {
    const page = await this.#page;
    page.onProgress = (value) => this.#tell({ kind: "progress", value });
    page.onCrash = (error) => this.#fail(error);
    page.on<{ sessionId: number; data: string }>("Page.screencastFrame", ({ sessionId, data }) => {
      this.#tell({ kind: "picture", picture: sessionId, jpeg: data });
    });
    page.on<{ payload: string }>("Runtime.bindingCalled", ({ payload }) => {
      const { kind, isOn } = JSON.parse(payload) as { kind: "fullscreen" | "typing"; isOn: boolean };
      this.#tell({ kind, isOn });
    });
    await page.call("Runtime.enable");
    await page.call("Runtime.addBinding", { name: "lumoraTell", executionContextName: "lumora" });
    await page.call("Page.addScriptToEvaluateOnNewDocument", { source: watcher, worldName: "lumora" });
    await takePictures(page, size);
    await page.load();
    if (script === null) return;
    while (!this.#isClosed) {
      const result = await page.evaluate(script).catch(notYet);
      if (result) return this.#tell({ kind: "found", page: await page.capture(result) });
      await delay(lookAgainMs);
    }
  }

  async #use(act: (page: BrowserPage) => Promise<unknown>): Promise<void> {
    // Whatever ends the page is told as its failure.
    await this.#page.then(act).catch(() => {});
  }

  #fail(error: unknown): void {
    const { code, message } =
      error instanceof PlatformError ? error : { code: "browser_failed", message: String(error) };
    this.#tell({ kind: "failed", code: code as BrowserFault, message });
    this.close();
  }
}

function takePictures(page: BrowserPage, { width, height, scale }: ViewSize): Promise<unknown> {
  const largest = { maxWidth: Math.round(width * scale), maxHeight: Math.round(height * scale) };
  return page.call("Page.startScreencast", { format: "jpeg", quality: pictureQuality, ...largest });
}

/** What a script looks for may come with a later state of the page. */
function notYet(error: unknown): null {
  if (error instanceof ScriptError && !error.isMalformed) return null;
  throw error;
}
