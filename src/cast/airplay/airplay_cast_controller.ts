/*
 * Casts to AirPlay receivers by sending commands over a link and folding the events that come back
 * into one session state. initialize() has to run first, as it subscribes to those events. Each
 * connection has a generation: connect(), stop() and disconnect() set it, and commands or reports
 * of another one are refused or ignored. For receivers that need it, load() first has a video
 * produced and gives its port to the core. New states go through #publish(), which also runs the
 * timer that moves the position.
 */
import { channelNames, platform } from "../../platform/index.ts";
import { integerOr, listOrEmpty, textOr } from "../../shared/json/value_or_default.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import type { AirPlayDiagnosticsReport, AirPlayProbe } from "../models/airplay_diagnostics.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import { type CastDevice, requiresAirPlay2Transport } from "../models/cast_device.ts";
import { CastFailure } from "../models/cast_failure.ts";
import { type CastMediaRequest, copyCastRequest } from "../models/cast_media_request.ts";
import type { CastCommandIds, CastProtocolController, ConnectOptions } from "../models/cast_protocol_controller.ts";
import type { DesktopCastLink } from "../models/cast_services.ts";
import {
  type CastSessionState,
  castConnectionStates,
  castPlaybackStates,
  changedSessionState,
  idleCastSessionState,
} from "../models/cast_session_state.ts";
import { memberOr } from "../models/read_failure.ts";
import type { RunningCast } from "../models/running_cast.ts";
import { readAirPlayDevice } from "./airplay_device.ts";
import { airPlayMimeType } from "./airplay_mime_type.ts";
import { readDiagnosticsReport } from "./diagnostics_report.ts";
import { readAirPlayFailure } from "./read_airplay_failure.ts";
import { VideoProducer, withTestVideo } from "./video_producer.ts";

type CastMap = Readonly<Record<string, unknown>>;

const protocol = "airPlay";
/**
 * Used by the probe when a device tells no port; connect() hands the port on as it is.
 */
const defaultPort = 7000;
const tickMs = 1000;

/**
 * Drives receivers through the native core, which speaks their protocol. What they can't read themselves, the platform
 * makes into video for them.
 */
export class AirPlayCastController implements CastProtocolController, AirPlayProbe {
  readonly protocol = protocol;
  readonly diagnostics: AirPlayProbe = this;
  readonly deviceUpdates = new BroadcastStream<readonly CastDevice[]>();
  readonly sessionStates = new BroadcastStream<CastSessionState>();
  readonly #link: DesktopCastLink;
  /**
   * The receivers of the latest report, which replaces the list as a whole.
   */
  #devices = new Map<string, CastDevice>();
  #session = idleCastSessionState(protocol);
  /**
   * Commands and reports are measured against this. It changes with connect() and with the calls
   * that end a session.
   */
  #generationId = 0;
  #initialized = false;
  /**
   * What the platform last agreed to, not what was last asked for, so a failed attempt is made
   * again next time.
   */
  #discoveryGuardOn = false;
  readonly #producer = new VideoProducer();
  /**
   * Numbers the loads. The generation can't tell two loads on the same connection apart, and the
   * older must not touch the producer of the newer.
   */
  #latestLoad = 0;
  /** What a page before this one left running. */
  #running: RunningCast | null = null;
  /** Only while a film plays. */
  #ticking: ReturnType<typeof setInterval> | undefined;

  constructor(link: DesktopCastLink) {
    this.#link = link;
  }

  async initialize(running: RunningCast | null): Promise<void> {
    if (this.#initialized) return;
    // Set before the first wait, so that two calls in a row don't subscribe twice.
    this.#initialized = true;
    this.#running = running;
    // Subscribed before the command below, so that events it sets off are heard.
    this.#link.events.listen(
      (event) => this.#take(event),
      (cause) => {
        const message = pick("El servicio AirPlay dejó de responder.", "The AirPlay service stopped responding.");
        const failure = new CastFailure("connectionLost", message, { cause, retryable: true });
        this.#change({ connection: "failed", failure });
      },
    );
    await this.#command("airplayInitialize");
  }

