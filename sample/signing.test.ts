/*
 * Checks on real files that loadOrMakeKey fills an empty file but never overwrites one that holds
 * something else.
 */
import { generateKeyPairSync } from "node:crypto";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { loadOrMakeKey, publicKeyText } from "./signing.ts";

test("a key is made once, also where a full disk left an empty file, and what holds another one stays", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
  const file = join(folder, "key.pem");
  await writeFile(file, "");
  const made = await loadOrMakeKey(file);
  // The first call replaced the empty file; this one has to read the same key back and not make
  // another.
  expect(publicKeyText(await loadOrMakeKey(file))).toBe(publicKeyText(made));

  // A sound private key of the wrong kind: it gets past the parsing and has to fail on its type.
  const { privateKey } = generateKeyPairSync("ec", { namedCurve: "P-256" });
  for (const content of ["damaged", String(privateKey.export({ type: "pkcs8", format: "pem" }))]) {
    await writeFile(file, content);
    await expect(loadOrMakeKey(file)).rejects.toThrow(`${file} holds no private Ed25519 key.`);
    expect(await readFile(file, "utf8")).toBe(content);
  }
  await rm(folder, { recursive: true });
});
