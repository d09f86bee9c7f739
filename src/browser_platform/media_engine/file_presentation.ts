import { MediaError, Superseded } from "./media_error.ts";
import type { OnBroken, Presentation } from "./presentation.ts";

/** The relay gives up earlier; a browser alone would wait for ever. */
const limitMs = 45_000;

/** A file that the browser plays as it is. */
export class FilePresentation implements Presentation {
  readonly stream = null;
  readonly #video: HTMLVideoElement;
  readonly #address: string;
  readonly #onBroken: OnBroken;
  readonly #closed = new AbortController();

  constructor(video: HTMLVideoElement, address: string, onBroken: OnBroken) {
    this.#video = video;
    this.#address = address;
    this.#onBroken = onBroken;
  }

  open(startMs: number): Promise<void> {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const { signal } = this.#closed;
    let isOpen = false;
    const limit = setTimeout(() => reject(new MediaError("timeout")), limitMs);
    signal.addEventListener("abort", () => {
      clearTimeout(limit);
      reject(new Superseded());
    });
    this.#video.addEventListener(
      "loadedmetadata",
      () => {
        isOpen = true;
        clearTimeout(limit);
        resolve();
      },
      { signal, once: true },
    );
    this.#video.addEventListener(
      "error",
      () => {
        const error = new MediaError("damaged");
        if (isOpen) this.#onBroken(error);
        else reject(error);
      },
      { signal, once: true },
    );
    this.#video.preload = "auto";
    // In the address, so that nothing is fetched in vain; some browsers forget a place that is set before the metadata is there
    this.#video.src = startMs > 0 ? `${this.#address}#t=${startMs / 1000}` : this.#address;
    return promise;
  }

  async close(): Promise<void> {
    this.#closed.abort();
    this.#video.removeAttribute("src");
    this.#video.load();
  }
}
