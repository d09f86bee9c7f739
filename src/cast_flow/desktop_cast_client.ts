/*
 * Turns commands for the core's sender into awaited answers, and the core's raw events into the
 * shapes that listeners of the link expect. Commands go out with a request number, by which the
 * pending table finds the answer in the response stream. Events take a separate path: device
 * changes update a map that is then published in full, while session and diagnostic events pass
 * through with a type added.
 */
import { BroadcastStream } from "../cast/models/broadcast_stream.ts";
import type { DesktopCastLink } from "../cast/models/cast_services.ts";
import { PendingRequestTable, SignalTimeoutError, send, signalStream } from "../core_bridge/index.ts";
import { jsonMapOrEmpty } from "../shared/json/json_in_text.ts";
import { isJsonObject, type JsonObject, jsonText } from "../shared/json/ordered_json.ts";
import { integerOr, textOr } from "../shared/json/value_or_default.ts";

type CastMap = Readonly<Record<string, unknown>>;

const answerTimeoutMs = 35_000;

/** The way to the core's own sender: answers find their commands, and its receivers are always told as a whole. */
export class DesktopCastClient implements DesktopCastLink {
  readonly events = new BroadcastStream<CastMap>();
  readonly #commands = new PendingRequestTable(signalStream("DesktopCastResponse"), answerTimeoutMs);
  /**
   * In order of first appearance; a receiver told again keeps its place, since setting an existing
   * key doesn't move it.
   */
  readonly #devices = new Map<string, JsonObject>();

  constructor() {
    signalStream("DesktopCastEvent").listen(({ eventJson }) => this.#take(jsonMapOrEmpty(eventJson)));
  }

  /** A refusal is an answer too, with "ok" false. */
  async sendDesktopCastCommand(command: string, argumentMap: CastMap): Promise<CastMap> {
    // A missing generation counts as 0 and a negative one is raised to it: -3 is sent as 0n.
    const generationId = BigInt(Math.max(0, integerOr(argumentMap.generationId, 0)));
    const argsJson = jsonText(argumentMap);
    try {
      const { ok, errorCode, message, payloadJson } = await this.#commands.request((id) =>
        send("DesktopCastCommand", { requestId: BigInt(id), generationId, command, argsJson }),
      );
      // The payload is spread first, so on a refusal the answer's own errorCode and message win
      // over fields of the same name in it.
      return { ok, ...jsonMapOrEmpty(payloadJson), ...(!ok && { errorCode, message }) };
    } catch (error) {
      // Silence becomes an ordinary refusal, so callers need one check of "ok"; other errors are
      // still thrown.
      if (!(error instanceof SignalTimeoutError)) throw error;
      return { ok: false, errorCode: "timeout", message: "Desktop Cast command timed out." };
    }
  }

  #take(event: JsonObject): void {
    const { kind, device, error } = event;
    if (kind === "deviceUpsert" && isJsonObject(device) && typeof device.id === "string") {
      this.#devices.set(keyOf(device), device);
      this.#publishDevices();
    } else if (kind === "deviceRemoved" && typeof event.id === "string") {
      this.#devices.delete(keyOf(event));
      this.#publishDevices();
    } else if (kind === "session") {
      // An error object is also flattened into errorCode and message; an error of another type
      // stays as it came.
      this.events.emit({
        ...event,
        type: kind,
        ...(isJsonObject(error) && { errorCode: error.code, message: error.message }),
      });
    } else if (kind === "diagnostic") {
      this.events.emit({ ...event, type: kind });
    }
  }

  #publishDevices(): void {
    this.events.emit({ type: "devices", devices: [...this.#devices.values()] });
  }
}

/**
 * An id is unique only within its protocol, so both make the key. A removal has to name the same
 * protocol as the upsert did, or none if that had none.
 */
function keyOf({ protocol, id }: JsonObject): string {
  return `${textOr(protocol, "unknown")}:${id}`;
}
