/*
 * Passes commands to the platform's cast channel and builds one session state out of its reports.
 * Initializing registers the listeners and has to come before reports can arrive. Each connection
 * has a generation id: commands with another one are rejected and reports with another one
 * dropped, so a former connection can't change the present state. Each new state is stored and
 * sent to listeners in one step, and the stored one fills in what the next report leaves out.
 */
import { channelNames, platform } from "../../platform/index.ts";
import type { CastAnswer, CastCalls, CastReceiver, CastSessionReport } from "../../shared/channels/cast.ts";
import type { Caller } from "../../shared/channels/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { log } from "../../shared/log.ts";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import { type CastDevice, undeclaredCapabilities } from "../models/cast_device.ts";
import type { CastMediaRequest } from "../models/cast_media_request.ts";
import type { CastCommandIds, CastProtocolController, ConnectOptions } from "../models/cast_protocol_controller.ts";
import {
  type CastSessionState,
  castConnectionStates,
  castPlaybackStates,
  changedSessionState,
  idleCastSessionState,
} from "../models/cast_session_state.ts";
import { castFailure, memberOr, readCastFailure } from "../models/read_failure.ts";
import type { RunningCast } from "../models/running_cast.ts";

const protocol = "googleCast";
/** How long to wait before each look for the session after the application comes back. */
const resyncWaitsMs = [250, 750, 1500, 2500];

/** The platform's own sender does the work; this keeps the state of its session. */
export class GoogleCastController implements CastProtocolController {
  readonly protocol = protocol;
  readonly deviceUpdates = new BroadcastStream<readonly CastDevice[]>();
  readonly sessionStates = new BroadcastStream<CastSessionState>();
  readonly #stopOnAppTerminated = false;
  /**
   * Reports may name only a device id; this is where the rest is looked up.
   */
  #devices = new Map<string, CastDevice>();
  #session = idleCastSessionState(protocol);
  /**
   * Set by connect, stop and disconnect; it decides which commands and reports still count.
   */
  #generationId = 0;
  #requestId = 0;
  #initialized = false;
  #resyncRunning = false;
  /** What the receiver was given before it was connected. */
  #running: RunningCast | null = null;

