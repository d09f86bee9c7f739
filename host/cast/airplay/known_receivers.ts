import { CastRefused } from "../cast_refusal.ts";
import { RememberedKeys } from "../remembered_keys.ts";
import type { ControlConnection } from "./control_connection.ts";
import { readPropertyList } from "./property_list.ts";

/** Remembers the key of each receiver that was met, so that no other can quietly take its place. */
export class KnownReceivers {
  readonly #keys = new RememberedKeys();

  /** Asks the receiver what it is. Fails when it is not the one with this id, or `isKnown` and has another key now. */
  async meet(connection: ControlConnection, id: string, isKnown: boolean): Promise<void> {
    const { status, body } = await connection.request("GET", "/info");
    const info = readPropertyList(body);
    // Some answer "200" with nothing to everything.
    if (status !== 200 || !info || Object.keys(info).length === 0) {
      throw new CastRefused("connectionFailed", `The receiver says nothing of itself: ${status}`);
    }
    const toldId = typeof info.deviceID === "string" ? info.deviceID.toLowerCase() : id;
    const key = Buffer.isBuffer(info.pk) ? info.pk.toString("hex") : "";
    const known = isKnown ? this.#keys.expected(id) : null;
    if (toldId !== id.toLowerCase() || (known !== null && known !== key)) {
      throw new CastRefused("connectionFailed", "Another device answers in the receiver's place.");
    }
    this.#keys.met(id, key);
  }
}
