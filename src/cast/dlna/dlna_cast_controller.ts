/*
 * Keeps one session with a DLNA renderer and publishes its state. Commands go out through the link
 * and are published once the renderer has accepted them; everything else comes from polls, which
 * also bring a film to its start position and notice when the renderer falls silent. As answers
 * may arrive late, three things decide whether they still count: the link they were sent on, the
 * generation of the connection, and a turn number that grows with each poll and each change. While
 * a film is being handed over, polling rests.
 */
import { platform } from "../../platform/index.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import { type CastDevice, supportsMimeType } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import type { CastMediaRequest } from "../models/cast_media_request.ts";
import type { CastCommandIds, CastProtocolController, ConnectOptions } from "../models/cast_protocol_controller.ts";
import {
  type CastPlaybackState,
  type CastSessionState,
  changedSessionState,
  idleCastSessionState,
  isSessionConnected,
} from "../models/cast_session_state.ts";
import { castFailure } from "../models/read_failure.ts";
import type { RunningCast } from "../models/running_cast.ts";
import { logDlna } from "./dlna_log.ts";
import { RendererDiscovery } from "./renderer_discovery.ts";
import { linkTo, type RendererLink, type TransportReport } from "./renderer_link.ts";
import { StartPosition } from "./start_position.ts";

const protocol = "dlna";
const betweenPollsMs = 1000;
/** Slow renderers answer one question after the other. */
const mostPolls = 2;
/** Some renderers say for a while that they have stopped, though they are about to play. */
const startMs = 5000;
/** So long, others tell where the film before was. */
const lagMs = 2000;
/** A television that is silent for longer is gone. */
const silenceMs = 30_000;

/** Plays on televisions that speak UPnP: tells them what to do, and asks every second how far they are. */
export class DlnaCastController implements CastProtocolController {
  readonly protocol = protocol;
  readonly sessionStates = new BroadcastStream<CastSessionState>();
  readonly #http = platform().createHttpClient();
  readonly #discovery = new RendererDiscovery(this.#http, (isRunning) => this.#showDiscovery(isRunning));
  #session = idleCastSessionState(protocol);
  /**
   * Also tells connections apart: whoever waited for an answer compares the link it used with this
   * one, and drops the answer if they differ.
   */
  #link: RendererLink | null = null;
  #generationId = 0;
  #requestId = 0;
  #polling: ReturnType<typeof setInterval> | undefined;
  #runningPolls = 0;
  /** The number of the last poll or change, and of the last one that counted. */
  #lastTurn = 0;
  #answeredTurn = 0;
  /** The request of the film that is being handed over. */
  #loading: number | null = null;
  #start = new StartPosition(0);
  #startedAt = 0;
  #hasBegun = false;
  /** Since when questions stay without an answer. */
  #silentSince: number | null = null;
  /** What the renderer was given before it was connected, until it has said whether it still plays that. */
  #expected: RunningCast | null = null;
  /** Where the film before was, while the renderer may still tell that. */
  #former: Pick<CastSessionState, "position" | "duration"> | null = null;

  get deviceUpdates() {
    return this.#discovery.deviceUpdates;
  }

