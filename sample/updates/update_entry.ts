/*
 * Builds a channel's update entry and signs it, describing the package from updatePackage when an
 * offer is wanted.
 */
import { createHash, type KeyObject } from "node:crypto";
import { signedDocument } from "../signing.ts";
import { offeredVersion, updatePackage } from "./update_package.ts";

export type UpdateOffer = "none" | "optional" | "forced";

/** The signed entry of the channel: nothing newer than what runs, unless an offer is asked for. */
export function updateEntry(channel: string, offer: UpdateOffer, worldUrl: string, key: KeyObject): string {
  // Returns before updatePackage is called, so no package is built for this answer.
  if (offer === "none") return signedDocument({ channel, versionCode: 1, minVersionCode: 1 }, key);
  // parseInt stops at the first dot, so "90.0.0" becomes 90 and then 900000.
  const version = Number.parseInt(offeredVersion, 10) * 10_000;
  const content = updatePackage();
  return signedDocument(
    {
      channel,
      versionCode: version,
      minVersionCode: offer === "forced" ? version : 1,
      versionName: offeredVersion,
      notes: "Paquete de prueba · Test package",
      apks: {
        universal: {
          url: `${worldUrl}/updates/lumora.apk`,
          sha256: createHash("sha256").update(content).digest("hex"),
          size: content.length,
        },
      },
    },
    key,
  );
}
