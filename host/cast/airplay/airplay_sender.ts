/*
 * Holds a session with one receiver, starts films on it and turns its answers into reports. After
 * connect, #begin opens the connection, checks who answers, pairs, seals and begins the session in
 * the background, then starts a timer by which #ask polls every second. Loading and steering go
 * through #ready, which throws while there is no session. #target, #session and #film are the
 * shared state; #begin and #ask keep the object they started with and compare it after waiting, so
 * that late answers about a former receiver or film are dropped.
 */
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { errorText } from "../../../src/shared/log.ts";
import { CastRefused, refusalOf } from "../cast_refusal.ts";
import type { ProducedVideos } from "../video_producer/video_producer.ts";
import { usualPort } from "./airplay_receivers.ts";
import { ControlConnection } from "./control_connection.ts";
import { KnownReceivers } from "./known_receivers.ts";
import { type ReceiverPlayback, ReceiverSession } from "./receiver_session.ts";
import { pairTransiently } from "./transient_pairing.ts";

interface AirPlayTarget {
  readonly id: string;
  readonly address: string;
  readonly port: number;
}

interface AirPlayLoad {
  readonly url: string;
  /** The film made for the receiver; null: it reads `url`. */
  readonly producerPort: number | null;
  readonly positionMs: number;
  readonly durationMs: number | null;
  readonly volume: number;
}

interface AirPlaySenderOptions {
  readonly videos: ProducedVideos;
  /** Keeps what is streamed at this address, until the answered function is called. */
  holdStream(url: string): () => void;
  /** Fields of a session event. */
  onReport(report: JsonObject): void;
  log(line: string): void;
}

const askEveryMs = 1000;
const startsWithinMs = 30_000;
/** A film that goes away this near its end has ended. */
const endMs = 3000;

interface Film {
  readonly load: AirPlayLoad;
  readonly begunAt: number;
  /**
   * Null until the receiver has told a position once. This tells a film that hasn't begun from one
   * that has gone away.
   */
  last: ReceiverPlayback | null;
}

/** Plays films on one AirPlay receiver at a time. */
export class AirPlaySender {
  readonly #options: AirPlaySenderOptions;
  /**
   * Outlives the single connection, so that a reconnect can compare the receiver's key with the
   * one met before.
   */
  readonly known = new KnownReceivers();
  #target: AirPlayTarget | null = null;
  #generationId = 0;
  #session: ReceiverSession | null = null;
  #film: Film | null = null;
  /**
   * Lets go of the stream of the latest load. It does nothing while none is held, so it can be
   * called without a check.
   */
  #letGoOfStream = () => {};
  #questions: NodeJS.Timeout | null = null;
  #volume = 1;

  constructor(options: AirPlaySenderOptions) {
    this.#options = options;
  }

  /** The outcome is reported. `isReconnect`: it has to be the receiver that it was. */
  connect(target: AirPlayTarget, generationId: number, isReconnect: boolean): void {
    // Has to come first: it sets #target to null, and #begin gives up when #target isn't the
    // object it was given.
    this.leave();
    this.#generationId = generationId;
    this.#target = target;
    void this.#begin(target, isReconnect);
  }

