/*
 * Runs the update handler against a local web service that returns a prepared status and body. A
 * key pair made for this run signs the payload, and each row of the table changes one thing: the
 * body, the key or the status.
 */
import { generateKeyPairSync, sign } from "node:crypto";
import { afterEach, expect, test } from "vitest";
import { jobClient } from "../testing/job_client.ts";
import { type WebService, webService } from "../testing/web_service.ts";
import { createUpdates } from "./index.ts";

const { privateKey, publicKey } = generateKeyPairSync("ed25519");
const keyText = publicKey.export({ type: "spki", format: "der" }).toString("base64");
const payload = '{"versionCode": 120, "versionName": "1.2", "notes": "Más rápida"}';
/**
 * Ed25519 does its own hashing, so `sign` takes null for the digest.
 */
const signature = sign(null, Buffer.from(payload), privateKey).toString("base64");
/**
 * The payload goes in as a string, not as an object, so that its exact bytes, spaces included,
 * survive for the signature check.
 */
const signed = JSON.stringify({ payload, signature });

let service: WebService | null = null;
afterEach(async () => {
  await service?.close();
});

// Changing 120 to 121 leaves valid JSON of the same length, so that row can fail only by its
// signature.
test.each([
  ["as it was signed", 200, signed, keyText, true],
  ["with one changed byte", 200, signed.replace("120", "121"), keyText, false],
  ["without a signature", 200, payload, keyText, false],
  ["signed by somebody else", 200, signed, otherKey(), false],
  ["without a configured key", 200, signed, "", false],
  ["that is missing", 404, signed, keyText, false],
])("an update entry %s", async (_name, status, body, key, ok) => {
  service = await webService((_, response) => response.writeHead(status).end(body));
  const url = service.url;
  const { handlers } = createUpdates({ updateUrl: url, updatePublicKey: key });
  const answer = await jobClient(handlers).ask("AppUpdateMetaReq", { channel: "lite" }, "AppUpdateMetaRes");
  expect(answer).toEqual({ ok, entryJson: ok ? payload : "", error: ok ? "" : expect.stringMatching(/./) });
});

function otherKey(): string {
  return generateKeyPairSync("ed25519").publicKey.export({ type: "spki", format: "der" }).toString("base64");
}
