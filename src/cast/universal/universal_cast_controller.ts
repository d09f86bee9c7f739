/*
 * Offers one set of cast operations over several protocol controllers and publishes one session
 * state for the one that holds the session. Connecting makes a protocol active; a load may first
 * open a gateway session and then goes to that protocol, whose reports are filtered before they
 * are published. Generation, load and request numbers are raised before a wait and compared after
 * it, which is how late answers are recognised. A record of the film sent is kept alongside, so
 * that another page or a later connection to the same receiver can steer it again. initialize has
 * to come before connect.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { errorText, log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import type { AirPlayDiagnosticsReport } from "../models/airplay_diagnostics.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import type { CastDevice, CastProtocol } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import type { CastGatewaySession } from "../models/cast_gateway_session.ts";
import { type CastMediaRequest, copyCastRequest } from "../models/cast_media_request.ts";
import type { CastCommandIds, CastProtocolController, EventStream } from "../models/cast_protocol_controller.ts";
import type { CastSenderGateway } from "../models/cast_services.ts";
import {
  type CastSessionState,
  changedSessionState,
  idleCastSessionState,
  isSessionConnected,
} from "../models/cast_session_state.ts";
import { castFailure } from "../models/read_failure.ts";
import type { RunningCast } from "../models/running_cast.ts";
import { chooseMedia } from "./chosen_media.ts";
import { ProtocolControllers } from "./protocol_controllers.ts";
import { RunningCasts } from "./running_casts.ts";

/** One command of the current generation has ended, well or not. */
type CastCommandDone = Readonly<Record<string, never>>;

/**
 * The way to all receivers, whatever they speak. Each connection is a generation of its own: commands and reports of an
 * older one can't act on it. Operations fail with a `CastFailure`. Times in milliseconds.
 */
export class UniversalCastController {
  readonly #protocols: ProtocolControllers;
  readonly #gateway: CastSenderGateway;
  readonly #sessionStates = new BroadcastStream<CastSessionState>();
  readonly #commandDone = new BroadcastStream<CastCommandDone>();
  readonly #running = new RunningCasts();
  readonly #currentState = signal(idleCastSessionState("googleCast"));
  /**
   * Set as soon as connecting starts, so it alone doesn't mean that the receiver can take
   * commands.
   */
  #activeController: CastProtocolController | null = null;
  /**
   * Stays held after the receiver is left while its film is on record, so that a new connection
   * can adopt it.
   */
  #gatewaySession: CastGatewaySession | null = null;
  #takingUp: Promise<RunningCast | null> | null = null;
  /**
   * Raised by connect and by leaving; a session that began elsewhere brings its own number.
   */
  #generationId = 0;
  /**
   * Runs on across connections, so a later request has the higher number.
   */
  #requestCounter = 0;
  /**
   * Tells #end whether a connect came in while it waited.
   */
  #latestConnect = 0;
  /**
   * Raised by play too when it sends a film anew, which makes a load still in preparation
   * obsolete.
   */
  #latestLoad = 0;
  /** What the application itself leaves needs no tidying up as if it were lost. */
  #isLeaving = false;