  /** Another page takes over, whose numbers begin anew. */
  adopt(): void {
    this.#generationId = 0;
    if (!this.#session || !this.#target) return;
    const { last = null } = this.#film ?? {};
    // A film without an answer so far is loading; after that the last known rate decides.
    const playback = !this.#film ? "idle" : !last ? "loading" : last.rate > 0 ? "playing" : "paused";
    this.#report(playback, last?.positionMs ?? 0, { deviceId: this.#target.id });
  }

  async load(load: AirPlayLoad): Promise<void> {
    const session = this.#ready();
    const { videos } = this.#options;
    const url =
      load.producerPort === null ? load.url : await videos.addressFor(load.producerPort, this.#target!.address);
    if (url === null) throw new CastRefused("loadFailed", "The video for the receiver is gone.");
    const film: Film = { load, begunAt: Date.now(), last: null };
    this.#film = film;
    const letGo = this.#letGoOfStream;
    // The new hold is taken before the old one is let go, so loading the same address again leaves
    // no gap in which nobody holds it.
    this.#letGoOfStream = this.#options.holdStream(load.url);
    letGo();
    this.#report("loading", load.positionMs);
    try {
      await session.play(url, load.positionMs);
    } catch (error) {
      // While play was waited for, another load may have put its own film here, which must stay.
      if (this.#film === film) this.#dropFilm();
      throw error;
    }
    // Untouched, it stays as the receiver has it
    if (load.volume !== this.#volume) await this.setVolume(load.volume).catch(() => {});
  }

  async setRate(rate: 0 | 1): Promise<void> {
    await this.#ready().setRate(rate);
    // Asks at once, so that the new state is reported without waiting for the next tick.
    await this.#ask();
  }

  async seek(positionMs: number): Promise<void> {
    await this.#ready().seek(positionMs);
  }

  async setVolume(level: number): Promise<void> {
    await this.#ready().setVolume(level);
    // Remembered only after the receiver took it, so a refused level never shows up in the
    // reports.
    this.#volume = level;
  }

  /** Ends what plays, and leaves the receiver. */
  async stop(): Promise<void> {
    const session = this.#session;
    const film = this.#film;
    // Dropped before the receiver is told to stop: an #ask still under way then finds another film
    // than its own and reports nothing about the end.
    this.#dropFilm();
    if (film) await session?.stop().catch(() => {});
    this.leave();
  }

  /**
   * Can be called at any time, also twice or with nothing connected. It reports nothing itself;
   * callers do that where it is needed.
   */
  leave(): void {
    if (this.#questions) clearInterval(this.#questions);
    this.#session?.close();
    this.#session = null;
    this.#dropFilm();
    this.#target = null;
    this.#letGoOfStream();
    this.#letGoOfStream = () => {};
  }

  #dropFilm(): void {
    const port = this.#film?.load.producerPort ?? null;
    this.#film = null;
    if (port !== null) void this.#options.videos.end(port);
  }

  async #begin(target: AirPlayTarget, isReconnect: boolean): Promise<void> {
    let control: ControlConnection | null = null;
    // Compares the object and not the id, so a second connect with a new target for the same
    // receiver also ends the first attempt.
    const isWanted = () => this.#target === target;
    try {
      control = await ControlConnection.open(target.address, target.port || usualPort);
      await this.known.meet(control, target.id, isReconnect);
      const sessionKey = await pairTransiently(control);
      // The questions up to here go unsealed, since the pairing is what yields the key. The
      // session's own requests follow sealed.
      control.seal(sessionKey);
      const session = await ReceiverSession.begin(control, target.address, sessionKey);
      // A receiver that doesn't tell its volume counts as being at 1, so a load that wants 1 then
      // sends no volume.
      const volume = await session.volume().catch(() => null);
      // The session isn't stored yet, so a leave in the meantime couldn't close it.
      if (!isWanted()) return session.close();
      this.#volume = volume ?? 1;
      this.#session = session;
      // A leave has cleared #target by then, so a connection closed from this side isn't reported
      // as lost.
      control.onLost = () => isWanted() && this.#lose("connectionLost", new Error("The receiver went away."));
      this.#questions = setInterval(() => void this.#ask(), askEveryMs);
      this.#report("idle", 0);
    } catch (error) {
      control?.close();
      if (isWanted()) this.#lose("connectionFailed", error);
    }
  }

  /** Asks how the film goes. */
  async #ask(): Promise<void> {
    const [session, film] = [this.#session, this.#film];
    // Between films the session is only kept alive. A failure is passed over here, as a closed
    // connection is told by onLost.
    if (!film) return session?.keepAlive().catch(() => {});
    if (!session) return;
    try {
      await session.keepAlive();
      const now = await session.playback();
      // An answer on the film before says nothing of this one.
      if (this.#film !== film) return;
      if (now) {
        film.last = now;
        this.#report(now.isWaiting ? "buffering" : now.rate > 0 ? "playing" : "paused", now.positionMs);
      } else if (film.last) {
        this.#dropFilm();
        const { positionMs, durationMs } = film.last;
        // Last seen at 118000 of 120000 ms, 2000 ms were left, which is under 3000: "ended". Last
        // seen at 60000 it is "idle", as if stopped at the receiver.
        this.#report(durationMs - positionMs < endMs ? "ended" : "idle", positionMs);
      } else if (Date.now() - film.begunAt > startsWithinMs) {
        // No answer is normal while the film is being fetched, but not for over 30 seconds. Thrown
        // inside the try, it is reported like a failed question.
        throw new CastRefused("loadFailed", "The receiver did not begin to play.");
      }
    } catch (error) {
      if (this.#film !== film || !this.#session) return;
      this.#dropFilm();
      const { errorCode, message } = refusalOf(error, "loadFailed");
      this.#report("failed", film.last?.positionMs ?? 0, { error: { code: errorCode, message } });
    }
  }

  #ready(): ReceiverSession {
    if (this.#session) return this.#session;
    throw new CastRefused("connectionLost", "The receiver is not connected.", true);
  }

  /**
   * Tears everything down before it reports, so whoever hears of the failure finds no session
   * left. The generation survives leave and still names the connect that failed. Errors other than
   * CastRefused are told as retryable.
   */
  #lose(errorCode: string, error: unknown): void {
    this.#options.log(`AirPlay: ${errorText(error)}`);
    const refusal = refusalOf(error, errorCode);
    this.leave();
    this.#options.onReport({
      generationId: this.#generationId,
      connection: "failed",
      playback: "idle",
      error: { code: refusal.errorCode, message: refusal.message },
      retryable: !(error instanceof CastRefused) || error.retryable,
    });
  }

  #report(playback: string, positionMs: number, more: JsonObject = {}): void {
    // The length given with the load goes before the one the receiver tells. Without either, or at
    // 0, the field is left out of the report.
    const durationMs = this.#film?.load.durationMs ?? this.#film?.last?.durationMs;
    this.#options.onReport({
      generationId: this.#generationId,
      connection: "connected",
      playback,
      positionMs,
      ...(durationMs && { durationMs }),
      volume: this.#volume,
      canSeek: true,
      ...more,
    });
  }
}