  async startDiscovery(): Promise<void> {
    await this.#setGuard(true);
    await this.#command("airplayDiscover");
  }

  async stopDiscovery(): Promise<void> {
    try {
      await this.#command("airplayStopDiscovery");
    } finally {
      // The guard goes even when the core fails to stop; the error still reaches the caller.
      await this.#setGuard(false);
    }
  }

  async connect(device: CastDevice, generationId: number, { isReconnect }: ConnectOptions): Promise<void> {
    // Set before the checks, so commands of the earlier generation are refused even if this
    // connection is never made.
    this.#generationId = generationId;
    // Whatever plays ends with the connection on which it was sent
    this.#running = null;
    // Anything but true counts as no, a missing field too. The device's own description, where
    // there is one, explains the refusal better than the general text.
    if (device.extra.senderReady !== true) {
      const message = pick(
        "El receptor fue detectado, pero no anuncia un modo de envío compatible.",
        "The receiver was found, but it doesn't announce a way to send to it that is supported.",
      );
      throw new CastFailure("unsupportedMedia", device.description ?? message);
    }
    // Built from the idle state, so that media, position and failure of the last session don't
    // show through while connecting.
    this.#publish({ ...idleCastSessionState(protocol), connection: "connecting", generationId, device });
    await this.#command("airplayConnect", {
      id: device.id,
      address: device.address,
      port: device.port,
      name: device.name,
      model: device.model,
      features: device.extra.features,
      mediaCodecSender: requiresAirPlay2Transport(device),
      generationId,
      ...(isReconnect && { isReconnect }),
    });
  }

  async load(request: CastMediaRequest, ids: CastCommandIds): Promise<void> {
    this.#requireCurrent(ids);
    const { generationId, requestId } = ids;
    const { url, duration, startPosition } = request;
    if (url === null) {
      const message = pick(
        "AirPlay necesita una URL accesible desde el receptor.",
        "AirPlay needs a URL that the receiver can reach.",
      );
      throw new CastFailure("gatewayFailed", message);
    }
    // Taken before the first wait, for the comparisons further down.
    const load = ++this.#latestLoad;
    const { volume, device } = this.#session;
    // Told before any video is made, so that "loading" and the new film show during that wait.
    this.#change({
      playback: "loading",
      requestId,
      media: request,
      position: startPosition,
      ...(duration !== null && { duration }),
      failure: null,
    });
    const mimeType = airPlayMimeType(request, url);
    const positionMs = Math.round(startPosition);
    // Null for receivers that fetch the URL themselves; then no producer is started, and none is
    // stopped on failure.
    const producerPort = requiresAirPlay2Transport(device)
      ? await this.#producer.start(request, { url, mimeType, positionMs })
      : null;
    // By then the producer works for the newer load.
    if (load !== this.#latestLoad) throw obsolete();
    try {
      // Checked a second time, as the session may have ended while the producer was starting.
      // Inside the try, so that the producer just started is stopped again.
      this.#requireCurrent(ids);
      await this.#command("airplayLoad", {
        url,
        ...(producerPort !== null && { producerPort }),
        mimeType,
        title: request.title,
        ...(request.subtitle !== null && { subtitle: request.subtitle }),
        ...(request.imageUrl !== null && { imageUrl: request.imageUrl }),
        ...(duration !== null && { durationMs: Math.round(duration) }),
        positionMs,
        volume,
        isLive: duration === null,
        generationId,
      });
    } catch (error) {
      // A newer load may have taken over the producer while the command was under way; stopping it
      // then would end that load's video.
      if (producerPort !== null && load === this.#latestLoad) await this.#producer.stop();
      throw error;
    }
  }

  async play(ids: CastCommandIds): Promise<void> {
    // The state isn't touched here or in pause(); it changes when the core reports it.
    this.#requireCurrent(ids);
    await this.#command("airplayPlay", { ...ids });
  }

  async pause(ids: CastCommandIds): Promise<void> {
    this.#requireCurrent(ids);
    await this.#command("airplayPause", { ...ids });
  }

  async seek(position: number, ids: CastCommandIds): Promise<void> {
    this.#requireCurrent(ids);
    // Read before load(), which sets playback to "loading" and so hides that the film was paused.
    const { device, media, playback } = this.#session;
    if (!requiresAirPlay2Transport(device)) {
      await this.#command("airplaySeek", { ...ids, positionMs: Math.round(position) });
      return;
    }
    if (!media) {
      const message = pick(
        "No hay un video AirPlay activo para cambiar de posición.",
        "There is no active AirPlay video to seek in.",
      );
      throw new CastFailure("unavailable", message);
    }
    // The stream is made as it is sent: another place is another stream.
    const end = this.#session.duration ?? media.duration ?? Number.POSITIVE_INFINITY;
    // With a duration of 300,000, a jump to 500,000 goes to 300,000 and one to -5 goes to 0.
    // Without a known duration there is no upper bound.
    const startPosition = Math.round(Math.max(0, Math.min(position, end)));
    // Goes out under the same ids, so a session that ends meanwhile cancels the jump as it would a
    // load.
    await this.load(copyCastRequest(media, { startPosition }), ids);
    if (playback === "paused") await this.#command("airplayPause", { ...ids });
  }

  async setVolume(wanted: number, ids: CastCommandIds): Promise<void> {
    this.#requireCurrent(ids);
    // Without a device, or with one whose volume is fixed, the wish is dropped without an error.
    if (!this.#session.device?.capabilities.canSetVolume) return;
    const volume = clampVolume(wanted);
    await this.#command("airplaySetVolume", { ...ids, volume });
    // Told after the core has agreed, so a refused command leaves the old volume in the state.
    this.#change({ volume });
  }

  async stop(generationId: number): Promise<void> {
    await this.#end("airplayStopCasting", generationId);
  }

  async disconnect(generationId: number): Promise<void> {
    await this.#end("airplayDisconnect", generationId);
  }

  /** Tries the receiver with short connections and a few seconds of test video. */
  async probeCompatibility(device: CastDevice): Promise<AirPlayDiagnosticsReport> {
    // An address of nothing but spaces counts as none.
    const address = device.address?.trim();
    if (device.protocol !== protocol || !address) {
      const message = pick(
        "El receptor AirPlay no tiene una dirección de red válida.",
        "The AirPlay receiver has no valid network address.",
      );
      throw new CastFailure("connectionFailed", message);
    }
    // The test video lasts as long as this callback and is stopped afterwards, even when the
    // command is refused.
    return withTestVideo(async (producerPort) => {
      const answer = await this.#command("airplayProbe", {
        id: device.id,
        address,
        port: device.port ?? defaultPort,
        name: device.name,
        model: device.model ?? "",
        features: device.extra.features ?? "",
        statusFlags: device.extra.statusFlags ?? "",
        producerPort,
      });
      return readDiagnosticsReport(answer);
    });
  }

  async #command(name: string, argumentMap: CastMap = {}): Promise<CastMap> {
    const answer = await this.#link.sendDesktopCastCommand(name, argumentMap);
    // Only an explicit false is a refusal; an answer without the field passes.
    if (answer.ok === false) throw readAirPlayFailure(answer);
    return answer;
  }

  #requireCurrent({ generationId }: CastCommandIds): void {
    if (generationId !== this.#generationId) throw obsolete();
  }

  #publish(state: CastSessionState): void {
    this.#session = state;
    // A timer that already runs is kept; otherwise each report of a playing film would add
    // another. In the other states it is cleared and the field becomes undefined, so that the next
    // playing state starts a new one.
    if (state.playback === "playing") this.#ticking ??= setInterval(() => this.#tick(), tickMs);
    else this.#ticking = void clearInterval(this.#ticking);
    this.sessionStates.emit(state);
  }

  #change(changes: Parameters<typeof changedSessionState>[1]): void {
    // The generation is put in last, so changes can't bring back an older one.
    this.#publish({ ...changedSessionState(this.#session, changes), generationId: this.#generationId });
  }

  async #end(command: string, generationId: number): Promise<void> {
    // Set before the first wait: a load still waiting for its producer then fails at its next
    // check instead of reaching the receiver. The idle state follows once the core has accepted
    // the command.
    this.#generationId = generationId;
    await this.#producer.stop();
    await this.#command(command, { generationId });
    this.#publish({ ...idleCastSessionState(protocol), generationId });
  }

  /** Discovery works without it, if less well. */
  async #setGuard(on: boolean): Promise<void> {
    if (on === this.#discoveryGuardOn) return;
    try {
      await platform()
        .channel(channelNames.cast)
        .invoke(on ? "startDiscoveryGuard" : "stopDiscoveryGuard");
      // Noted after the call has succeeded; a failure is swallowed and leaves the old value.
      this.#discoveryGuardOn = on;
    } catch {}
  }

  #take(event: CastMap): void {
    if (event.type === "devices" && Array.isArray(event.devices)) {
      // Entries that can't be read as a device vanish here. Of two with the same id, the map below
      // keeps the later one.
      const devices = listOrEmpty(event.devices).flatMap((told) => readAirPlayDevice(told) ?? []);
      this.#devices = new Map(devices.map((device) => [device.id, device]));
      this.deviceUpdates.emit([...this.#devices.values()]);
    } else if (event.type === "session" && event.protocol === protocol) {
      this.#takeReport(event);
    }
  }

  #takeReport(report: CastMap): void {
    const before = this.#session;
    // A missing generation, or 0, means the current one. With 1 current, a report for 9 is dropped
    // whole.
    const generationId = integerOr(report.generationId, 0) || this.#generationId;
    if (generationId !== this.#generationId) return;
    // An unknown word keeps the playback that was there.
    const playback = memberOr(castPlaybackStates, report.playback, before.playback);
    // Most fields missing from a report keep their value, but not all: the request falls back to
    // 0, and a report without an error code clears the failure. A film left running by an earlier
    // page fills in the media as long as none was loaded here and playback isn't idle.
    this.#publish({
      protocol,
      connection: memberOr(castConnectionStates, report.connection, before.connection),
      playback,
      sessionId: null,
      generationId,
      requestId: integerOr(report.requestId, 0),
      device: typeof report.deviceId === "string" ? this.#deviceOf(report.deviceId) : before.device,
      media: before.media ?? (playback === "idle" ? null : (this.#running?.media ?? null)),
      position: integerOr(report.positionMs, before.position),
      duration: integerOr(report.durationMs, before.duration),
      volume: typeof report.volume === "number" ? clampVolume(report.volume) : before.volume,
      muted: false,
      canSeek: typeof report.canSeek === "boolean" ? report.canSeek : before.canSeek,
      failure: textOr(report.errorCode, null) === null ? null : readAirPlayFailure(report),
      updatedAt: Date.now(),
    });
  }

  #deviceOf(id: string): CastDevice | null {
    const running = this.#running?.device;
    // A receiver left running may report before discovery has found it; the remembered device
    // serves until then.
    return this.#devices.get(id) ?? (running?.id === id ? running : null);
  }

  /** Between the core's reports the film goes on. */
  #tick(): void {
    const { playback, position, duration, updatedAt } = this.#session;
    // Without a duration, or with 0, there is no end to stop at, so the position waits for the
    // next report.
    if (playback !== "playing" || !duration) return;
    // Counted from the time of the last state, not from the number of ticks: 10,000 told one
    // second ago gives 11,000, even if a tick came late.
    const next = Math.min(duration, Math.round(position + Date.now() - updatedAt));
    // At the end of the film nothing moves any more, and no further states are sent.
    if (next > position) this.#change({ position: next });
  }
}

function obsolete(): CastFailure {
  const message = pick(
    "El comando AirPlay pertenece a una sesión anterior.",
    "The AirPlay command belongs to an earlier session.",
  );
  // The code "cancelled" sets a command that was overtaken apart from one that the receiver
  // refused.
  return new CastFailure("cancelled", message);
}

function clampVolume(volume: number): number {
  return Math.min(1, Math.max(0, volume));
}
