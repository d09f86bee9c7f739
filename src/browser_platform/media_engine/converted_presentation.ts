import { elementLoaded } from "./element_loaded.ts";
import { errorOfFault, MediaError, Superseded } from "./media_error.ts";
import type { OnBroken, Presentation } from "./presentation.ts";
import { samePlace, secondsAhead } from "./seconds_ahead.ts";

export type ConvertedOptions = {
  video: HTMLVideoElement;
  /** Of the stream that the host makes. */
  path: string;
  /** 0 when unknown. */
  durationMs: number;
  audioIndex: number;
  bufferSeconds: number;
  onBroken: OnBroken;
  /** There is sound, but nothing can decode it. Told for each stream. */
  onSilent(): void;
};

/** How long a browser that can't hold more is left alone. */
const fullMs = 1000;

/** A film that the host makes playable while it is watched: one stream from the wanted place on, a new one for each seek. */
export class ConvertedPresentation implements Presentation {
  readonly stream = null;
  readonly #options: ConvertedOptions;
  readonly #source = createMediaSource();
  readonly #closed = new AbortController();
  /** Of the stream that is being read. */
  #reading = new AbortController();
  /** In seconds: where it begins. What is held of the time before isn't whole. */
  #from = 0;
  /** The buffer still holds what was read before. */
  #isOutdated = false;
  #buffer: SourceBuffer | null = null;
  #type = "";
  #audioIndex: number;
  #isOpen = false;
  #fail: (error: unknown) => void = () => {};

  constructor(options: ConvertedOptions) {
    this.#options = options;
    this.#audioIndex = options.audioIndex;
  }

