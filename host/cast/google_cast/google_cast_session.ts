/*
 * Keeps one receiver's connection from its opening to its end. `connect` opens it, launches the
 * player and enters the player's channel; then films and commands go out, and incoming messages
 * pass through `#take`, which updates the media and volume fields. `report` builds its report from
 * such fields, so a change has to be stored before it is told. The state goes from connecting to
 * connected, to reconnecting and back, and may end as disconnected or failed. `#finish` is final:
 * a session that has ended can't be connected again.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { CastLoad, CastSessionReport } from "../../../src/shared/channels/cast.ts";
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { objectOrEmpty } from "../../../src/shared/json/value_or_default.ts";
import { errorText } from "../../../src/shared/log.ts";
import { CastRefused } from "../cast_refusal.ts";
import { loadRequest } from "./load_request.ts";
import { type MediaStatus, readMediaStatus } from "./media_status.ts";
import { type Application, accepted, readApplication } from "./receiver_answers.ts";
import {
  namespaces,
  platformReceiver,
  type ReceiverAddress,
  ReceiverConnection,
  SilentReceiverError,
  StrangeReceiverError,
} from "./receiver_connection.ts";

interface SessionReceiver {
  readonly id: string;
  readonly name: string;
  /** Where it is at present. */
  address(): ReceiverAddress;
}

interface SessionOptions {
  readonly receiver: SessionReceiver;
  /** The key that the receiver showed a short while ago; null: any will do. */
  readonly knownKey: string | null;
  readonly generationId: number;
  onReport(report: CastSessionReport): void;
  log(line: string): void;
}

/**
 * `taken` settles the promise that `load` gave out. `isTaken` says that a media status has come
 * for it; an accepted answer alone doesn't set it.
 */
interface Load {
  requestId: number;
  readonly taken: PromiseWithResolvers<void>;
  isTaken: boolean;
}

/** The receiver's own player, which every receiver has. */
const playerApplication = "CC1AD845";
const launchWithinMs = 20_000;
const betweenQuestionsMs = 500;
const loadWithinMs = 45_000;
const reportEveryMs = 1000;
const askEveryMs = 10_000;
const reconnectWithinMs = 30_000;
const longestPauseMs = 5000;
const couldNotPlay = "The receiver could not play the media.";
/**
 * `#takeMediaStatus` recognises this very object by identity, so it must be stored as it is and
 * not copied. Its id belongs to no film, so a film told after a failed load isn't taken for
 * somebody else's.
 */
const failedMedia: MediaStatus = {
  mediaSessionId: -1,
  playback: "failed",
  position: 0,
  rate: 0,
  duration: null,
  canSeek: false,
};

/** One receiver from connecting to leaving it. What it does is told by reports. */
export class GoogleCastSession {
  readonly receiver: SessionReceiver;
  readonly #options: SessionOptions;
  readonly #ended = new AbortController();
  #connection: ReceiverConnection | null = null;
  /**
   * Set by the first connection and demanded of the later ones, so a reconnect doesn't end up at
   * another device.
   */
  #key: string | null;
  #application: Application | null = null;
  /** Name of a `CastConnectionState`. */
  #state = "connecting";
  #media: MediaStatus | null = null;
  #mediaAt = 0;
  /** The film before the one that is being loaded: what is still said of it doesn't count. */
  #replaced: number | null = null;
  #load: Load | null = null;
  #volume = 1;
  #muted = false;
  generationId: number;

  constructor(options: SessionOptions) {
    this.#options = options;
    this.receiver = options.receiver;
    this.generationId = options.generationId;
    this.#key = options.knownKey;
  }

  get hasEnded(): boolean {
    return this.#ended.signal.aborted;
  }

  get isConnected(): boolean {
    return this.#state === "connected";
  }

