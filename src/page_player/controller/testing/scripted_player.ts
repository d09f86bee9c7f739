/*
 * Answers the player channel in place of a real engine. The constructor registers the handlers;
 * the page creates a texture, listens to its events and sets a source, and `fate` decides what
 * that source reports. A test reads `calls` and `sources` afterwards, and sends further events
 * with `tell` and `fail`, which need a source that has been opened and a page that listens.
 */
import type { LocalChannels } from "../../../platform/host_client/index.ts";
import { channelNames, PlatformError } from "../../../platform/index.ts";
import { type AudioTrackMap, type DataSourceMap, videoEventsOf } from "../../../shared/channels/player.ts";
import type { StreamListener } from "../../../shared/host_protocol/index.ts";

/** The platform's player as a test tells it to be: it notes what it is asked, and plays nothing. */
export class ScriptedPlayer {
  /** In their order, without questions: "setDataSource https://…", "seekTo 5000", "play". */
  readonly calls: string[] = [];
  /** The sources that it was given. */
  readonly sources: DataSourceMap[] = [];
  audioTracks: AudioTrackMap[] = [];
  /**
   * Two hours, or 7,200,000 ms. It is read when a source is opened, so change it before that.
   */
  durationMs = 2 * 60 * 60_000;
  /**
   * Moves when a source is opened and on `seekTo`; `play` does not advance it.
   */
  positionMs = 0;
  /** What becomes of the sources that it is given. */
  fate: "ready" | "fails" | "never" = "ready";
  readonly #listeners = new Map<number, StreamListener>();
  #lastId = 0;
  /**
   * The texture that was given a source last, not the one created last: after creating 1 and 2, a
   * source for 1 makes 1 the target of `tell`.
   */
  #textureId = 0;

  constructor(platform: LocalChannels) {
    // Builds a handler that notes its call. `note("setSpeed", "speed")` given a speed of 1.5 notes
    // "setSpeed 1.5"; without a name, the method stands alone.
    const note = (method: string, name?: string) => (args: Record<string, unknown>) => {
      this.calls.push(name ? `${method} ${args[name]}` : method);
      return null;
    };
    platform.addPageChannel(channelNames.player, {
      init: () => null,
      create: () => {
        // The first id is 1. The events are registered before the id is answered, so the page can
        // listen as soon as it knows it.
        const textureId = ++this.#lastId;
        platform.addPageEvents(videoEventsOf(textureId), (listener) => {
          this.#listeners.set(textureId, listener as StreamListener);
          return () => {};
        });
        return { textureId };
      },
      setDataSource: ({ textureId, dataSource }: { textureId: number; dataSource: DataSourceMap }) =>
        this.#open(textureId, dataSource),
      play: note("play"),
      pause: note("pause"),
      // Answered but not noted, like `setVolume`: a test will not find these in `calls`.
      setLooping: () => null,
      setVolume: () => null,
      setSpeed: note("setSpeed", "speed"),
      seekTo: ({ location }: { location: number }) => {
        this.calls.push(`seekTo ${location}`);
        this.positionMs = location;
        return null;
      },
      position: () => this.positionMs,
      absolutePosition: () => null,
      setTrackParameters: note("setTrackParameters", "height"),
      getAudioTracks: () => this.audioTracks,
      getSubtitleTracks: () => [],
      setAudioTrack: note("setAudioTrack", "index"),
      setSubtitleTrack: () => null,
      setSubtitleDelay: () => null,
      isPictureInPictureSupported: () => true,
      enablePictureInPicture: note("enablePictureInPicture"),
      retrySource: note("retrySource"),
      renewDataSource: () => "applied",
      dispose: note("dispose"),
    } as never);
  }

  /** An event of the source that was opened last. */
  tell(event: string, fields: Readonly<Record<string, unknown>> = {}): void {
    // `fields` is spread last and may replace even the key, for an event of another source.
    this.#latest.data({ event, key: this.sources.at(-1)!.key, ...fields });
  }

  fail(message: string): void {
    this.#latest.error?.(new PlatformError("failed", message));
  }

  get #latest(): StreamListener {
    return this.#listeners.get(this.#textureId)!;
  }

  #open(textureId: number, source: DataSourceMap): null {
    this.calls.push(`setDataSource ${source.uri}`);
    this.sources.push(source);
    this.#textureId = textureId;
    this.positionMs = source.initialPosition ?? 0;
    // Sent in a microtask, so the page gets it after this handler has returned and not in the
    // middle of its own call. With "never", nothing follows.
    const ready = { event: "initialized", key: source.key, duration: this.durationMs, width: 16, height: 9 };
    if (this.fate === "ready") queueMicrotask(() => this.#listeners.get(textureId)!.data(ready));
    else if (this.fate === "fails") queueMicrotask(() => this.fail("unplayable"));
    return null;
  }
}
