/*
 * Reads what a receiver sends back: a status message yields the ids of a running application, and
 * the pending answer to a command yields either success or a CastRefused.
 */
import { isJsonObject, type JsonObject } from "../../../src/shared/json/ordered_json.ts";
import { listOrEmpty, objectOrEmpty, textOr } from "../../../src/shared/json/value_or_default.ts";
import { CastRefused } from "../cast_refusal.ts";
import { SilentReceiverError } from "./receiver_connection.ts";

export interface Application {
  readonly sessionId: string;
  readonly transportId: string;
}

/** The running application that fits. */
export function readApplication(message: JsonObject, fits: (application: JsonObject) => boolean): Application | null {
  const { applications } = objectOrEmpty(message.status);
  const found = listOrEmpty(applications).filter(isJsonObject).find(fits);
  // An application that lacks either id as text counts as not found, just like no fit at all.
  const [sessionId, transportId] = [textOr(found?.sessionId, null), textOr(found?.transportId, null)];
  return sessionId !== null && transportId !== null ? { sessionId, transportId } : null;
}

/** Receivers answer a command with their new status, and a refusal with its reason. */
export async function accepted(
  answer: Promise<JsonObject>,
  errorCode = "commandFailed",
  message = "The receiver refused the command.",
): Promise<void> {
  try {
    const { type } = await answer;
    if (type === "MEDIA_STATUS" || type === "RECEIVER_STATUS") return;
    // A cancelled load keeps its own code, whatever errorCode the caller gave.
    throw new CastRefused(type === "LOAD_CANCELLED" ? "cancelled" : errorCode, message);
  } catch (error) {
    // A connection that ends while the answer is pending also arrives here as silence. The
    // CastRefused thrown above passes on unchanged.
    if (error instanceof SilentReceiverError) throw new CastRefused("timeout", error.message, true);
    throw error;
  }
}
