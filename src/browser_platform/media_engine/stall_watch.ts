import { MediaError } from "./media_error.ts";

const stepMs = 2_000;
const limitMs = 45_000;

/** Notices when what a player waits for will never come: a browser may wait for ever. */
export class StallWatch {
  readonly #video: HTMLVideoElement;
  readonly #received: () => number;
  readonly #findFault: () => Promise<MediaError | null>;
  readonly #onFault: (error: MediaError) => void;
  #timer = 0;
  #waitedMs = 0;
  #arrived = "";

  constructor(
    video: HTMLVideoElement,
    received: () => number,
    findFault: () => Promise<MediaError | null>,
    onFault: (error: MediaError) => void,
  ) {
    this.#video = video;
    this.#received = received;
    this.#findFault = findFault;
    this.#onFault = onFault;
  }

  setWaiting(on: boolean): void {
    clearInterval(this.#timer);
    this.#waitedMs = 0;
    if (on) this.#timer = window.setInterval(() => void this.#look(), stepMs);
  }

  async #look(): Promise<void> {
    const { buffered } = this.#video;
    const bufferedTo = buffered.length === 0 ? 0 : buffered.end(buffered.length - 1);
    // On a slow line it takes long until a part of a stream is whole
    const arrived = `${bufferedTo} ${this.#received()}`;
    this.#waitedMs = arrived === this.#arrived ? this.#waitedMs + stepMs : 0;
    this.#arrived = arrived;
    if (this.#waitedMs === 0) return;
    const timer = this.#timer;
    const error = (await this.#findFault()) ?? (this.#waitedMs < limitMs ? null : new MediaError("timeout"));
    if (error === null || this.#timer !== timer) return;
    this.setWaiting(false);
    this.#onFault(error);
  }
}
