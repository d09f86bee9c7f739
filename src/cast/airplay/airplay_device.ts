/*
 * Turns an untyped description of a receiver into a `CastDevice`, or into null when the protocol,
 * the id or the name isn't what it must be. The other members are read leniently, each with its
 * own fallback, so one bad value doesn't cost the whole receiver.
 */
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { integerOr, listOrEmpty, objectOrEmpty, textOr } from "../../shared/json/value_or_default.ts";
import { pick } from "../../ui_kit/texts/app_localizations.ts";
import type { CastDevice } from "../models/cast_device.ts";

/** Null for what is no AirPlay receiver with an id and a name. */
export function readAirPlayDevice(told: unknown): CastDevice | null {
  if (!isJsonObject(told) || told.protocol !== "airPlay") return null;
  const { id, name } = told;
  if (typeof id !== "string" || typeof name !== "string") return null;
  const extra = objectOrEmpty(told.extra);
  // Each flag has to be literally true. With all three, seeking and volume count as possible even
  // if `capabilities` denies them, and `extra` gains the transport to use.
  const senderReady =
    extra.reachable === true && extra.supportsVideoV2 === true && extra.supportsTransientPairing === true;
  const capabilities = objectOrEmpty(told.capabilities);
  const description = textOr(told.description, null);
  return {
    id,
    name,
    address: textOr(told.address, null),
    port: integerOr(told.port, null),
    protocol: "airPlay",
    model: textOr(told.model, null),
    description: pick(description, textOr(told.englishDescription, description)),
    capabilities: {
      mimeTypes: new Set(listOrEmpty(capabilities.mimeTypes).filter((type) => typeof type === "string")),
      protocolInfo: new Set(),
      canSeek: senderReady || capabilities.canSeek === true,
      canSetVolume: senderReady || capabilities.canSetVolume === true,
    },
    extra: { ...extra, ...(senderReady && { senderReady, requiredTransport: "mediaCodecAirPlay2" }) },
  };
}
