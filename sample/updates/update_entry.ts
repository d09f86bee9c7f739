import { createHash, type KeyObject } from "node:crypto";
import { strToU8, zipSync } from "fflate";
import { signedDocument } from "../signing.ts";

export type UpdateOffer = "none" | "optional" | "forced";

/** Far above every version that an installed application can have. */
const offeredVersion = 900_000;

/** A small real package, the same bytes each time. */
export const updatePackage = Buffer.from(
  zipSync({ "README.txt": strToU8("Lumora: a package to try updates with.\n") }, { mtime: new Date(2026, 0, 1) }),
);

/** The signed entry of the channel: nothing newer than what runs, unless an offer is asked for. */
export function updateEntry(channel: string, offer: UpdateOffer, worldUrl: string, key: KeyObject): string {
  const version = offer === "none" ? 1 : offeredVersion;
  return signedDocument(
    {
      channel,
      versionCode: version,
      minVersionCode: offer === "forced" ? version : 1,
      versionName: offer === "none" ? "1.0.0" : "9.0",
      notes: "Un paquete de prueba para ver cómo llega una actualización.",
      apks: {
        universal: {
          url: `${worldUrl}/updates/lumora.apk`,
          sha256: createHash("sha256").update(updatePackage).digest("hex"),
          size: updatePackage.length,
        },
      },
    },
    key,
  );
}