  /**
   * Connects again to the renderer that a page before this one was using. Whether it still plays
   * the same film shows with a poll.
   */
  async initialize(running: RunningCast | null): Promise<void> {
    if (running) await this.connect(running.device, this.#generationId, { running });
  }

  startDiscovery(): Promise<void> {
    return this.#discovery.start();
  }

  stopDiscovery(): Promise<void> {
    return this.#discovery.stop();
  }

  async connect(device: CastDevice, generationId: number, { running }: Pick<ConnectOptions, "running">): Promise<void> {
    // Found before the old connection is left, so that a failure here leaves that one as it was.
    const link = linkTo(device, this.#http);
    if (!link) {
      const text = pick(
        "El televisor elegido ya no está disponible.",
        "The selected DLNA renderer is no longer available.",
      );
      throw new CastFailure("connectionFailed", text, { retryable: true });
    }
    this.#leave(generationId);
    this.#link = link;
    this.#expected = running;
    this.#publish({
      ...idleCastSessionState(protocol),
      connection: "connected",
      sessionId: `dlna:${device.id}:${generationId}`,
      generationId,
      device,
      canSeek: device.capabilities.canSeek,
    });
    // Asks at once, or volume and playback would stay unknown for the first second.
    void this.#poll();
    this.#polling = setInterval(() => {
      if (this.#runningPolls < mostPolls) void this.#poll();
    }, betweenPollsMs);
  }

  /**
   * Hands over a film in a fixed order: stop what plays, set the address, seek, play, then poll.
   * Between the steps it checks that no later load and no disconnect has taken over. A missing
   * address or an unsupported format fails before the session is touched.
   */
  async load(request: CastMediaRequest, ids: CastCommandIds): Promise<void> {
    const link = this.#linkFor(ids);
    const { url, startPosition: position } = request;
    if (url === null) throw castFailure("gatewayFailed", "DLNA needs a receiver-accessible media URL.");
    requireSupport(this.#session.device, request.mimeType);
    // Read before the change below overwrites them. They are needed for the duration, for the way
    // back after a failure, and to recognize late reports.
    const { media: before, position: formerPosition, duration: formerDuration, playback } = this.#session;
    const isBusy = playback !== "idle" && playback !== "ended";
    const { requestId } = ids;
    this.#requestId = requestId;
    this.#loading = requestId;
    this.#expected = null;
    this.#start = new StartPosition(position);
    // A film that is loaded again, for instance from another position, keeps the duration the
    // renderer told; a different one starts without.
    const duration = request.duration ?? (before?.mediaId === request.mediaId ? formerDuration : null);
    this.#change({ playback: "loading", requestId, media: request, position, duration, failure: null });
    // Whether the renderer still has the film before. It is lost once the stop or the new address
    // is accepted, and a failure after that leaves no media in the session.
    let hasFormer = true;
    const forget = () => {
      hasFormer = false;
    };
    try {
      // Some take nothing new while they play, and others go on with what they had paused.
      if (isBusy) {
        await link.stopFully().then(forget, (error) => logDlna("The film before was not stopped.", error));
        this.#requireLoading(ids);
      }
      await link.setMedia(request, url).then(forget);
      if (position > 0) {
        // A refused seek doesn't fail the load: `#start` still holds the position, and a later
        // poll seeks once the film plays.
        this.#requireLoading(ids);
        await link.seek(position).catch((error) => logDlna("The renderer seeks only once it plays.", error));
      }
      this.#requireLoading(ids);
      await link.play();
      this.#requireLoading(ids);
      // Must be cleared before the poll below, which returns at once while a film is being handed
      // over.
      this.#loading = null;
      this.#startedAt = Date.now();
      this.#hasBegun = false;
      this.#former = before && { position: formerPosition, duration: formerDuration };
      this.#answeredTurn = ++this.#lastTurn;
      // Whether it can play the film, only the renderer knows
      await this.#poll();
    } catch (failure) {
      // Only if no one else has taken over: a later load has set its own number, and its state
      // must stay.
      if (this.#loading === requestId) {
        this.#loading = null;
        this.#start = new StartPosition(0);
        // Without a word: whoever asked reports the failure, and the next poll what the renderer does.
        this.#session = changedSessionState(this.#session, { playback: "idle", media: hasFormer ? before : null });
      }
      throw failure;
    }
  }

  async play(ids: CastCommandIds): Promise<void> {
    await this.#command(ids, (link) => link.play(), { playback: "playing" });
  }

  async pause(ids: CastCommandIds): Promise<void> {
    await this.#command(ids, (link) => link.pause(), { playback: "paused" });
  }

  async seek(position: number, ids: CastCommandIds): Promise<void> {
    // Checked before `#start` is replaced, so that an obsolete command can't change where the
    // current film begins.
    this.#requireGeneration(ids);
    if (!this.#session.canSeek) throw castFailure("commandFailed", "The DLNA renderer does not support seek.");
    // The user's choice replaces the start position. Otherwise, a poll might still seek to where
    // the film was to begin.
    this.#start = new StartPosition(0);
    await this.#command(ids, (link) => link.seek(position), { position });
  }

  async setVolume(volume: number, ids: CastCommandIds): Promise<void> {
    const clamped = Math.min(1, Math.max(0, volume));
    await this.#command(ids, (link) => link.setVolume(clamped), { volume: clamped });
  }

  async stop(generationId: number): Promise<void> {
    // Kept here, because `#leave` lets go of it. Leaving first also ends the polls, so none
    // reports the film while it is being stopped.
    const link = this.#link;
    this.#leave(generationId);
    await link?.stop().catch((error) => logDlna("The renderer was not stopped.", error));
    // Someone may have connected anew during the wait. That generation differs, and its session
    // must not be ended.
    if (generationId === this.#generationId) await this.disconnect(generationId);
  }

  async disconnect(generationId: number): Promise<void> {
    this.#leave(generationId);
    this.#publish({ ...idleCastSessionState(protocol), generationId });
  }

  /** What belongs to the connection ends without a word. */
  #leave(generationId: number): void {
    // Polls still on their way find another link and drop their answers, and a load that is
    // running ends at its next check. The session itself stays as it is: publishing is left to the
    // caller.
    this.#generationId = generationId;
    clearInterval(this.#polling);
    this.#link = null;
    this.#loading = null;
    this.#expected = null;
    this.#silentSince = null;
    this.#requestId = 0;
    this.#start = new StartPosition(0);
  }

  /**
   * A failure of `send` goes to the caller and leaves playback, position and volume as they were.
   */
  async #command(
    ids: CastCommandIds,
    send: (link: RendererLink) => Promise<void>,
    changes: Partial<Pick<CastSessionState, "playback" | "position" | "volume">>,
  ): Promise<void> {
    const link = this.#linkFor(ids);
    this.#requestId = ids.requestId;
    await send(link);
    // The connection may have changed while the renderer answered. The request number is read anew
    // as well, since a later command may have raised it meanwhile.
    if (link === this.#link) this.#change({ ...changes, requestId: this.#requestId });
  }

  async #poll(): Promise<void> {
    const link = this.#link;
    if (!link || this.#loading !== null) return;
    const turn = ++this.#lastTurn;
    // Two polls may overlap. If 7 and 8 are out and 8 is answered first, `#answeredTurn` becomes 8
    // and the answer to 7 is dropped, so that the position doesn't jump back.
    const isCurrent = () => link === this.#link && this.#loading === null && turn > this.#answeredTurn;
    this.#runningPolls++;
    try {
      // The count goes down as soon as the answers are in or have failed, before the seek below,
      // so a slow seek doesn't hold up further polls.
      const [report, running] = await Promise.all([link.report(), this.#findRunning(link)]).finally(
        () => this.#runningPolls--,
      );
      if (!isCurrent()) return;
      this.#answeredTurn = turn;
      this.#silentSince = null;
      // Comes before the report is shown, because a stopped renderer counts as idle or ended
      // depending on whether there is media.
      if (running) this.#takeUp(running, report);
      const isLate = this.#tellsOfFormer(report);
      const seeks = !isLate && this.#start.wantsSeek(report);
      // A late report is shown with the place where the new film should begin. Its duration of 0
      // lets the session keep the one it has.
      this.#showReport(isLate ? { ...report, position: this.#start.position, duration: 0 } : report);
      if (seeks) await link.seek(this.#start.position).catch((error) => logDlna("The renderer didn't seek.", error));
    } catch (cause) {
      if (!isCurrent()) return;
      this.#answeredTurn = turn;
      // Only the first failure sets the time, and an answer clears it. Failures at 0 s and 12 s
      // suspend the session; one at 30 s or later, with no answer between, ends it.
      this.#silentSince ??= Date.now();
      const isGone = Date.now() - this.#silentSince >= silenceMs;
      const text = "The DLNA renderer stopped responding.";
      const failure = castFailure("connectionLost", text, { cause, retryable: true });
      // Stops the polling, so that nothing is published after the final failure. The device and
      // the media stay in the session.
      if (isGone) this.#leave(this.#generationId);
      this.#publish(changedSessionState(this.#session, { connection: isGone ? "failed" : "suspended", failure }));
    }
  }

  /** Null when the renderer has got something else since then. */
  async #findRunning(link: RendererLink): Promise<RunningCast | null> {
    const expected = this.#expected;
    return expected && (await link.mediaAddress()) === expected.media.url ? expected : null;
  }

  /** A film that has ended meanwhile doesn't come back. */
  #takeUp({ media, duration }: RunningCast, { state }: TransportReport): void {
    this.#expected = null;
    if (state !== "PLAYING" && state !== "PAUSED_PLAYBACK" && state !== "TRANSITIONING") return;
    // Not published here, since the report that is shown right after carries it along.
    this.#session = changedSessionState(this.#session, { media, duration });
  }

  #tellsOfFormer(report: TransportReport): boolean {
    // How far the report is past the last known place of the former film. With 95 000 before, a
    // report of 96 000 gives 1000, within the 4000 allowed; with the same duration and less than 2
    // s after the start, it counts as the old film's.
    const since = report.position - (this.#former?.position ?? 0);
    const isRepeated = report.duration === this.#former?.duration && since >= 0 && since <= 2 * lagMs;
    // Once a report doesn't fit, the former film is forgotten for good, and later ones are
    // believed even if they resemble it.
    if (!isRepeated || report.position === 0 || Date.now() - this.#startedAt > lagMs) this.#former = null;
    return this.#former !== null;
  }

  #showReport(report: TransportReport): void {
    // Has to come first, as it sets `#hasBegun`, which the next step reads.
    const playback = this.#playbackOf(report);
    // Only a film that moves on has begun
    const start = playback === "buffering" && !this.#hasBegun ? 0 : this.#start.position;
    // What the renderer doesn't tell keeps its last value: a duration of 0 or a volume of null
    // replaces nothing.
    this.#publish(
      changedSessionState(this.#session, {
        connection: "connected",
        playback,
        position: this.#start.isReached ? report.position : start,
        duration: report.duration || this.#session.duration,
        ...(report.volume !== null && { volume: report.volume }),
        requestId: this.#requestId,
        failure: null,
      }),
    );
  }

  #playbackOf({ state }: TransportReport): CastPlaybackState {
    const { media, playback } = this.#session;
    switch (state) {
      case "PLAYING":
      case "PAUSED_PLAYBACK":
        // Paused counts as begun too, so a stop after it is an end at once, without the wait for a
        // slow start.
        this.#hasBegun = true;
        return state === "PLAYING" ? "playing" : "paused";
      case "TRANSITIONING":
        return "buffering";
      case "STOPPED":
      case "NO_MEDIA_PRESENT":
        if (!media) return "idle";
        // A film that hasn't begun stays "loading" when the renderer says STOPPED 2 s after the
        // start; after more than 5 s it has ended.
        return this.#hasBegun || Date.now() - this.#startedAt > startMs ? "ended" : playback;
      default:
        // A state that isn't known here can't hold a film at "loading": it then counts as playing.
        // Otherwise nothing changes.
        return playback === "loading" ? "playing" : playback;
    }
  }

  #showDiscovery(isRunning: boolean): void {
    // Searching goes on beside a connection, and must not overwrite its state.
    if (isSessionConnected(this.#session)) return;
    if (isRunning) this.#change({ connection: "discovering" });
    else if (this.#session.connection === "discovering") this.#change({ connection: "disconnected" });
  }

  #linkFor(ids: CastCommandIds): RendererLink {
    this.#requireGeneration(ids);
    if (!this.#link) throw castFailure("connectionFailed", "There is no active DLNA renderer.");
    return this.#link;
  }

  #requireGeneration({ generationId }: CastCommandIds): void {
    if (generationId !== this.#generationId) throw obsolete();
  }

  /** A later film, or the end of the connection, ends the way of this one. */
  #requireLoading({ requestId }: CastCommandIds): void {
    if (this.#loading !== requestId) throw obsolete();
  }

  /** Answers to what was asked before don't count any more. */
  #change(changes: Parameters<typeof changedSessionState>[1]): void {
    this.#answeredTurn = ++this.#lastTurn;
    this.#publish(changedSessionState(this.#session, changes));
  }

  /**
   * Stores the state before it is emitted, so that a listener that calls back in meets the new
   * one.
   */
  #publish(state: CastSessionState): void {
    this.#session = state;
    this.sessionStates.emit(state);
  }
}

function obsolete(): CastFailure {
  return castFailure("cancelled", "The DLNA command belongs to an obsolete session.");
}

function requireSupport(device: CastDevice | null, mimeType: string): void {
  const capabilities = device?.capabilities;
  // A device that names no formats isn't taken to support none. Then only Matroska is refused:
  // "video/mp4" passes and "video/x-matroska" doesn't. With a declared list, that list decides.
  const declares = capabilities && (capabilities.mimeTypes.size > 0 || capabilities.protocolInfo.size > 0);
  if (declares ? supportsMimeType(capabilities, mimeType) : !mimeType.toLowerCase().includes("matroska")) return;
  throw new CastFailure(
    "unsupportedMedia",
    pick(
      `El televisor no anuncia que admita ${mimeType}. El contenido no se convierte ni se copia.`,
      `The DLNA renderer does not advertise support for ${mimeType}. The media will not be converted or copied.`,
    ),
  );
}
