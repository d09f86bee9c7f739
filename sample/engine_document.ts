import { createHash, type KeyObject } from "node:crypto";
import { signedDocument } from "./signing.ts";

/** The largest version code that an application can have. */
export const anyVersion = 2 ** 31 - 1;

export type EngineDocument = {
  channel: string;
  name: string;
  /** Where the script itself is served. */
  url: string;
  /** Application versions that the script works with, both included. */
  contract: { min: number; max: number };
};

/** The signed document that `engineUrl` points to. The script's id follows from its bytes, so each version has its own. */
export function engineDocument(script: string, about: EngineDocument, key: KeyObject): string {
  const digest = createHash("sha256").update(script).digest();
  return signedDocument(
    {
      channel: about.channel,
      scriptId: digest.readBigUInt64BE(0).toString(),
      name: about.name,
      contract: about.contract,
      url: about.url,
      sha256: digest.toString("hex"),
    },
    key,
  );
}