  constructor(controllers: readonly CastProtocolController[], gateway: CastSenderGateway) {
    this.#protocols = new ProtocolControllers(controllers, {
      onState: (state) => this.#onControllerSessionState(state),
      onFailure: (failure, protocol) => this.#reportFailure(failure, protocol),
    });
    this.#gateway = gateway;
  }

  /** All receivers, by name, each time that they change. */
  get deviceUpdates(): EventStream<readonly CastDevice[]> {
    return this.#protocols.deviceUpdates;
  }

  get sessionStates(): EventStream<CastSessionState> {
    return this.#sessionStates;
  }

  get commandDone(): EventStream<CastCommandDone> {
    return this.#commandDone;
  }

  /** What `deviceUpdates` told last. */
  get receivers(): ReadonlySignal<readonly CastDevice[]> {
    return this.#protocols.receivers;
  }

  /** What `sessionStates` told last. */
  get currentState(): ReadonlySignal<CastSessionState> {
    return this.#currentState;
  }

  /** What a receiver plays on by itself since it was left. */
  get leftMedia(): CastMediaRequest | null {
    return this.#running.leftMedia;
  }

  get availableProtocols(): CastProtocol[] {
    return this.#protocols.available;
  }

  /** Fails only when no protocol works here; a second call does nothing. What a page before this one cast goes on. */
  async initialize(): Promise<void> {
    // The promise is kept, so repeated calls share one reading of the record. It has to finish
    // before the protocols start, because a protocol may report its running film during its own
    // initialize, and the gateway session must be in place by then.
    this.#takingUp ??= this.#takeUpRunning();
    const running = await this.#takingUp;
    const isLeft = running?.isLeft === true;
    await this.#protocols.initialize(isLeft ? null : running);
    // No protocol took up a session while starting, so the former page's gateway session has no
    // use here. That of a film that was left is spared for a later connection.
    if (!this.#activeController && !isLeft) await this.#dropGatewaySession();
  }

  async startDiscovery(protocol?: CastProtocol): Promise<void> {
    await this.#protocols.each(protocol, (controller) => controller.startDiscovery());
  }

  async stopDiscovery(protocol?: CastProtocol): Promise<void> {
    await this.#protocols.each(protocol, (controller) => controller.stopDiscovery());
  }

  /** Whether the receiver really answers is told by `sessionStates`. */
  async connect(device: CastDevice, { isReconnect = false } = {}): Promise<void> {
    this.#protocols.requireInitialized();
    const controller = this.controllerFor(device.protocol);
    // Another connect can make a different controller active during the wait, hence a loop. A
    // failed disconnect doesn't keep it going, since #end clears the active controller even then.
    while (this.#activeController && this.#activeController !== controller) {
      await this.disconnectCast().catch((error) => debugLog(`The former receiver was not left properly: ${error}`));
    }
    // Within one protocol no disconnect is sent, so the former film is left here. The record
    // changes synchronously; only the gateway's answer is not waited for.
    if (!this.#running.on(device)) void this.#leaveFilm();
    this.#activeController = controller;
    this.#latestConnect++;
    // Raised before the controller is called, or the first reports of the new connection would be
    // dropped and late ones of the former accepted.
    this.#generationId++;
    this.#publish({
      ...idleCastSessionState(device.protocol),
      connection: "connecting",
      generationId: this.#generationId,
      device,
    });
    await this.#runCommand("connect", () =>
      controller.connect(device, this.#generationId, { running: this.#running.on(device), isReconnect }),
    );
  }

  async loadCastMedia(request: CastMediaRequest): Promise<void> {
    const controller = this.#requireActiveController();
    const generationId = this.#generationId;
    const load = ++this.#latestLoad;
    // False once a newer film, a leave or another connection has come in between.
    const isWanted = () =>
      load === this.#latestLoad && generationId === this.#generationId && controller === this.#activeController;
    // The former film's session and its record go before the new one is chosen, so no session is
    // held while chooseMedia runs.
    await this.#dropGatewaySession();
    const { device } = this.#currentState.value;
    const chosen = await chooseMedia(request, device, this.#gateway).catch((error) => {
      // A failure to choose goes to the caller without touching the session state. An obsolete
      // load is told as cancelled, whatever the error was.
      if (!isWanted()) throw obsoleteLoad();
      throw asCommandFailure("load", error);
    });
    if (!isWanted()) {
      // This session was never stored, so nothing else would release it; storing it would displace
      // that of a newer film.
      await this.#release(chosen.session);
      throw obsoleteLoad();
    }
    // Has to precede #send, which writes the session into the record; #leaveFilm later compares
    // the two.
    this.#gatewaySession = chosen.session;
    try {
      await this.#send(chosen.request, controller);
    } catch (failure) {
      // An older load that fails must not wipe the record that a newer one has begun.
      if (load === this.#latestLoad) this.#running.forget();
      // The field may hold a newer load's session by now, and that one has to stay.
      if (chosen.session && this.#gatewaySession === chosen.session) await this.#dropGatewaySession();
      throw failure;
    }
  }

  /** A film that was stopped at the receiver goes on where it was. */
  async play(): Promise<void> {
    const { playback, media } = this.#currentState.value;
    // Loads the media from the state again instead of sending play. chooseMedia is skipped, so its
    // address is used as it stands and a held gateway session is kept.
    if (media && (playback === "ended" || playback === "idle")) {
      const request = copyCastRequest(media, { startPosition: this.#running.resumePosition });
      this.#latestLoad++;
      await this.#send(request, this.#requireActiveController());
      return;
    }
    await this.#command("play", (controller, ids) => controller.play(ids));
  }

  async pause(): Promise<void> {
    await this.#command("pause", (controller, ids) => controller.pause(ids));
  }

  async seek(position: number): Promise<void> {
    await this.#command("seek", (controller, ids) => controller.seek(position, ids));
  }

  /** 0 to 1. */
  async setVolume(volume: number): Promise<void> {
    // A volume of 2 becomes 1, and -0.5 becomes 0.
    const clamped = Math.min(1, Math.max(0, volume));
    await this.#command("setVolume", (controller, ids) => controller.setVolume(clamped, ids));
  }

  /** Ends what the receiver plays. */
  async stopCast(): Promise<void> {
    const { device } = this.#currentState.value;
    // Forgetting comes first: without a record, #leaveFilm inside #end releases the gateway
    // session instead of leaving it open. A film that was left at another receiver keeps its
    // record.
    if (device && this.#running.on(device)) this.#running.forget();
    await this.#end((controller, generationId) => controller.stop(generationId));
  }

  /** Leaves the receiver, which plays on where it can; who connects to it again steers its film as before. */
  async disconnectCast(): Promise<void> {
    await this.#end((controller, generationId) => controller.disconnect(generationId));
  }

  /** Gives the gateway a new address for what plays. Answers its status text, "unsupported" or "failed". */
  async renewCastSource(url: string, headers: Readonly<Record<string, string>> | null): Promise<string> {
    if (!this.#gatewaySession) return "unsupported";
    try {
      return await this.#gateway.renewGatewaySource(this.#gatewaySession.sessionId, url, headers);
    } catch (error) {
      debugLog(`Cast gateway renewal failed: ${errorText(error)}`);
      return "failed";
    }
  }

  async runAirPlayDiagnostics(device: CastDevice): Promise<AirPlayDiagnosticsReport> {
    // The probe runs outside #runCommand: it needs no connection, and its failure goes to the
    // caller alone.
    this.#protocols.requireInitialized();
    if (device.protocol !== "airPlay") {
      throw new CastFailure(
        "unsupportedMedia",
        pick("El diagnóstico solo admite receptores AirPlay.", "The diagnosis is for AirPlay receivers only."),
      );
    }
    const { diagnostics } = this.controllerFor("airPlay");
    if (!diagnostics) {
      throw new CastFailure(
        "unavailable",
        pick(
          "El diagnóstico AirPlay 2 no está disponible en esta plataforma.",
          "The AirPlay 2 diagnosis is not available on this platform.",
        ),
      );
    }
    return diagnostics.probeCompatibility(device);
  }

  controllerFor(protocol: CastProtocol): CastProtocolController {
    return this.#protocols.require(protocol);
  }

  #onControllerSessionState(state: CastSessionState): void {
    const isAlive = state.connection === "connecting" || isSessionConnected(state);
    // A session that began elsewhere, such as at the platform's own button.
    if (!this.#activeController && isAlive) {
      // The generation is adopted too, or the check below would refuse the very report that starts
      // the session, unless that carries 0.
      this.#activeController = this.#protocols.find(state.protocol);
      this.#generationId = state.generationId;
    }
    const before = this.#currentState.value;
    // A 0 stands for a report without a number. With request 2 in the state, a report of request 1
    // is dropped, while further reports of request 2 pass because equal numbers count.
    const isOfThisSession =
      this.#activeController?.protocol === state.protocol &&
      (state.generationId === 0 || state.generationId === this.#generationId) &&
      (state.requestId === 0 || state.requestId >= before.requestId);
    if (!isOfThisSession) return;
    this.#publish(state);
    const hasEnded = state.connection === "disconnected" || state.connection === "failed";
    if (this.#isLeaving) return;
    // The first part also catches a connection that fails before it ever stood.
    if (hasEnded || (isSessionConnected(before) && !isSessionConnected(state))) {
      this.#activeController = null;
      // Its session is then that of another receiver, which plays on
      if (this.leftMedia) return;
      // Marks first and drops afterwards: a film with a gateway session loses its record along
      // with the session, while one without stays on record as left, except on AirPlay.
      this.#running.leave();
      void this.#dropGatewaySession();
    }
  }

  async #takeUpRunning(): Promise<RunningCast | null> {
    const running = await this.#running.read();
    this.#gatewaySession = running?.gatewaySession ?? null;
    if (this.#gatewaySession) this.#gateway.adoptGatewaySession(this.#gatewaySession);
    // The record is marked already, so all that this adds is telling the gateway that its session
    // is left.
    if (running?.isLeft) await this.#leaveFilm();
    return running;
  }

  /** What is superseded by a later film ends without a word in the session's state. */
  async #send(media: CastMediaRequest, controller: CastProtocolController): Promise<void> {
    // Callers raise #latestLoad beforehand; the number read here decides later whether a failure
    // still concerns the state.
    const load = this.#latestLoad;
    const generationId = this.#generationId;
    const { device, sessionId } = this.#currentState.value;
    const { startPosition: position, duration } = media;
    if (device) {
      // The record begins before the receiver answers, because progress is noted only for the
      // mediaId on record. Until some is noted, resuming starts from the request's own start
      // position.
      this.#running.begin({
        device,
        sessionId,
        media,
        gatewaySession: this.#gatewaySession,
        position,
        duration,
        isLeft: false,
      });
    }
    await this.#runCommand(
      "load",
      (requestId) => controller.load(media, { generationId, requestId }),
      () => load === this.#latestLoad,
    );
  }

  async #command(
    name: string,
    send: (controller: CastProtocolController, ids: CastCommandIds) => Promise<void>,
  ): Promise<void> {
    const controller = this.#requireActiveController();
    await this.#runCommand(name, (requestId) => send(controller, { generationId: this.#generationId, requestId }));
  }

  /** What is obsolete by then ends without a word in the session's state. */
  async #runCommand(
    name: string,
    action: (requestId: number) => Promise<void>,
    isWanted: () => boolean = () => true,
  ): Promise<void> {
    const requestId = ++this.#requestCounter;
    const generationId = this.#generationId;
    // Evaluated after the wait, so a disconnect in between silences the outcome. The caller gets
    // the rejection even then.
    const isCurrent = () => generationId === this.#generationId && isWanted();
    try {
      await action(requestId);
    } catch (error) {
      debugLog(`Cast command ${name} failed: ${errorText(error)}`);
      const failure = asCommandFailure(name, error);
      if (isCurrent()) {
        this.#reportFailure(failure, null, name === "load");
        this.#commandDone.emit({});
      }
      throw failure;
    }
    if (isCurrent()) this.#commandDone.emit({});
  }

  /** A failure of another protocol leaves the session as it is; only a film that couldn't be loaded ends its playback. */
  #reportFailure(failure: CastFailure, protocol: CastProtocol | null, ofLoad = false): void {
    // A null protocol marks a failure of the session's own command. Without an active controller,
    // a failure of any protocol is shown.
    if (this.#activeController && protocol && protocol !== this.#activeController.protocol) return;
    const { connection, playback, media } = this.#currentState.value;
    // Goes past the handler of protocol reports, so the active controller and the gateway session
    // stay in place. A connection that stands survives a refused command, while one still
    // connecting becomes failed.
    this.#publish(
      changedSessionState(this.#currentState.value, {
        connection: connection === "connected" ? "connected" : "failed",
        playback: ofLoad && media ? "failed" : playback,
        failure,
      }),
    );
  }

  /** A connection that begins meanwhile is left alone. */
  async #end(leave: (controller: CastProtocolController, generationId: number) => Promise<void>): Promise<void> {
    const controller = this.#activeController;
    if (!controller) return;
    const connect = this.#latestConnect;
    this.#isLeaving = true;
    try {
      // The raised number makes commands under way obsolete and shuts out reports that carry the
      // former one.
      await leave(controller, ++this.#generationId);
    } finally {
      this.#isLeaving = false;
      // Runs after a failure as well, which still reaches the caller. If connect() ran meanwhile,
      // the active controller and the state already belong to the new connection.
      if (connect === this.#latestConnect) {
        await this.#leaveFilm();
        this.#activeController = null;
        this.#publish(idleCastSessionState(controller.protocol));
      }
    }
  }

  #publish(state: CastSessionState): void {
    // The signal is set before the stream emits, so a listener that reads currentState finds the
    // state it is being told.
    this.#currentState.value = state;
    // True just once after a film was left, at the first report that shows it moving; from then on
    // the gateway session is attended from here again.
    const isTakenUp = this.#running.note(state);
    if (isTakenUp && this.#gatewaySession) this.#gateway.adoptGatewaySession(this.#gatewaySession);
    this.#sessionStates.emit(state);
  }

  /** The receiver may still read its film through the gateway session; without a film nobody needs it. */
  async #leaveFilm(): Promise<void> {
    // Has to come before the comparison: on AirPlay it forgets the film, the record's session
    // becomes null, and the held session is then released.
    this.#running.leave();
    const session = this.#gatewaySession;
    // Compares by identity, which works because the record is copied shallowly and keeps the same
    // session object.
    if (!session || session !== this.#running.gatewaySession) return this.#dropGatewaySession();
    await this.#gateway
      .leaveGatewaySession(session.sessionId)
      .catch((error) => debugLog(`A gateway session was not left: ${errorText(error)}`));
  }

  async #dropGatewaySession(): Promise<void> {
    const session = this.#gatewaySession;
    // Cleared before the wait, so a second call meanwhile finds nothing to release, and a session
    // stored later is not overwritten.
    this.#gatewaySession = null;
    // Without it the film doesn't go on for long
    if (session) this.#running.forget();
    await this.#release(session);
  }

  async #release(session: CastGatewaySession | null): Promise<void> {
    if (!session) return;
    // The error stops here, so a failed release can't hide the failure that a caller is about to
    // throw.
    try {
      await this.#gateway.releaseGatewaySession(session.sessionId);
    } catch (error) {
      debugLog(`A gateway session was not released: ${errorText(error)}`);
    }
  }

  #requireActiveController(): CastProtocolController {
    // Both are needed: a receiver that is still connecting or is reconnecting has an active
    // controller but is refused.
    if (this.#activeController && this.#currentState.value.connection === "connected") return this.#activeController;
    throw castFailure("connectionFailed", "Connect to a receiver before sending media commands.");
  }
}

function obsoleteLoad(): CastFailure {
  return castFailure("cancelled", "The media load belongs to an obsolete casting session.");
}

function asCommandFailure(name: string, error: unknown): CastFailure {
  // Keeps the error code that a protocol chose. Other errors become "commandFailed" and travel
  // along as the cause.
  if (error instanceof CastFailure) return error;
  return castFailure("commandFailed", `Cast command ${name} failed.`, { cause: error });
}

function debugLog(text: string): void {
  log(text, { name: "lumora_cast" });
}