  async open(startMs: number): Promise<void> {
    const { video, durationMs } = this.#options;
    const { signal } = this.#closed;
    const { promise: failure, reject } = Promise.withResolvers<never>();
    failure.catch(() => {});
    this.#fail = reject;
    signal.addEventListener("abort", () => reject(new Superseded()));
    video.addEventListener("error", () => this.#break(new MediaError("damaged")), { signal });

    // A managed source opens only where the film can't be sent on to another screen
    video.disableRemotePlayback = true;
    const address = URL.createObjectURL(this.#source);
    const opened = new Promise((resolve) => this.#source.addEventListener("sourceopen", resolve, { once: true }));
    video.src = address;
    await Promise.race([opened, failure]).finally(() => URL.revokeObjectURL(address));
    this.#source.duration = durationMs > 0 ? durationMs / 1000 : Number.POSITIVE_INFINITY;
    if (startMs > 0) video.currentTime = startMs / 1000;
    video.addEventListener("seeking", () => this.#follow(), { signal });
    for (const event of ["waiting", "progress"]) video.addEventListener(event, () => this.#passGap(), { signal });
    void this.#play(startMs / 1000);
    await Promise.race([elementLoaded(video, "loadedmetadata"), failure]);
    this.#isOpen = true;
  }

  async close(): Promise<void> {
    this.#closed.abort();
    this.#reading.abort();
    this.#options.video.removeAttribute("src");
    this.#options.video.disableRemotePlayback = false;
    this.#options.video.load();
  }

  selectAudio(index: number): void {
    if (index === this.#audioIndex) return;
    this.#audioIndex = index;
    const { video } = this.#options;
    void this.#play(video.currentTime);
    // What has been decoded already belongs to the old stream
    if (!video.seeking) video.currentTime = this.#from;
  }

  #break(error: unknown): void {
    if (!this.#isOpen) this.#fail(error);
    else if (error instanceof MediaError && !this.#closed.signal.aborted) this.#options.onBroken(error);
  }

  #follow(): void {
    const { video } = this.#options;
    const { currentTime } = video;
    if (Math.abs(currentTime - this.#from) < samePlace) return;
    if (currentTime < this.#from || secondsAhead(video) === 0) void this.#play(currentTime);
  }

  /** Pictures and sound rarely begin together. */
  #passGap(): void {
    const { video } = this.#options;
    const { buffered, currentTime } = video;
    if (this.#isOutdated || buffered.length === 0) return;
    if (secondsAhead(video) === 0 && buffered.start(0) > currentTime) video.currentTime = buffered.start(0);
  }

  /** Reads from this place on, instead of what was read before. */
  async #play(from: number): Promise<void> {
    this.#reading.abort();
    this.#reading = new AbortController();
    this.#from = from;
    this.#isOutdated = this.#buffer !== null;
    const { signal } = this.#reading;
    try {
      await this.#read(from, signal);
      if (!signal.aborted) this.#source.endOfStream();
    } catch (error) {
      // As long as there is something to see, nobody needs to know
      while (!signal.aborted && secondsAhead(this.#options.video) > 0) await this.#moment(signal);
      if (!signal.aborted) this.#break(error);
    }
  }

  async #read(from: number, signal: AbortSignal): Promise<void> {
    const query = new URLSearchParams({ from: String(Math.round(from * 1000)), audio: String(this.#audioIndex) });
    const response = await fetch(`${this.#options.path}?${query}`, { signal }).catch(() => {
      throw new MediaError("unreachable");
    });
    const fault = response.headers.get("x-media-fault");
    if (fault !== null || !response.ok) throw errorOfFault(fault ?? `http_${response.status}`);
    if (response.headers.has("x-silent")) this.#options.onSilent();
    const buffer = await this.#emptyBuffer(response.headers.get("content-type")!, signal);
    const reader = response.body!.getReader();
    for (;;) {
      const { done, value } = await reader.read().catch(() => {
        throw new MediaError("unreachable");
      });
      if (done || signal.aborted) return;
      while (secondsAhead(this.#options.video) > this.#options.bufferSeconds) await this.#moment(signal);
      await this.#append(buffer, value, signal);
    }
  }

  async #emptyBuffer(type: string, signal: AbortSignal): Promise<SourceBuffer> {
    if (this.#buffer === null) {
      this.#type = type;
      this.#buffer = this.#source.addSourceBuffer(type);
      return this.#buffer;
    }
    const buffer = this.#buffer;
    await settled(buffer);
    signal.throwIfAborted();
    buffer.remove(0, Number.POSITIVE_INFINITY);
    await settled(buffer);
    signal.throwIfAborted();
    this.#isOutdated = false;
    // The stream before may have ended in the middle of something
    buffer.abort();
    if (type !== this.#type) buffer.changeType(type);
    this.#type = type;
    return buffer;
  }

  async #append(buffer: SourceBuffer, data: BufferSource, signal: AbortSignal): Promise<void> {
    for (;;) {
      signal.throwIfAborted();
      try {
        buffer.appendBuffer(data);
        return await settled(buffer);
      } catch (error) {
        if ((error as Error).name !== "QuotaExceededError") throw error;
        await new Promise((resolve) => setTimeout(resolve, fullMs));
      }
    }
  }

  /** Until playback has moved on a little. */
  #moment(signal: AbortSignal): Promise<void> {
    const heard = new AbortController();
    return new Promise((resolve) => {
      const end = () => {
        heard.abort();
        resolve();
      };
      for (const event of ["timeupdate", "seeking"]) {
        this.#options.video.addEventListener(event, end, { signal: heard.signal });
      }
      signal.addEventListener("abort", end, { signal: heard.signal });
    });
  }
}

/** iPhones have only the managed one. */
function createMediaSource(): MediaSource {
  const { ManagedMediaSource } = globalThis as { ManagedMediaSource?: typeof MediaSource };
  return new (globalThis.MediaSource ?? ManagedMediaSource)();
}

function settled(buffer: SourceBuffer): Promise<void> {
  return new Promise((resolve) => {
    if (buffer.updating) buffer.addEventListener("updateend", () => resolve(), { once: true });
    else resolve();
  });
}
