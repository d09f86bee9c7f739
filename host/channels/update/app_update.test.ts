/*
 * Plays updates from announcement to installed version, with a local web service that signs its
 * announcement and packages zipped in memory. All steps share one data folder and run in a fixed
 * order: first the installs that must fail and leave no version, then those that succeed and
 * replace each other.
 */
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { mkdir, mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { channelNames } from "../../../src/platform/index.ts";
import { createTestPlatform } from "../../../src/platform/testing/index.ts";
import { webService } from "../../core/testing/web_service.ts";
import { installedVersion } from "./installed_version.ts";

test("only the package that was announced is installed, and the next start takes it", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "lumora-update-"));
  const { privateKey, publicKey } = generateKeyPairSync("ed25519");
  // Read at each request, so `install` decides what the service announces.
  let announced: string | null = null;
  const service = await webService((_, response) => {
    const payload = JSON.stringify({ apks: { universal: { sha256: announced } } });
    response.end(
      JSON.stringify({ payload, signature: sign(null, Buffer.from(payload), privateKey).toString("base64") }),
    );
  });
  const updatePublicKey = publicKey.export({ type: "spki", format: "der" }).toString("base64");
  const settings = { updateUrl: service.url, updatePublicKey };
  const { platform, close } = await createTestPlatform({ dataDir, settings });
  const channel = platform.channel(channelNames.appUpdate);
  const path = `${platform.directories.temporary}/lumora-2.apk`;
  const newer = strToU8('{"version": "99.0.0"}');
  const older = zipSync({ "package.json": strToU8('{"version": "0.9.0"}') });
  const good = zipSync({ "package.json": newer, "host/main.ts": strToU8("new") });
  const escaping = zipSync({ "package.json": newer, "../../../out": strToU8("x") });
  const install = async (content: Uint8Array, sha256: string | null) => {
    await platform.files.write(path, content);
    announced = sha256;
    return channel.invoke("install", { path, sha256 });
  };
  const digest = (content: Uint8Array) => createHash("sha256").update(content).digest("hex");

  // Not named like a version, so clearing old versions has to leave it alone.
  await mkdir(join(dataDir, "versions", "draft"), { recursive: true });
  // A digest of null is no 64 hex digits and fails before the file is looked at.
  expect(await install(good, null)).toBe("failed");
  // The digest belongs to another package, so the file is deleted as well.
  expect(await install(good, digest(escaping))).toBe("hashMismatch");
  expect(await platform.files.status(path)).toBeNull();
  // Digest and announcement agree here, so it is the unpacking that fails.
  expect(await install(strToU8("no archive"), digest(strToU8("no archive")))).toBe("failed");
  // Written without `install`, so the service still announces the digest from the step before. The
  // package matches its own digest and is refused all the same.
  await platform.files.write(path, good);
  expect(await channel.invoke("install", { path, sha256: digest(good) })).toBe("failed");
  expect(await installedVersion(dataDir)).toBeNull();

  // Upper case in both the call and the announcement must not matter.
  expect(await install(good, digest(good).toUpperCase())).toBe("started");
  expect(await platform.files.status(path)).toBeNull();
  expect(await readFile(join((await installedVersion(dataDir))!, "host/main.ts"), "utf8")).toBe("new");
  await install(escaping, digest(escaping));
  // The name climbs out of the folder, but its file ends up inside the version's own folder.
  expect(await readFile(join((await installedVersion(dataDir))!, "out"), "utf8")).toBe("x");
  // This package is unpacked and becomes `next`, yet no installed version is answered for 0.9.0.
  await install(older, digest(older));
  expect(await installedVersion(dataDir)).toBeNull();
  const left = new Set(await readdir(join(dataDir, "versions")));
  // The two versions installed before are gone. A version's folder bears the first 16 digits of
  // its digest.
  expect(left).toEqual(new Set(["next", "draft", digest(older).slice(0, 16)]));
  await close();
  await service.close();
  await rm(dataDir, { recursive: true });
});
