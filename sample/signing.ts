import { createPrivateKey, createPublicKey, generateKeyPairSync, type KeyObject, sign } from "node:crypto";
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname } from "node:path";

/** The key in the file; a new one, readable by its owner alone, when there is none. Fails with a sentence for the user. */
export async function loadOrMakeKey(file: string): Promise<KeyObject> {
  const kept = await readFile(file).catch((error: NodeJS.ErrnoException) => {
    if (error.code === "ENOENT") return null;
    throw new Error(`${file} can't be read.`);
  });
  if (kept?.length) return readKey(kept, file);
  // A full disk left it empty.
  if (kept) await rm(file);
  const { privateKey } = generateKeyPairSync("ed25519");
  await mkdir(dirname(file), { recursive: true });
  try {
    await writeFile(file, privateKey.export({ type: "pkcs8", format: "pem" }), { mode: 0o600, flag: "wx" });
  } catch (error) {
    // Another process made the file meanwhile: its key is the one that counts.
    if ((error as NodeJS.ErrnoException).code === "EEXIST") return readKey(await readFile(file), file);
    throw new Error(`${file} can't be written.`);
  }
  return privateKey;
}

function readKey(text: Buffer, file: string): KeyObject {
  try {
    const key = createPrivateKey(text);
    if (key.asymmetricKeyType === "ed25519") return key;
  } catch {}
  throw new Error(`${file} holds no private Ed25519 key.`);
}

/** Base64 of the public half in SPKI DER form, as the settings want it. */
export function publicKeyText(key: KeyObject): string {
  return createPublicKey(key).export({ type: "spki", format: "der" }).toString("base64");
}

export function signedDocument(payload: unknown, key: KeyObject): string {
  const text = JSON.stringify(payload);
  return JSON.stringify({ payload: text, signature: sign(null, Buffer.from(text), key).toString("base64") });
}
