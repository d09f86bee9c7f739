/*
 * Plays films on a receiver over a control connection that is already sealed. `begin` is the way
 * to an instance: it sends SETUP, opens the event connection on the port that the answer names,
 * and then sends RECORD. After that, playback commands go out as HTTP/1.1 requests, and the volume
 * goes through parameters of an rtsp address. Most answers pass through `accepted`, which turns a
 * status outside 200 to 299 into a `CastRefused`. The session owns both connections once it
 * exists, and `close` ends them.
 */
import { randomBytes, randomUUID } from "node:crypto";
import { appName } from "../../../src/shared/app_name.ts";
import type { JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { CastRefused } from "../cast_refusal.ts";
import type { ControlAnswer, ControlConnection, ControlRequest } from "./control_connection.ts";
import { openEventConnection } from "./event_connection.ts";
import { propertyListType, readPropertyList, writePropertyList } from "./property_list.ts";

/** How the receiver plays what it was told to. Times in milliseconds. */
export interface ReceiverPlayback {
  readonly positionMs: number;
  readonly durationMs: number;
  /**
   * 0 also when the receiver names no rate.
   */
  readonly rate: number;
  /**
   * True when the buffer is reported empty and the receiver doesn't say that it will keep up.
   */
  readonly isWaiting: boolean;
}

/** Of the volume, in decibels. */
const fullRange = 30;

/** Looks like the address of a network card that nobody has made. */
const ownId = `02:${randomBytes(5).toString("hex").match(/../g)!.join(":").toUpperCase()}`;

/** A sealed connection on which the receiver plays films by their address. */
export class ReceiverSession {
  readonly #control: ControlConnection;
  readonly #closeEvents: () => void;

  private constructor(control: ControlConnection, closeEvents: () => void) {
    this.#control = control;
    this.#closeEvents = closeEvents;
  }

  /** `control` has to be sealed with `sessionKey`. */
  static async begin(control: ControlConnection, address: string, sessionKey: Buffer): Promise<ReceiverSession> {
    // A random number from 0 to 2^32 - 1 names the session. SETUP and RECORD must use the same
    // address, so it is made once.
    const session = `rtsp://${control.localAddress}/${Math.floor(Math.random() * 2 ** 32)}`;
    const setUp = await control.request("SETUP", session, {
      headers: { "Content-Type": propertyListType },
      body: writePropertyList({
        deviceID: ownId,
        sessionUUID: randomUUID().toUpperCase(),
        timingProtocol: "None",
        isMultiSelectAirPlay: false,
        groupContainsGroupLeader: false,
        model: appName,
        name: appName,
        osName: appName,
        sourceVersion: "550.10",
      }),
    });
    // A body that can't be read gives null and then an empty object, so it ends in the same
    // refusal as a list without a port.
    const { eventPort } = readPropertyList(accepted(setUp).body) ?? {};
    if (typeof eventPort !== "number" || eventPort < 1) {
      throw new CastRefused("connectionFailed", "The receiver's answer names no port for events.");
    }
    const closeEvents = await openEventConnection(address, eventPort, sessionKey);
    try {
      accepted(await control.request("RECORD", session));
    } catch (error) {
      // No session exists yet that could close the events later, so it has to happen here.
      // `control` stays open for the caller, who still owns it.
      closeEvents();
      throw error;
    }
    return new ReceiverSession(control, closeEvents);
  }

  async play(url: string, positionMs: number): Promise<void> {
    // Positions are milliseconds in this class and seconds for the receiver: 90500 is sent as
    // 90.5. Each call gets a new `uuid`, also for the same film.
    const body: JsonObject = {
      "Content-Location": url,
      "Start-Position-Seconds": positionMs / 1000,
      uuid: randomUUID().toUpperCase(),
      streamType: 1,
      mediaType: "file",
      rate: 1,
    };
    await this.#post("/play", { headers: { "Content-Type": propertyListType }, body: writePropertyList(body) });
  }

  async setRate(rate: 0 | 1): Promise<void> {
    await this.#post(`/rate?value=${rate.toFixed(6)}`);
  }

  async seek(positionMs: number): Promise<void> {
    // 90500 becomes `/scrub?position=90.500000`.
    await this.#post(`/scrub?position=${(positionMs / 1000).toFixed(6)}`);
  }

  async stop(): Promise<void> {
    await this.#post("/stop");
  }

  /** 0 to 1; null when the receiver doesn't tell. */
  async volume(): Promise<number | null> {
    const request = { headers: { "Content-Type": "text/parameters" }, body: Buffer.from("volume\r\n") };
    const { status, body } = await this.#control.request("GET_PARAMETER", this.#volumeAddress, request);
    // Finds the line wherever it stands in the body. Without a match the empty text parses to NaN,
    // which gives null below.
    const decibels = Number.parseFloat(/^volume:\s*(\S+)/im.exec(String(body))?.[1] ?? "");
    // -15 decibels give 1 - 15 / 30 = 0.5. The value for silence, -144, would give -3.8 and is
    // raised to 0. A refused question counts as "doesn't tell" and doesn't throw.
    return status !== 200 || Number.isNaN(decibels) ? null : Math.min(1, Math.max(0, 1 + decibels / fullRange));
  }

  /** 0 to 1. */
  async setVolume(level: number): Promise<void> {
    // In decibels from full volume; this one means silence.
    const decibels = level === 0 ? -144 : (level - 1) * fullRange;
    // Level 0.5 gives (0.5 - 1) * 30 = -15, sent as `volume: -15.000000`. The level isn't limited
    // here, so callers have to keep it within 0 to 1.
    const body = Buffer.from(`volume: ${decibels.toFixed(6)}\r\n`);
    accepted(
      await this.#control.request("SET_PARAMETER", this.#volumeAddress, {
        headers: { "Content-Type": "text/parameters" },
        body,
      }),
    );
  }

  /** Null while it has no film ready. */
  async playback(): Promise<ReceiverPlayback | null> {
    const answer = accepted(await this.#control.request("GET", "/playback-info", { protocol: "HTTP/1.1" }));
    const info = readPropertyList(answer.body) ?? {};
    if (info.error) throw new CastRefused("loadFailed", "The receiver could not play the media.");
    const { position, duration, rate } = info;
    // Only an explicit false counts as not ready, since a receiver may leave the field out.
    // Without a numeric position and duration there is nothing to report either.
    if (info.readyToPlay === false || typeof position !== "number" || typeof duration !== "number") return null;
    return {
      positionMs: Math.max(0, Math.round(position * 1000)),
      durationMs: Math.max(0, Math.round(duration * 1000)),
      rate: typeof rate === "number" ? rate : 0,
      isWaiting: info.playbackBufferEmpty === true && info.playbackLikelyToKeepUp !== true,
    };
  }

  /** Receivers leave a sender that is silent for long. */
  async keepAlive(): Promise<void> {
    // The status isn't looked at: a receiver that refuses this request doesn't end the session.
    await this.#control.request("POST", "/feedback");
  }

  close(): void {
    this.#closeEvents();
    this.#control.close();
  }

  get #volumeAddress(): string {
    return `rtsp://${this.#control.localAddress}/volume`;
  }

  async #post(path: string, request: ControlRequest = {}): Promise<void> {
    // `protocol` comes last, so that it wins over one in `request`.
    accepted(await this.#control.request("POST", path, { ...request, protocol: "HTTP/1.1" }));
  }
}

function accepted(answer: ControlAnswer): ControlAnswer {
  if (answer.status >= 200 && answer.status < 300) return answer;
  throw new CastRefused("commandFailed", `The receiver refused the command: ${answer.status}`);
}
