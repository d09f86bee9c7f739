/*
 * Passes commands to a native player over a method channel and turns its events into one
 * observable value. The player belongs to a view: until one is attached, a medium is only
 * remembered, and other commands fail. When the view changes, the old player is disposed of and
 * its position is stored in the medium, so the next one starts there. Requests run through a
 * single helper that checks the state and translates platform errors. After dispose the controller
 * can't be used again.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { channelNames, type MethodChannel, PlatformError, platform } from "../../../platform/index.ts";
import { type VlcVideoFit, vlcEventsOf } from "../../../shared/channels/vlc_player.ts";
import { errorText } from "../../../shared/log.ts";
import { readVlcMediaInfo, readVlcTracks, type VlcMediaInfo, type VlcTrack } from "./vlc_media_info.ts";
import { type VlcMediaSource, vlcSourceToMap } from "./vlc_media_source.ts";
import { idleVlcValue, type VlcPlaybackValue, type VlcPlayerError, valueAfter } from "./vlc_value.ts";

type VlcChannel = MethodChannel<typeof channelNames.vlcPlayer>;

/** The engine refused what it was asked. */
class VlcPlayerException extends Error {
  override readonly name = "VlcPlayerException";
  readonly error: VlcPlayerError;

  constructor(error: VlcPlayerError) {
    // An empty message is replaced by the code, so that the log says something.
    super(error.message || error.code);
    this.error = error;
  }
}

/** Drives one player of the engine, which exists as long as the view that it is attached to. Times in milliseconds. */
export class VlcController {
  readonly engineOptions: readonly string[];
  readonly #value = signal(idleVlcValue);
  /**
   * Null means detached. The requests to the player take their view id from here.
   */
  #viewId: number | null = null;
  /** What plays, or is to play as soon as there is a view. */
  #medium: VlcMediaSource | null = null;
  #stopEvents = () => {};
  #isDisposed = false;

  constructor(engineOptions: readonly string[]) {
    this.engineOptions = engineOptions;
  }

  get value(): ReadonlySignal<VlcPlaybackValue> {
    return this.#value;
  }

  get isAttached(): boolean {
    return this.#viewId !== null;
  }

  /** Plays it from its start on. Without a view this is done as soon as there is one. */
  async openMedia(source: VlcMediaSource): Promise<void> {
    this.#checkDisposed();
    if (source.uri === "") throw wrongArgument("uri", "Must be non-empty.");
    if (source.startPosition < 0) throw wrongArgument("startPosition", "Must be non-negative.");
    // Put back if the engine refuses the new medium, so that a later view doesn't open the refused
    // one.
    const before = this.#medium;
    this.#medium = source;
    try {
      if (this.isAttached) await this.#sendMedium();
    } catch (error) {
      this.#medium = before;
      throw error;
    }
  }

