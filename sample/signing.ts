import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject, sign } from "node:crypto";
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname } from "node:path";

/** The key in the file; a new one, readable by its owner alone, when there is no file. */
export async function loadOrMakeKey(file: string): Promise<KeyObject> {
  try {
    return createPrivateKey(await readFile(file));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "ENOENT") throw error;
  }
  const { privateKey } = generateKeyPairSync("ed25519");
  await mkdir(dirname(file), { recursive: true });
  try {
    await writeFile(file, privateKey.export({ type: "pkcs8", format: "pem" }), { mode: 0o600, flag: "wx" });
  } catch (error) {
    // Another process made the file meanwhile: its key is the one that counts.
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return createPrivateKey(await readFile(file));
    throw error;
  }
  return privateKey;
}

/** Base64 of the public half in SPKI DER form, as the settings want it. */
export function publicKeyText(key: KeyObject): string {
  return createPublicKey(key).export({ type: "spki", format: "der" }).toString("base64");
}

export function signedDocument(payload: unknown, key: KeyObject): string {
  const text = JSON.stringify(payload);
  return JSON.stringify({ payload: text, signature: sign(null, Buffer.from(text), key).toString("base64") });
}