  async initialize(running: RunningCast | null): Promise<void> {
    if (this.#initialized) return;
    // Set before the first wait, so a second call in the meantime can't register the listeners
    // twice.
    this.#initialized = true;
    // Must be there before the listeners are, because a report may need it to find its film.
    this.#running = running;
    platform().lifecycle.onChange((state) => {
      if (state === "resumed") void this.#resync();
    });
    const failed = (error: unknown) => this.sessionStates.emitError(error);
    platform()
      .events(channelNames.castDevices)
      .listen({
        data: (receivers) => this.#takeReceivers(receivers),
        error: (error) => this.deviceUpdates.emitError(error),
      });
    platform()
      .events(channelNames.castSession)
      .listen({ data: (report) => this.#takeReport(report), error: failed });
    // Asked last, so that reports which follow from it find a listener.
    await this.#ask("initialize", { stopOnAppTerminated: this.#stopOnAppTerminated });
  }

  async startDiscovery(): Promise<void> {
    await this.#ask("discover", {});
  }

  async stopDiscovery(): Promise<void> {
    await this.#ask("stopDiscovery", {});
  }

  async connect(device: CastDevice, generationId: number, { running, isReconnect }: ConnectOptions): Promise<void> {
    // Taken over before the platform is asked: reports that come while it connects already belong
    // to the new generation, and those of the old one are dropped.
    this.#generationId = generationId;
    this.#running = running;
    this.#publish({ ...idleCastSessionState(protocol), connection: "connecting", generationId, device });
    // The reconnect mark is sent only when it is true; spreading false adds nothing.
    await this.#ask("connect", { deviceId: device.id, generationId, ...(isReconnect && { isReconnect }) });
  }

  async load(request: CastMediaRequest, ids: CastCommandIds): Promise<void> {
    // Both checks come before any change, so a rejected load leaves the state and the request id
    // as they were.
    this.#requireCurrent(ids);
    const { url, duration } = request;
    if (url === null) throw castFailure("gatewayFailed", "Google Cast needs a receiver-accessible media URL.");
    this.#requestId = ids.requestId;
    // Published before the platform answers. Reports carry no media, so the request stored here is
    // what later states show as the film.
    this.#publish({
      ...changedSessionState(this.#session, {
        playback: "loading",
        requestId: ids.requestId,
        media: request,
        failure: null,
      }),
      generationId: ids.generationId,
    });
    // Segment formats that are null are left out altogether, while a null duration is sent as
    // null. Times go out as whole milliseconds.
    await this.#ask("load", {
      requestId: ids.requestId,
      generationId: ids.generationId,
      mediaId: request.mediaId,
      ...(request.hlsSegmentFormat !== null && { hlsSegmentFormat: request.hlsSegmentFormat }),
      ...(request.hlsVideoSegmentFormat !== null && { hlsVideoSegmentFormat: request.hlsVideoSegmentFormat }),
      url,
      mimeType: request.mimeType,
      title: request.title,
      subtitle: request.subtitle,
      imageUrl: request.imageUrl,
      subtitles: request.subtitles,
      durationMs: duration === null ? null : Math.round(duration),
      positionMs: Math.round(request.startPosition),
    });
  }

  async play(ids: CastCommandIds): Promise<void> {
    await this.#ask("play", this.#begin(ids));
  }

  async pause(ids: CastCommandIds): Promise<void> {
    await this.#ask("pause", this.#begin(ids));
  }

  async seek(position: number, ids: CastCommandIds): Promise<void> {
    await this.#ask("seek", { ...this.#begin(ids), positionMs: Math.round(position) });
  }

  async setVolume(volume: number, ids: CastCommandIds): Promise<void> {
    // The ids are checked first, then the volume is brought into the range from 0 to 1, so -0.2 is
    // sent as 0.
    await this.#ask("setVolume", { ...this.#begin(ids), volume: Math.min(1, Math.max(0, volume)) });
  }

  async stop(generationId: number): Promise<void> {
    // Nothing is checked here: the given generation becomes the current one, and commands with an
    // earlier one are rejected from now on.
    this.#generationId = generationId;
    await this.#ask("stopCasting", { generationId });
    // Reached only when the platform agreed; after a failure the last state stays published.
    this.#publish({ ...idleCastSessionState(protocol), generationId });
  }

  async disconnect(generationId: number): Promise<void> {
    this.#generationId = generationId;
    await this.#ask("disconnect", { generationId });
    this.#publish({ ...idleCastSessionState(protocol), generationId });
  }

  /**
   * All calls to the platform go through here, so a refusal told in an answer becomes a thrown
   * failure in one place. Only an explicit false counts as refusal; an empty answer passes.
   */
  readonly #ask: Caller<CastCalls> = async (method, ...args) => {
    const answer = await platform()
      .channel(channelNames.cast)
      .invoke(method, ...args);
    const { ok } = (answer ?? {}) as CastAnswer;
    if (ok === false) throw readCastFailure({ ...answer }, "Google Cast command failed.");
    return answer;
  };

  /**
   * Takes a command on: the request id is remembered for reports that name none, but not when the
   * generation is obsolete, since the check throws first.
   */
  #begin({ requestId, generationId }: CastCommandIds): CastCommandIds {
    this.#requireCurrent({ requestId, generationId });
    this.#requestId = requestId;
    return { requestId, generationId };
  }

  #requireCurrent({ generationId }: CastCommandIds): void {
    if (generationId === this.#generationId) return;
    throw castFailure("cancelled", "The Google Cast command belongs to an obsolete session.");
  }

  #publish(state: CastSessionState): void {
    this.#session = state;
    this.sessionStates.emit(state);
  }

  #takeReceivers(receivers: readonly CastReceiver[]): void {
    // The list comes from outside the program, so its type is checked at run time and anything
    // else leaves the devices as they are.
    if (!Array.isArray(receivers)) return;
    const named = receivers.filter((receiver) => typeof receiver?.id === "string" && typeof receiver.name === "string");
    // The list replaces the former one whole, so receivers that are no longer told disappear. For
    // a repeated id the last entry counts.
    this.#devices = new Map(named.map((receiver) => [receiver.id, castDevice(receiver)]));
    this.deviceUpdates.emit([...this.#devices.values()]);
  }

  #takeReport(report: CastSessionReport): void {
    if (!isJsonObject(report)) return;
    const before = this.#session;
    // A missing generation, and also 0, stands for the current one. With 8 as current, a report
    // without an id is taken and one with 7 is dropped.
    const generationId = report.generationId || this.#generationId;
    if (generationId !== this.#generationId) return;
    const playback = memberOr(castPlaybackStates, report.playback, before.playback);
    // The film from before this page belongs only to the session it ran in, and an idle receiver
    // has none.
    const running = playback !== "idle" && report.sessionId === this.#running?.sessionId ? this.#running : null;
    // Connection, playback, duration, volume, mute and seekability keep their last value when the
    // report doesn't tell them or tells an unknown state. Session id, position and failure don't:
    // they fall back to null, 0 and null. Media already known wins over the running cast's, which
    // only fills a gap.
    this.#publish({
      protocol,
      connection: memberOr(castConnectionStates, report.connection, before.connection),
      playback,
      sessionId: report.sessionId ?? null,
      generationId,
      requestId: report.requestId ?? this.#requestId,
      device: this.#deviceOf(report),
      media: before.media ?? running?.media ?? null,
      position: report.positionMs ?? 0,
      duration: report.durationMs ?? before.duration,
      volume: report.volume ?? before.volume,
      muted: report.muted ?? before.muted,
      canSeek: report.canSeek ?? before.canSeek,
      failure: report.errorCode === undefined ? null : readCastFailure({ ...report }, "Google Cast command failed."),
      updatedAt: Date.now(),
    });
  }

  #deviceOf({ deviceId, deviceName, deviceAddress }: CastSessionReport): CastDevice | null {
    // A report without a device id is about the device already in the state.
    if (deviceId === undefined) return this.#session.device;
    const unlisted = {
      id: deviceId,
      name: deviceName ?? "Chromecast",
      ...(deviceAddress && { address: deviceAddress }),
    };
    // The discovered entry is preferred, since it can also hold port, model and description.
    return this.#devices.get(deviceId) ?? castDevice(unlisted);
  }

  /** A session may have begun, changed or ended while nobody listened. */
  async #resync(): Promise<void> {
    // Several returns in quick succession share one series of looks.
    if (this.#resyncRunning) return;
    this.#resyncRunning = true;
    try {
      for (const [attempt, waitMs] of resyncWaitsMs.entries()) {
        await new Promise((waited) => setTimeout(waited, waitMs));
        // Only the last look, with index 3, allows the answer that nothing is connected; the
        // earlier ones leave the platform time to find its session again.
        const answer = await this.#ask("syncSession", { allowDisconnected: attempt === resyncWaitsMs.length - 1 });
        if (answer.ok && answer.sessionPresent) return;
      }
    } catch (error) {
      // An error ends the whole series, not just one look, and stays here because nobody awaits
      // the result.
      log(`Google Cast session resync failed: ${error}`, { name: "lumora_cast" });
    } finally {
      // Runs after the early return as well; otherwise no later return of the application could
      // look again.
      this.#resyncRunning = false;
    }
  }
}

/**
 * Details that the platform leaves out become null, so lists and reports yield devices of the same
 * shape.
 */
function castDevice({ id, name, address, port, model, description }: CastReceiver): CastDevice {
  return {
    id,
    name,
    address: address ?? null,
    port: port ?? null,
    protocol,
    model: model ?? null,
    description: description ?? null,
    capabilities: undeclaredCapabilities,
    extra: {},
  };
}