  /** The player of a new view takes over the medium, where it is. Fails once the controller is disposed. */
  async attachView(viewId: number): Promise<void> {
    // Attaching the same view twice must not open its medium again.
    if (viewId === this.#viewId) return;
    if (this.isAttached) await this.detachView();
    // Checked after the wait above, during which the controller may have been disposed. The player
    // of the new view is then disposed of here, before the call fails.
    if (this.#isDisposed) {
      await disposePlayer(viewId);
      this.#checkDisposed();
    }
    // Has to be set before the medium is sent, since #ask refuses to work without a view.
    this.#viewId = viewId;
    // Listening starts before the medium is sent, so that the events of its opening aren't missed.
    this.#stopEvents = platform()
      .events(vlcEventsOf(viewId))
      .listen({
        data: (event) => {
          // Each event is applied to the value before it. peek reads that value without
          // subscribing to it.
          this.#value.value = valueAfter(this.#value.peek(), event);
        },
        error: (error) => this.#fail(error),
      });
    // Nobody waits for the view, so a failure shows in the value
    if (this.#medium) await this.#sendMedium().catch((error) => this.#fail(error));
  }

  async detachView(): Promise<void> {
    const viewId = this.#viewId;
    if (viewId === null) return;
    // Cleared before the wait below, so a second call returns at once and no command reaches a
    // player that is going away.
    this.#viewId = null;
    this.#stopEvents();
    const { position, isReady, isLive } = this.#value.peek();
    // A film left at 754000 ms starts there in the next view. A live stream, or a film that wasn't
    // ready, keeps the start position it was opened with, as its current position says nothing
    // useful.
    if (this.#medium && isReady && !isLive) this.#medium = { ...this.#medium, startPosition: position };
    await disposePlayer(viewId);
  }

  async dispose(): Promise<void> {
    // Set first, so that commands given while the player is being disposed of are refused. With
    // the medium gone, detachView has no position to store.
    this.#isDisposed = true;
    this.#medium = null;
    await this.detachView();
  }

  /**
   * As #ask is async, a missing view or a disposed controller shows as a rejected promise, not as
   * an exception at the call.
   */
  play = () => this.#ask((channel, viewId) => channel.invoke("play", { viewId }));
  pause = () => this.#ask((channel, viewId) => channel.invoke("pause", { viewId }));
  stop = () => this.#ask((channel, viewId) => channel.invoke("stop", { viewId }));

  async seekTo(position: number): Promise<void> {
    if (position < 0) throw wrongArgument("position", "Must be non-negative.");
    await this.#ask((channel, viewId) => channel.invoke("seekTo", { viewId, position: Math.trunc(position) }));
  }

  /** Per cent, up to 200. */
  async setVolume(percent: number): Promise<void> {
    // 12.5 becomes 13, 250 becomes 200 and -5 becomes 0. Volumes out of range are corrected, not
    // refused.
    const volume = Math.min(200, Math.max(0, Math.round(percent)));
    await this.#ask((channel, viewId) => channel.invoke("setVolume", { viewId, volume }));
  }

  async setPlaybackSpeed(speed: number): Promise<void> {
    // Put as a negation so that NaN is refused too: each comparison with it is false.
    if (!(speed > 0 && speed < Number.POSITIVE_INFINITY)) {
      throw wrongArgument("speed", "Must be finite and greater than zero.");
    }
    await this.#ask((channel, viewId) => channel.invoke("setPlaybackSpeed", { viewId, speed }));
  }

  async setAudioTrack(id: number): Promise<void> {
    // Ids below 0 mark tracks that can't be chosen, so they are stopped before they reach the
    // engine.
    if (id < 0) throw wrongArgument("id", "Must be non-negative.");
    await this.#ask((channel, viewId) => channel.invoke("setAudioTrack", { viewId, id }));
  }

  async setSubtitleTrack(id: number): Promise<void> {
    if (id < 0) throw wrongArgument("id", "Must be non-negative.");
    await this.#ask((channel, viewId) => channel.invoke("setSubtitleTrack", { viewId, id }));
  }

  disableSubtitle = () => this.#ask((channel, viewId) => channel.invoke("disableSubtitle", { viewId }));

  /** -1: the engine chooses. */
  selectVideoTrack = (id: number) => this.#ask((channel, viewId) => channel.invoke("selectVideoTrack", { viewId, id }));

  /**
   * The channel takes the delay in microseconds: 250 ms is sent as 250000. Negative values are let
   * through.
   */
  setSubtitleDelay = (delayMs: number) =>
    this.#ask((channel, viewId) => channel.invoke("setSubtitleDelay", { viewId, delay: Math.round(delayMs * 1000) }));

  setFit = (fit: VlcVideoFit) => this.#ask((channel, viewId) => channel.invoke("setFit", { viewId, fit }));

  getAudioTracks = (): Promise<VlcTrack[]> =>
    this.#ask(async (channel, viewId) => readVlcTracks(await channel.invoke("getAudioTracks", { viewId })));
  getSubtitleTracks = (): Promise<VlcTrack[]> =>
    this.#ask(async (channel, viewId) => readVlcTracks(await channel.invoke("getSubtitleTracks", { viewId })));
  getMediaInfo = (): Promise<VlcMediaInfo> =>
    this.#ask(async (channel, viewId) => readVlcMediaInfo(await channel.invoke("getMediaInfo", { viewId })));

  /**
   * Needs a medium; both callers make sure of one before. The view id is added by #ask, so the
   * same medium can be sent to any view.
   */
  #sendMedium(): Promise<void> {
    const source = vlcSourceToMap(this.#medium!);
    return this.#ask((channel, viewId) => channel.invoke("setSource", { viewId, ...source }));
  }

  async #ask<T>(request: (channel: VlcChannel, viewId: number) => Promise<T>): Promise<T> {
    this.#checkDisposed();
    if (this.#viewId === null) throw new Error("The controller is not attached to a VlcPlayer.");
    try {
      return await request(vlcChannel(), this.#viewId);
    } catch (error) {
      // Only errors of the platform are wrapped. Others, such as a failure while reading the
      // answer, go on unchanged.
      throw error instanceof PlatformError ? new VlcPlayerException(playerError(error)) : error;
    }
  }

  #fail(error: unknown): void {
    // A late failure must not change the value after the end.
    if (this.#isDisposed) return;
    // Position and the other fields stay as they were; only state and error change.
    this.#value.value = { ...this.#value.peek(), state: "error", error: playerError(error) };
  }

  #checkDisposed(): void {
    if (this.#isDisposed) throw new Error("The controller has been disposed.");
  }
}

function playerError(error: unknown): VlcPlayerError {
  // Unwrapped first: it isn't a PlatformError, so the next check would report a refused medium as
  // an event channel error.
  if (error instanceof VlcPlayerException) return error.error;
  if (!(error instanceof PlatformError)) {
    return { code: "event_channel_error", message: errorText(error), details: null };
  }
  const { code, message, details } = error;
  return { code, message, details };
}

function vlcChannel(): VlcChannel {
  return platform().channel(channelNames.vlcPlayer);
}

/** Also one that is gone already. */
async function disposePlayer(viewId: number): Promise<void> {
  // Goes to the channel directly, because #ask would refuse: by now the view id is cleared or the
  // controller disposed. A failure is dropped, so detaching and disposing go on.
  await vlcChannel()
    .invoke("dispose", { viewId })
    .catch(() => {});
}

/**
 * Only builds the error, as in "uri: Must be non-empty."; the caller throws it.
 */
function wrongArgument(name: string, rule: string): RangeError {
  return new RangeError(`${name}: ${rule}`);
}
