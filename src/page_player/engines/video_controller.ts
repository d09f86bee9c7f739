/*
 * Drives one engine player and publishes its state as a single signal. Setting a source starts a
 * new generation, waits for the player, hands the source over and then waits for the engine's
 * "initialized" event. Commands put the wanted state into the value and send it to the engine;
 * events of the engine come back into the same value. While it plays, an interval reads the
 * position. Source setup, seeks and ticks remember the generation they began in and stop when a
 * newer source or the disposal has come between.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { PlatformError } from "../../platform/index.ts";
import { SeekHold } from "../../player_kit/controls/seek/seek_hold.ts";
import type { TarvixNetworkBufferingConfiguration } from "../../player_kit/sources/buffering.ts";
import { errorText, log } from "../../shared/log.ts";
import { ChannelVideoPlatform } from "./channel_video_platform.ts";
import {
  type DataSource,
  dataSourceKey,
  type FileSourceOptions,
  fileSource,
  type NetworkSourceOptions,
  networkSource,
} from "./engine_source.ts";
import type { VideoEvent } from "./video_event.ts";
import type { VideoPlatform } from "./video_platform.ts";
import { changeOfValue, freshVideoValue, type VideoValue } from "./video_value.ts";

const tickMs = 500;
/** By then a seek has arrived, or its position is no longer kept in view. */
const seekRefreshMs = 5000;

/**
 * Shared by the controllers that are given no platform; #create compares its own platform with
 * this one to know whether init is due.
 */
let sharedPlatform: VideoPlatform | null = null;
let sharedInit: Promise<void> | null = null;

/** The platform of every controller that isn't given another. */
function sharedVideoPlatform(): VideoPlatform {
  sharedPlatform ??= new ChannelVideoPlatform();
  return sharedPlatform;
}

/**
 * Callers share one pending promise, so init isn't run twice side by side; after a failure the
 * next caller starts it anew.
 */
function initShared(): Promise<void> {
  sharedInit ??= sharedVideoPlatform()
    .init()
    .catch((error) => {
      sharedInit = null;
      throw error;
    });
  return sharedInit;
}

/** Drives one player of an engine. Times in milliseconds. */
export class VideoController {
  readonly bufferingConfiguration: TarvixNetworkBufferingConfiguration;
  readonly #platform: VideoPlatform;
  readonly #value = signal<VideoValue>(freshVideoValue);
  readonly #listeners = new Set<(event: VideoEvent) => void>();
  /** Null after a failure, so that the next source tries again. */
  #creation: Promise<number> | null = null;
  readonly #textureId = signal<number | null>(null);
  /**
   * Does nothing until #create subscribes, so dispose can call it in any case.
   */
  #stopEvents = () => {};
  #isDisposed = false;
  #generation = 0;
  /** Of the present source; null without one. */
  #key: string | null = null;
  /** Open from a new source until it is ready, fails or is overtaken. */
  #initialisation: PromiseWithResolvers<boolean> | null = null;
  #startPosition = 0;
  readonly #seekHold = new SeekHold();
  #ticking: ReturnType<typeof setInterval> | undefined;
  #seekRefresh: ReturnType<typeof setTimeout> | undefined;

  constructor(
    bufferingConfiguration: TarvixNetworkBufferingConfiguration,
    videoPlatform: VideoPlatform = sharedVideoPlatform(),
  ) {
    this.bufferingConfiguration = bufferingConfiguration;
    this.#platform = videoPlatform;
    // Whoever sets a source hears of a failure
    this.#created().catch(() => {});
  }

  get value(): ReadonlySignal<VideoValue> {
    return this.#value;
  }

  get isDisposed(): boolean {
    return this.#isDisposed;
  }

  /** Null until the player is there. */
  get textureId(): number | null {
    return this.#textureId.value;
  }

  get platform(): VideoPlatform {
    return this.#platform;
  }

