import { type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import type { BrowserFault } from "../../shared/browser_service.ts";
import { canBeFramed } from "./framing.ts";
import { readWebPageMap, type WebPageMap } from "./web_page_map.ts";

export type ShownAs =
  | { readonly kind: "deciding" }
  /** In a frame of the application's own page. */
  | { readonly kind: "frame" }
  /** As pictures of a page in the host's browser: silent. */
  | { readonly kind: "pictures" }
  | { readonly kind: "failed"; readonly code: BrowserFault };

/** A web page in the application, from the description that the engine or an option gives. */
export class WebViewTab {
  readonly page: WebPageMap;
  readonly state: WebViewTabState;

  /** Fails for a description that can't be used. */
  constructor(map: unknown) {
    this.page = readWebPageMap(map);
    this.state = new WebViewTabState(this.page);
  }

  /** 0 to 1. */
  get progress(): ReadonlySignal<number> {
    return this.state.progress;
  }
}

/** How a tab is shown, and how far it is. */
class WebViewTabState {
  readonly #page: WebPageMap;
  readonly #app = find("appStateController");
  readonly #progress = signal(0);
  readonly #shownAs = signal<ShownAs>({ kind: "deciding" });
  #canBeFramed = false;

  readonly progress: ReadonlySignal<number> = this.#progress;
  readonly shownAs: ReadonlySignal<ShownAs> = this.#shownAs;

  constructor(page: WebPageMap) {
    this.#page = page;
  }

  async load(): Promise<void> {
    this.#progress.value = 0.1;
    this.#shownAs.value = { kind: "deciding" };
    this.#canBeFramed = await canBeFramed(this.#page.request);
    // The pointer of a remote control can't reach into a frame.
    this.#shownAs.value = { kind: this.#canBeFramed && !this.#app.isTv ? "frame" : "pictures" };
  }

  progressed(progress: number): void {
    this.#progress.value = progress;
  }

  failed(code: BrowserFault): void {
    const hasNoBrowser = code === "browser_missing" || code === "browser_failed";
    this.#shownAs.value = hasNoBrowser && this.#canBeFramed ? { kind: "frame" } : { kind: "failed", code };
    this.#progress.value = 1;
    this.changeFullscreen(false);
  }

  /** The page began or ended to show something in full screen. */
  changeFullscreen(isOn: boolean): void {
    const { webFullscreen, isTv } = this.#app;
    if (webFullscreen.value === isOn) return;
    webFullscreen.value = isOn;
    const { window } = platform();
    if (isOn) void window.setFullscreen(true);
    else if (isTv) void window.setFullscreen(false);
    else
      void find("engineActionService")
        .restoreOrientation()
        .then(() => window.setFullscreen(false));
  }
}
