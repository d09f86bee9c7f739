import { createPublicKey, type KeyObject, verify } from "node:crypto";

/**
 * The payload of a document {"payload": text, "signature": Base64}, after checking the Ed25519 signature over
 * the payload's UTF-8 bytes. `publicKey` is Base64 of the key's SPKI DER form. Throws when anything is wrong.
 */
export function verifySignedDocument(text: string, publicKey: string): string {
  let document: unknown;
  try {
    document = JSON.parse(text);
  } catch {
    throw new Error("The signed document is not JSON");
  }
  const { payload, signature } = (document ?? {}) as { payload?: unknown; signature?: unknown };
  if (typeof payload !== "string" || typeof signature !== "string") {
    throw new Error("The signed document lacks its payload or signature");
  }
  if (!publicKey) throw new Error("No public key is configured");
  const key = readKey(publicKey);
  if (key?.asymmetricKeyType !== "ed25519") throw new Error("The configured public key is not an Ed25519 key");
  if (!verify(null, Buffer.from(payload), key, Buffer.from(signature, "base64"))) {
    throw new Error("The signature does not match the document");
  }
  return payload;
}

function readKey(publicKey: string): KeyObject | null {
  try {
    return createPublicKey({ key: Buffer.from(publicKey, "base64"), format: "der", type: "spki" });
  } catch {
    return null;
  }
}