  /** Hears every event that belongs to the present source. */
  onEvent(listener: (event: VideoEvent) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** True when the source is ready; false when another source or the end of the controller came first. */
  async setDataSource(source: DataSource): Promise<boolean> {
    if (this.#isDisposed) return false;
    // Has to come before the generation is read and the key is set, as it raises the one and
    // clears the other. A source still waiting gets false here.
    this.forgetSource();
    const generation = this.#generation;
    this.#key = dataSourceKey(source);
    this.#startPosition = source.liveStream ? 0 : (source.initialPosition ?? 0);
    const initialisation = Promise.withResolvers<boolean>();
    // An engine error can reject this promise while the platform is still taking the source and
    // nobody awaits it yet; without a handler that would be an unhandled rejection.
    initialisation.promise.catch(() => {});
    this.#initialisation = initialisation;
    try {
      const textureId = await this.#created();
      // Overtaken while the player was being made: the older source must not reach the engine any
      // more.
      if (generation !== this.#generation) return false;
      await this.#platform.setDataSource(textureId, source);
    } catch (error) {
      // A newer source may already have put its own promise here, which has to stay.
      if (this.#initialisation === initialisation) this.#initialisation = null;
      if (generation !== this.#generation) return false;
      this.#update({ errorDescription: describe(error) });
      throw error;
    }
    // The platform has only accepted the source; this settles with "initialized", an error or an
    // overtaking.
    return initialisation.promise;
  }

  /** Hears no more of the source so far; the player stays for the next one. */
  forgetSource(): void {
    this.#beginGeneration();
    // Without a key, events and errors that still arrive are dropped.
    this.#key = null;
    this.#value.value = { ...freshVideoValue, volume: this.#value.value.volume };
  }

  setFileDataSource(path: string, options?: FileSourceOptions): Promise<boolean> {
    return this.setDataSource(fileSource(path, options));
  }

  setNetworkDataSource(uri: string, options?: NetworkSourceOptions): Promise<boolean> {
    return this.setDataSource(networkSource(uri, options));
  }

  async play(): Promise<void> {
    // Set first because #applyPlaying reads it. A wish made while the source loads is applied
    // again at "initialized".
    this.#update({ isPlaying: true });
    await this.#applyPlaying();
  }

  async pause(): Promise<void> {
    this.#update({ isPlaying: false });
    await this.#applyPlaying();
  }

  /** `resume`: whether it plays afterwards; null keeps it as it is. Back from the end it plays on. */
  async seekTo(position: number, resume: boolean | null = null): Promise<void> {
    // No tick may report the old place during the seek; #applyPlaying starts the interval again if
    // it plays on.
    clearInterval(this.#ticking);
    const { duration, position: present, isPlaying } = this.#value.value;
    // With a duration of 60,000 and the position there, a seek to 0 plays even if `resume` is
    // false. With a duration of null or 0 this never holds.
    const isBackFromEnd = !!duration && present >= duration && position < duration;
    const shouldPlay = isBackFromEnd || (resume ?? isPlaying);
    if (this.#isDisposed || this.textureId === null) return;
    const generation = this.#generation;
    // Without a duration only the lower limit applies.
    const target = Math.max(0, duration ? Math.min(position, duration) : position);
    // The target is held and shown before the engine is asked, so the display jumps at once.
    this.#seekHold.begin(target);
    this.#update({ position: target });
    await this.#platform.seekTo(this.textureId, target);
    if (generation !== this.#generation) return;
    // A further seek replaces the timer, so the wait counts from the latest one.
    clearTimeout(this.#seekRefresh);
    this.#seekRefresh = setTimeout(() => this.#run(this.#refreshAfterSeek(generation)), seekRefreshMs);
    await (shouldPlay ? this.play() : this.pause());
  }

  /** Null once the controller has ended without a source. */
  async position(): Promise<number | null> {
    if (this.#isDisposed && this.#value.value.duration === null) return null;
    return this.textureId === null ? 0 : this.#platform.getPosition(this.textureId);
  }

  async absolutePosition(): Promise<Date | null> {
    if (this.#isDisposed && this.#value.value.duration === null) return null;
    return this.textureId === null ? null : this.#platform.getAbsolutePosition(this.textureId);
  }

  async setVolume(volume: number): Promise<void> {
    // 2 becomes 1 and -1 becomes 0. The value is kept even before there is a player, because
    // #create sends it then.
    this.#update({ volume: Math.min(1, Math.max(0, volume)) });
    await this.#send((textureId) => this.#platform.setVolume(textureId, this.#value.value.volume));
  }

  async setSpeed(speed: number): Promise<void> {
    const previous = this.#value.value.speed;
    this.#update({ speed });
    try {
      await this.#send((textureId) => this.#platform.setSpeed(textureId, speed));
    } catch (error) {
      this.#update({ speed: previous });
      throw error;
    }
  }

  /** Nothing is ever played in a loop. */
  async setLooping(): Promise<void> {
    await this.#send((textureId) => this.#platform.setLooping(textureId, false));
  }

  async setNativeSubtitleTrack(name: string | null, index: number): Promise<void> {
    // Otherwise the lines of the former track would stay until the next subtitle event.
    this.#update({ subtitleTexts: [], subtitleImages: [] });
    await this.#send((textureId) => this.#platform.setSubtitleTrack(textureId, name, index));
  }

  async dispose(): Promise<void> {
    if (this.#isDisposed) return;
    // Set before anything is awaited, so that a second call returns at once. From here #update
    // ignores changes, which is why the value is reset directly below.
    this.#isDisposed = true;
    this.#beginGeneration();
    // A player still being made has to be awaited, or it would outlive its controller. After a
    // failed creation there is no id and nothing to dispose.
    const textureId = await this.#creation?.catch(() => null);
    this.#value.value = freshVideoValue;
    this.#stopEvents();
    this.#listeners.clear();
    if (textureId != null) await this.#platform.dispose(textureId);
  }

  /** Asks the engine once its player is there. Null when the controller has ended. */
  async ask<T>(request: (platform: VideoPlatform, textureId: number) => Promise<T>): Promise<T | null> {
    if (this.#isDisposed) return null;
    const textureId = await this.#created();
    // The controller may have ended while the player was being made.
    return this.#isDisposed ? null : request(this.#platform, textureId);
  }

  /** Puts into the value what was found out elsewhere, such as a failure before the engine was asked. */
  report(change: Partial<VideoValue>): void {
    this.#update(change);
  }

  #created(): Promise<number> {
    this.#creation ??= this.#create().catch((error) => {
      this.#creation = null;
      throw error;
    });
    return this.#creation;
  }

  async #create(): Promise<number> {
    if (this.#platform === sharedPlatform) await initShared();
    const textureId = await this.#platform.create(this.bufferingConfiguration);
    if (textureId === null) throw new PlatformError("no_player", "The platform gave no player");
    // Has to precede the two commands below, since #send skips them while there is no id.
    this.#textureId.value = textureId;
    // The id is returned even so: dispose is waiting for it to end the player.
    if (this.#isDisposed) return textureId;
    await this.setLooping();
    await this.setVolume(this.#value.value.volume);
    if (this.#isDisposed) return textureId;
    // setDataSource awaits this creation, so listening has begun before the engine gets a source.
    this.#stopEvents = this.#platform.videoEventsFor(textureId, {
      event: (event) => this.#takeEvent(event),
      error: (error) => this.#takeError(error),
    });
    return textureId;
  }

  /** Ends all that belongs to the source so far. */
  #beginGeneration(): number {
    this.#initialisation?.resolve(false);
    this.#initialisation = null;
    this.#seekHold.end();
    clearInterval(this.#ticking);
    clearTimeout(this.#seekRefresh);
    return ++this.#generation;
  }

  #takeEvent(event: VideoEvent): void {
    // An event without a key is taken as one of the present source; another key marks late news of
    // an older one.
    if (this.#isDisposed || this.#key === null || (event.key !== null && event.key !== this.#key)) return;
    // The copy lets a listener add or remove listeners meanwhile. They hear the event before the
    // value changes.
    for (const listener of [...this.#listeners]) listener(event);
    // Comes before the switch, because #firstPosition and #complete read the duration it sets.
    this.#update(changeOfValue(event));
    switch (event.eventType) {
      case "initialized":
        // A seek made during loading wins over the start position. Once the source is ready, a
        // repeated "initialized" leaves the position alone.
        if (this.#initialisation) this.#update({ position: this.#value.value.position || this.#firstPosition() });
        this.#initialisation?.resolve(true);
        this.#initialisation = null;
        this.#run(this.#applyPlaying());
        break;
      case "completed":
        this.#complete();
        break;
      case "play":
        this.#run(this.play());
        break;
      case "pause":
        this.#run(this.pause());
        break;
      case "seek":
        this.#run(this.seekTo(event.position));
        break;
    }
  }

  /** One that doesn't play yet is never asked where it is. A film that ends before its place begins at its start. */
  #firstPosition(): number {
    const { duration } = this.#value.value;
    // With a duration of 50,000 a start at 60,000 becomes 0; with a duration of 0 the start
    // position stands.
    return duration && this.#startPosition >= duration ? 0 : this.#startPosition;
  }

  #complete(): void {
    const { duration } = this.#value.value;
    if (this.#initialisation || !duration) return;
    // Exactly the duration, by which seekTo later recognises a return from the end.
    this.#update({ position: duration, isPlaying: false });
    clearInterval(this.#ticking);
  }

  #takeError(error: unknown): void {
    if (this.#isDisposed || this.#key === null) return;
    this.#update({ errorDescription: describe(error) });
    clearInterval(this.#ticking);
    // Whoever waits for the source gets the error; after readiness only the value tells of it.
    this.#initialisation?.reject(error);
    this.#initialisation = null;
  }

  async #applyPlaying(): Promise<void> {
    const textureId = this.textureId;
    if (this.#isDisposed || textureId === null) return;
    clearInterval(this.#ticking);
    if (!this.#value.value.isPlaying) return this.#platform.pause(textureId);
    const generation = this.#generation;
    await this.#platform.play(textureId);
    // A pause or a new source may have come while the engine was starting.
    if (generation !== this.#generation || !this.#value.value.isPlaying) return;
    // Two overlapping plays can both get here; without this the first interval would run on with
    // no handle to stop it.
    clearInterval(this.#ticking);
    this.#ticking = setInterval(() => this.#run(this.#tick(generation)), tickMs);
  }

  async #tick(generation: number): Promise<void> {
    const [position, absolutePosition] = await Promise.all([this.position(), this.absolutePosition()]);
    if (generation !== this.#generation || position === null) return;
    const shown = this.#seekHold.shownFor(position);
    // While the target is held, the engine's wall-clock time belongs to another place and is left
    // out.
    if (shown !== position) this.#update({ position: shown });
    else this.#update({ position, absolutePosition: absolutePosition ?? this.#value.value.absolutePosition });
  }

  /**
   * Runs after a seek even when paused, when no tick would bring in the position that the engine
   * really reached.
   */
  async #refreshAfterSeek(generation: number): Promise<void> {
    const position = await this.position();
    if (generation !== this.#generation || position === null) return;
    this.#seekHold.end();
    this.#update({ position });
  }

  /**
   * Without a player, or after the end, the command is dropped and not kept for later.
   */
  async #send(action: (textureId: number) => Promise<void>): Promise<void> {
    if (this.textureId !== null && !this.#isDisposed) await action(this.textureId);
  }

  /** Work that nobody waits for. */
  #run(work: Promise<void>): void {
    work.catch((error) => log(`The player did not do what was asked: ${errorText(error)}`));
  }

  #update(change: Partial<VideoValue>): void {
    // A new object each time, since the signal compares by identity and wouldn't notice a change
    // inside the old one.
    if (!this.#isDisposed) this.#value.value = { ...this.#value.value, ...change };
  }
}

function describe(error: unknown): string {
  if (!(error instanceof PlatformError)) return errorText(error);
  // Without a message the details are used, and without those the code.
  return error.message || String(error.details ?? error.code);
}