  /**
   * `#fail` and `#end` report before `#finish` aborts, when `hasEnded` is still false. Judging by
   * the state lets that last report say idle rather than loading.
   */
  get #isOver(): boolean {
    return this.#state === "disconnected" || this.#state === "failed";
  }

  /** Null before the first connection. */
  get key(): string | null {
    return this.#key;
  }

  /** Another page takes over, whose numbers begin anew. */
  adopt(): void {
    this.generationId = 0;
    if (this.#load) this.#load.requestId = 0;
  }

  /** Ends when the receiver is ready for films, or has failed; both are reported. */
  async connect(): Promise<void> {
    try {
      const connection = await this.#open();
      await this.#enter(connection, await launchPlayer(connection));
      this.#startClock();
    } catch (error) {
      if (!this.hasEnded) this.#fail("connectionFailed", error);
    }
  }

  /**
   * Settles with whichever comes first: the receiver's answer, a media status of the new film, or
   * a rejection by another load or the end of the session. If film 1 plays, loading a second sets
   * `#replaced` to 1 and `#media` to null, so reports say loading until a status with another id
   * comes.
   */
  async load(load: CastLoad): Promise<void> {
    const { connection, application } = this.#ready();
    const taken = Promise.withResolvers<void>();
    this.#load?.taken.reject(new CastRefused("cancelled", "Another film was loaded."));
    const current = { requestId: load.requestId, taken, isTaken: false };
    this.#load = current;
    // If two loads follow each other before a status comes, `#media` is null at the second and the
    // older id stays.
    this.#replaced = this.#media?.mediaSessionId ?? this.#replaced;
    this.#media = null;
    void this.#awaitLoad(
      connection.request(application.transportId, namespaces.media, loadRequest(load), loadWithinMs),
      current,
    );
    await taken.promise;
  }

  async play(): Promise<void> {
    await this.#command({ type: "PLAY" });
  }

  async pause(): Promise<void> {
    await this.#command({ type: "PAUSE" });
  }

  async seek(positionMs: number): Promise<void> {
    await this.#command({ type: "SEEK", currentTime: positionMs / 1000 });
  }

  async setVolume(level: number): Promise<void> {
    const { connection } = this.#ready();
    await accepted(
      connection.request(platformReceiver, namespaces.receiver, { type: "SET_VOLUME", volume: { level } }),
    );
  }

  /** Ends what the receiver plays, and leaves it. */
  async stop(): Promise<void> {
    // Copied first, because `#finish` clears both. Finishing before the STOP makes `#take` ignore
    // what the receiver says about it, so no disconnected report is sent.
    const [connection, application] = [this.#connection, this.#application];
    this.#finish();
    try {
      if (connection && application) {
        const { sessionId } = application;
        await accepted(connection.request(platformReceiver, namespaces.receiver, { type: "STOP", sessionId }));
      }
    } finally {
      connection?.close();
    }
  }

  /**
   * Sends no STOP, so the player is only told that this sender goes. The CLOSE has to be sent
   * before `#finish` clears the application.
   */
  leave(): void {
    const connection = this.#connection;
    if (connection && this.#application) {
      connection.send(this.#application.transportId, namespaces.connection, { type: "CLOSE" });
    }
    this.#finish();
    connection?.close();
  }

  report(failure: { errorCode?: string; message?: string; retryable?: boolean } = {}): void {
    const { id, name } = this.receiver;
    const media = this.#media;
    this.#options.onReport({
      generationId: this.generationId,
      requestId: this.#load?.requestId ?? 0,
      deviceId: id,
      deviceName: name,
      deviceAddress: this.receiver.address().address,
      connection: this.#state,
      playback: media?.playback ?? (this.#load && !this.#isOver ? "loading" : "idle"),
      ...(this.#application && { sessionId: this.#application.sessionId }),
      positionMs: this.#position(),
      ...(media?.duration && { durationMs: media.duration }),
      volume: this.#volume,
      muted: this.#muted,
      canSeek: media?.canSeek ?? false,
      ...failure,
    });
  }

  async #open(): Promise<ReceiverConnection> {
    const connection = await ReceiverConnection.open({
      ...this.receiver.address(),
      expectedKey: this.#key,
      onMessage: (source, namespace, data) => this.#take(source, namespace, data),
      onLost: () => void this.#reconnect(),
    });
    // The session may have been left during the wait. `leave` and `stop` couldn't close this
    // connection, as it wasn't stored yet.
    if (this.hasEnded) {
      connection.close();
      throw new SilentReceiverError();
    }
    this.#key = connection.key;
    this.#connection = connection;
    return connection;
  }

  async #enter(connection: ReceiverConnection, application: Application): Promise<void> {
    this.#application = application;
    connection.send(application.transportId, namespaces.connection, { type: "CONNECT" });
    const question = connection.request(application.transportId, namespaces.media, { type: "GET_STATUS" });
    await question.catch((error) => {
      // Some players say nothing before they have a film
      if (!connection.isOpen) throw error;
    });
    if (this.hasEnded) return;
    // Media statuses taken before this line are stored without a report, so the first connected
    // report already has them.
    this.#state = "connected";
    this.report();
  }

  async #reconnect(): Promise<void> {
    this.#connection = null;
    // A loss while connecting is left to `connect` to report, and one while reconnecting to the
    // loop that already runs.
    if (this.hasEnded || this.#state !== "connected") return;
    this.#state = "reconnecting";
    this.report();
    const until = Date.now() + reconnectWithinMs;
    // The first attempt comes at once, the next after pauses of 250, 500, 1000, 2000 and 4000 ms,
    // then of 5 seconds. The limit is checked after a failed attempt, so the last one may end
    // later than 30 seconds.
    for (let pauseMs = 250; !this.hasEnded; pauseMs = Math.min(longestPauseMs, pauseMs * 2)) {
      try {
        const connection = await this.#open();
        const status = await connection.request(platformReceiver, namespaces.receiver, { type: "GET_STATUS" });
        const before = this.#application?.sessionId;
        const application = readApplication(status, ({ sessionId }) => sessionId === before);
        if (application) await this.#enter(connection, application);
        else this.#end();
        return;
      } catch (error) {
        if (this.hasEnded) return;
        this.#closeConnection();
        if (error instanceof StrangeReceiverError || Date.now() > until) {
          this.#fail("connectionLost", error);
          return;
        }
        await wait(pauseMs);
      }
    }
  }

  /**
   * The device's own status counts whatever its source; the rest must come from the player that
   * this session entered.
   */
  #take(source: string, namespace: string, data: JsonObject): void {
    if (this.hasEnded) return;
    if (namespace === namespaces.receiver && data.type === "RECEIVER_STATUS") this.#takeReceiverStatus(data);
    else if (source !== this.#application?.transportId) return;
    else if (namespace === namespaces.media && data.type === "MEDIA_STATUS") this.#takeMediaStatus(data);
    else if (namespace === namespaces.connection && data.type === "CLOSE" && this.isConnected) this.#end();
  }

  #takeReceiverStatus(data: JsonObject): void {
    const { volume } = objectOrEmpty(data.status);
    const { level, muted } = objectOrEmpty(volume);
    if (typeof level === "number") this.#volume = Math.min(1, Math.max(0, level));
    if (typeof muted === "boolean") this.#muted = muted;
    // Volume is stored even before the session is connected. Who runs on the receiver is judged
    // only afterwards: during the launch there is no application to compare, and the session would
    // end.
    if (!this.isConnected) return;
    const own = this.#application?.sessionId;
    // Somebody else took the receiver, or turned it off.
    if (readApplication(data, ({ sessionId }) => sessionId === own)) this.report();
    else this.#end();
  }

  #takeMediaStatus(data: JsonObject): void {
    const media = readMediaStatus(data);
    // False while a load waits for its first status, since `load` cleared `#media`. An empty
    // status then says nothing about the new film, and an id other than the replaced one is
    // accepted as the new film.
    const isDecided = this.#media !== null && (this.#load?.isTaken ?? true);
    if (!media) {
      if (isDecided && isMoving(this.#media!)) {
        // The id stays, so a film with another id is still recognised as foreign.
        this.#media = { ...this.#media!, playback: "idle" };
        this.report();
      }
      return;
    }
    if (media.mediaSessionId === this.#replaced) return;
    const isForeign = isDecided && this.#load !== null && media.mediaSessionId !== this.#media!.mediaSessionId;
    if (isForeign && this.#media !== failedMedia) {
      // Somebody else plays a film of his own now
      this.#end();
      return;
    }
    // A status may come without a duration, so one told earlier stays known. `load` cleared
    // `#media`, so the duration of the film before isn't carried over.
    this.#media = { ...media, duration: media.duration ?? this.#media?.duration ?? null };
    this.#mediaAt = Date.now();
    this.#load?.taken.resolve();
    if (this.#load) this.#load.isTaken = true;
    if (!this.isConnected) return;
    const failed = media.playback === "failed";
    this.report(failed ? { errorCode: "loadFailed", message: couldNotPlay } : {});
  }

  async #awaitLoad(answer: Promise<JsonObject>, load: Load): Promise<void> {
    try {
      await accepted(answer, "loadFailed", couldNotPlay);
      load.taken.resolve();
    } catch (error) {
      load.taken.reject(error);
      // A refusal can come after a status. If that already said buffering or playing, the film
      // stays as told; with none, or only loading, it counts as failed.
      const isUndecided = this.#media === null || this.#media.playback === "loading";
      if (this.#load !== load || !this.isConnected || !isUndecided) return;
      this.#media = failedMedia;
      // Who asked for it learns it from the refusal, unless the receiver seemed to take it.
      this.report(load.isTaken ? { errorCode: "loadFailed", message: couldNotPlay } : {});
    }
  }

  async #command(data: JsonObject): Promise<void> {
    const { connection, application } = this.#ready();
    const { mediaSessionId } = this.#media ?? {};
    if (mediaSessionId === undefined) throw new CastRefused("commandFailed", "The receiver has no film.");
    await accepted(connection.request(application.transportId, namespaces.media, { ...data, mediaSessionId }));
  }

  /**
   * `#finish` leaves the state as it is, so after `leave` or `stop` it is the null connection that
   * refuses further calls.
   */
  #ready(): { connection: ReceiverConnection; application: Application } {
    const [connection, application] = [this.#connection, this.#application];
    if (connection && application && this.isConnected) return { connection, application };
    throw new CastRefused("connectionLost", "The receiver is not connected.", true);
  }

  #position(): number {
    const media = this.#media;
    if (!media) return 0;
    // At position 5000 and rate 1, 2 seconds after the status, the result is 7000. It is capped at
    // the duration; without one there is no cap.
    const passed = media.playback === "playing" ? (Date.now() - this.#mediaAt) * media.rate : 0;
    return Math.round(Math.min(media.position + passed, media.duration ?? Number.POSITIVE_INFINITY));
  }

  /** Receivers speak only when something changes. */
  #startClock(): void {
    // `#enter` returns quietly when the session ended meanwhile. The abort event is over by then,
    // so timers set now would never be cleared.
    if (this.hasEnded) return;
    const reports = setInterval(() => {
      if (this.isConnected && this.#media?.playback === "playing") this.report();
    }, reportEveryMs);
    const questions = setInterval(() => {
      if (!this.isConnected || !this.#application) return;
      const { transportId } = this.#application;
      this.#connection?.request(transportId, namespaces.media, { type: "GET_STATUS" }).catch(() => {});
    }, askEveryMs);
    this.#ended.signal.addEventListener("abort", () => {
      clearInterval(reports);
      clearInterval(questions);
    });
  }

  #closeConnection(): void {
    this.#connection?.close();
    this.#connection = null;
  }

  #fail(errorCode: string, error: unknown): void {
    this.#options.log(`Google Cast: ${errorText(error)}`);
    this.#state = "failed";
    this.report({ errorCode, message: errorText(error), retryable: !(error instanceof StrangeReceiverError) });
    this.#closeConnection();
    this.#finish();
  }

  #end(): void {
    this.#state = "disconnected";
    this.report();
    this.#closeConnection();
    this.#finish();
  }

  /**
   * May run again, as when an ended session is left: rejecting and aborting do nothing the second
   * time.
   */
  #finish(): void {
    this.#load?.taken.reject(new CastRefused("cancelled", "The receiver was left."));
    this.#ended.abort();
    this.#connection = null;
    this.#application = null;
  }
}

/** First answers may only say that the user is asked, or what ran before. */
async function launchPlayer(connection: ReceiverConnection): Promise<Application> {
  // The same limit holds for each request and for the whole launch. The whole is checked after an
  // answer, so a slow last question can run beyond it.
  const until = Date.now() + launchWithinMs;
  const ask = (data: JsonObject) => connection.request(platformReceiver, namespaces.receiver, data, launchWithinMs);
  let answer = await ask({ type: "LAUNCH", appId: playerApplication });
  for (;;) {
    const application = readApplication(answer, ({ appId }) => appId === playerApplication);
    if (application) return application;
    const isStarting = answer.type === "LAUNCH_STATUS" || answer.type === "RECEIVER_STATUS";
    if (!isStarting || Date.now() > until) throw new Error("The receiver did not start its player.");
    await wait(betweenQuestionsMs);
    answer = await ask({ type: "GET_STATUS" });
  }
}

/**
 * Paused counts, since the receiver still holds the film. For idle, loading and failed an empty
 * status changes nothing.
 */
function isMoving({ playback }: MediaStatus): boolean {
  return playback === "playing" || playback === "paused" || playback === "buffering";
}
