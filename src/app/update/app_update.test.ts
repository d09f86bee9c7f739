/*
 * Checks how an update is decided, put off, downloaded and installed, against a test platform. The
 * decision tests feed fixed device data and announcements to `decideAppUpdate` and look at the
 * kind and address that come out. The last test runs the real downloader over a faked HTTP client
 * and looks at the files left after each attempt.
 */
import { createHash } from "node:crypto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform, setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { AppUpdater } from "./app_updater.ts";
import { decideAppUpdate, dismissUpdate } from "./decide_app_update.ts";
import { UpdateInstallation } from "./update_installation.ts";

let device: TestPlatform;
// Each test gets a platform of its own, because the version that was put off and the downloaded
// packages are kept through it.
beforeEach(async () => {
  setLogSink(null);
  device = await createTestPlatform({});
  setPlatform(device.platform);
});
afterEach(async () => {
  await device.close();
  setPlatform(null);
  vi.restoreAllMocks();
});

const address = "https://example.org/a.apk";
const other = "https://example.org/b.apk";

/**
 * Supplies the two reads that `decideAppUpdate` needs, without a platform channel or service;
 * `entry` is the signed announcement, null for none.
 */
function knowing(versionCode: number, entry: Record<string, unknown> | null, isStoreInstall = false) {
  return {
    readDeviceInfo: async () => ({ channel: "lite", versionCode, abi: "linux-x64", isStoreInstall }) as const,
    fetchSignedEntry: async () => entry,
  };
}

test.each([
  [
    "too old to go on",
    99,
    { minVersionCode: 100, versionCode: "120", apks: { universal: address } },
    "forced",
    address,
  ],
  ["old", 110, { minVersionCode: 100, versionCode: 120, apks: { universal: address } }, "optional", address],
  ["the newest", 120, { minVersionCode: 100, versionCode: 120, apks: { universal: address } }, "none", undefined],
  ["unknown", 0, { minVersionCode: 100, versionCode: 120, apks: { universal: address } }, "none", undefined],
  [
    "old, with a package of its own",
    1,
    { versionCode: 2, apks: { "linux-x64": other, universal: address } },
    "optional",
    other,
  ],
  ["old, without a package", 1, { versionCode: 2, apks: { universal: "file:///a.apk" } }, "none", undefined],
  ["without an announcement", 1, null, "none", undefined],
])("a version that is %s", async (_, version, entry, kind, url) => {
  // Version 99 is below the minimum of 100 and is forced, with the newest number given as text.
  // Version 0 is below it too, but means unknown and gives none.
  const decision = await decideAppUpdate(knowing(version, entry), {}, "");
  expect([decision.kind, decision.apk?.url]).toEqual([kind, url]);
});

test("an update from the store leads there; one that was put off comes again only when it is needed, or with a newer one", async () => {
  // The signed entry is null here, so the decision can come only from the store's entry.
  const store = (latestVersionCode: number, isUsable = true) => {
    const entry = { minVersionCode: 1, latestVersionCode };
    return decideAppUpdate(knowing(100, null, true), entry, "https://store.example/app", isUsable);
  };
  const decision = await store(120);
  expect(decision).toMatchObject({ kind: "optional", versionCode: 120, apk: null, url: "https://store.example/app" });
  await dismissUpdate(decision);
  expect((await store(120)).kind).toBe("none");
  // An unusable version turns the optional update into a forced one before the stored number is
  // looked at, so putting off 120 doesn't count here.
  expect((await store(120, false)).kind).toBe("forced");
  expect((await store(121)).kind).toBe("optional");
});

test("a damaged package is fetched again; one that stops half way leaves nothing behind", async () => {
  const content = Buffer.from("a whole package");
  const sha256 = createHash("sha256").update(content).digest("hex");
  // One body for each attempt: 5 of 15 bytes, then 15 wrong bytes, then the right ones. The second
  // has the announced size, so only the digest can tell it apart.
  const parts = [content.subarray(0, 5), Buffer.from("another package"), content];
  const request = vi.fn(async () => ({
    status: 200,
    body: new ReadableStream({
      start(controller) {
        controller.enqueue(new Uint8Array(parts.shift()!));
        controller.close();
      },
    }),
  }));
  // Must come before `new AppUpdater()`, which creates its client while it is constructed.
  vi.spyOn(platform(), "createHttpClient").mockReturnValue({ request } as never);
  const updater = new AppUpdater();
  const installUpdateApk = async (path: string, expected: string | null) => {
    const digest = createHash("sha256")
      .update(await platform().files.read(path))
      .digest("hex");
    if (digest === expected) return "started" as const;
    // Without this the third attempt would find a file of 15 bytes at the target path and take it
    // for the finished package.
    await platform().files.remove(path);
    return "hashMismatch" as const;
  };
  const apk = { url: address, sha256, size: content.length };
  const decision = { kind: "forced", versionCode: 2, versionName: null, notes: null, apk, url: null } as const;
  // The method reads a private field of its instance, so a bare reference to it would throw.
  const downloadUpdateApk = updater.downloadUpdateApk.bind(updater);
  const installation = new UpdateInstallation(decision, { downloadUpdateApk, installUpdateApk });

  const folder = `${platform().directories.temporary}/updates`;
  await platform().files.createFolder(folder);
  // A package of another version, which the first attempt has to clear away: the first list is
  // empty although that download fails.
  await platform().files.write(`${folder}/lumora-1.apk`, "old");
  const seen = [];
  for (let attempt = 0; attempt < 3; attempt++) {
    await installation.startUpdate();
    seen.push([installation.status.value, (await platform().files.list(folder)).map(({ name }) => name)]);
  }
  expect(seen).toEqual([
    ["failed", []],
    ["corrupt", []],
    ["installed", ["lumora-2.apk"]],
  ]);
  installation.dispose();
});
