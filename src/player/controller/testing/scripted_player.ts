/*
 * Stands in for the platform's player on the page channel, so that tests can run the real
 * controller against it. Calls from the controller land in `calls` and `sources`, while the
 * settable fields supply what the getters answer. Opening a source queues its outcome according to
 * `fates`; a test can also send events itself with `tell` and `fail`. Both need a listener, and
 * `tell` needs an opened source too.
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
  durationMs = 2 * 60 * 60_000;
  positionMs = 0;
  /** What happens to a source that contains one of these words. */
  readonly fates = new Map<string, "neverReady" | "fails">();
  /**
   * Replaced whenever a newer texture's events are listened to, so events reach the latest
   * listener.
   */
  #listener: StreamListener | null = null;
  #lastId = 0;

  constructor(platform: LocalChannels) {
    // Builds a handler that records its call: `note("setSpeed", "speed")` given `{ speed: 1.5 }`
    // adds "setSpeed 1.5". Without a name the method stands alone.
    const note = (method: string, name?: string) => (args: Record<string, unknown>) => {
      this.calls.push(name ? `${method} ${args[name]}` : method);
      return null;
    };
    platform.addPageChannel(channelNames.player, {
      init: () => null,
      create: () => {
        const textureId = ++this.#lastId;
        platform.addPageEvents(videoEventsOf(textureId), (listener) => {
          this.#listener = listener as StreamListener;
          return () => {};
        });
        return { textureId };
      },
      setDataSource: ({ dataSource }: { dataSource: DataSourceMap }) => this.#open(dataSource),
      play: note("play"),
      pause: note("pause"),
      setLooping: () => null,
      setVolume: () => null,
      setSpeed: note("setSpeed", "speed"),
      seekTo: ({ location }: { location: number }) => {
        this.calls.push(`seekTo ${location}`);
        // Moves at once and without limits, so the next `position` call answers the place asked
        // for.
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

  /** An event of the present source. */
  tell(event: string, fields: Readonly<Record<string, unknown>> = {}): void {
    // The key is that of the newest source. `fields` is spread last, so a test can override even
    // the key.
    this.#listener!.data({ event, key: this.sources.at(-1)!.key, ...fields });
  }

  fail(message: string): void {
    this.#listener!.error?.(new PlatformError("failed", message));
  }

  #open(source: DataSourceMap): null {
    this.calls.push(`setDataSource ${source.uri}`);
    this.sources.push(source);
    this.positionMs = source.initialPosition ?? 0;
    // The first matching word in insertion order decides; no match leaves `fate` undefined, which
    // means success.
    const fate = [...this.fates].find(([word]) => source.uri!.includes(word))?.[1];
    // Queued as a microtask so that this method returns before the listener hears anything.
    // "neverReady" matches neither branch, so no event follows.
    if (fate === "fails") queueMicrotask(() => this.fail("unplayable"));
    else if (!fate) queueMicrotask(() => this.tell("initialized", { duration: this.durationMs, width: 16, height: 9 }));
    return null;
  }
}
