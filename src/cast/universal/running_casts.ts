import { channelNames, platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { type CastDevice, deviceKey } from "../models/cast_device.ts";
import type { CastGatewaySession } from "../models/cast_gateway_session.ts";
import type { CastMediaRequest } from "../models/cast_media_request.ts";
import type { CastSessionState } from "../models/cast_session_state.ts";
import type { RunningCast } from "../models/running_cast.ts";

const keepEveryMs = 5000;
/** A film that stopped this near its end has ended. */
const endMs = 10_000;

/** Remembers what the receiver was given, beyond this page: the host keeps it as long as it runs. */
export class RunningCasts {
  #cast: RunningCast | null = null;
  #keptAt = 0;

  /** What a page before this one left running. */
  async read(): Promise<RunningCast | null> {
    try {
      const answer = await channel().invoke("readRunningCast");
      this.#cast = answer.ok && answer.text ? decode(answer.text) : null;
    } catch (error) {
      log(`What runs on a receiver is not known: ${errorText(error)}`, { name: "lumora_cast" });
    }
    return this.#cast;
  }

  /** What that receiver was given last. */
  on(device: CastDevice): RunningCast | null {
    return this.#cast && deviceKey(this.#cast.device) === deviceKey(device) ? this.#cast : null;
  }

  get gatewaySession(): CastGatewaySession | null {
    return this.#cast?.gatewaySession ?? null;
  }

  /** What plays on where nobody steers it. */
  get leftMedia(): CastMediaRequest | null {
    return this.#cast?.isLeft ? this.#cast.media : null;
  }

  /** Where the film goes on that the receiver has stopped. */
  get resumePosition(): number {
    const { position = 0, duration = null } = this.#cast ?? {};
    return duration !== null && duration - position < endMs ? 0 : position;
  }

  begin(cast: RunningCast): void {
    this.#cast = cast;
    this.#keep(cast);
  }

  /** Answers whether a film that was left is steered from here again. */
  note({ playback, position, duration, media }: CastSessionState): boolean {
    const isMoving = playback === "playing" || playback === "paused";
    if (!this.#cast || !isMoving || position === 0 || media?.mediaId !== this.#cast.media.mediaId) return false;
    const { isLeft } = this.#cast;
    this.#cast = { ...this.#cast, position, duration, isLeft: false };
    if (isLeft || Date.now() - this.#keptAt >= keepEveryMs) this.#keep(this.#cast);
    return isLeft;
  }

  /** The receiver may play on, but only who connects to it again gets its film back. */
  leave(): void {
    if (!this.#cast || this.#cast.isLeft) return;
    // Its films end with the connection
    if (this.#cast.device.protocol === "airPlay") return void this.forget();
    this.#cast = { ...this.#cast, isLeft: true };
    this.#keep(this.#cast);
  }

  forget(): void {
    if (this.#cast) this.#keep(null);
    this.#cast = null;
  }

  #keep(cast: RunningCast | null): void {
    this.#keptAt = Date.now();
    channel()
      .invoke("keepRunningCast", { text: cast && encode(cast) })
      .catch((error) => log(`What runs is not remembered: ${errorText(error)}`, { name: "lumora_cast" }));
  }
}

function encode(cast: RunningCast): string {
  return JSON.stringify(cast, (_, value) => (value instanceof Set ? [...value] : value));
}

function decode(text: string): RunningCast {
  const cast = JSON.parse(text);
  const { capabilities } = cast.device;
  const { mimeTypes, protocolInfo } = capabilities;
  const sets = { mimeTypes: new Set(mimeTypes), protocolInfo: new Set(protocolInfo) };
  return { ...cast, device: { ...cast.device, capabilities: { ...capabilities, ...sets } } };
}

function channel() {
  return platform().channel(channelNames.cast);
}
