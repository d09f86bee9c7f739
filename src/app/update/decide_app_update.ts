/*
 * Decides whether an update is offered, demanded or left out. The announcement comes from the
 * store's entry or the signed one, both brought into one shape, and `decisionFor` compares its
 * numbers with the installed version. An optional result is then made forced if this version can't
 * go on, or dropped if the user put off that same version.
 */
import { platform } from "../../platform/index.ts";
import { type AppUpdateApk, type AppUpdateDecision, noAppUpdate } from "../../shared/app_update.ts";
import { isJsonObject, type JsonObject } from "../../shared/json/ordered_json.ts";
import { webAddress } from "../../shared/web_address.ts";
import type { AppUpdater } from "./app_updater.ts";
import type { AppUpdateDeviceInfo } from "./device_info.ts";

/** The newest optional update that the user put off. */
const dismissedKey = "appUpdateDismissedVersionCode";

/**
 * `storeEntry` says what is newest for those who have the application from the store at `storeAddress`. `isUsable`: this
 * version can go on without an update.
 */
export async function decideAppUpdate(
  updater: Pick<AppUpdater, "readDeviceInfo" | "fetchSignedEntry">,
  storeEntry: JsonObject,
  storeAddress: string,
  isUsable = true,
): Promise<AppUpdateDecision> {
  const device = await updater.readDeviceInfo();
  const entry = device.isStoreInstall
    ? { ...storeEntry, url: storeAddress }
    : latestFromSigned(await updater.fetchSignedEntry(device.channel));
  // An unknown version is 0 and would fall below any positive minimum, so it must not reach the
  // comparison.
  const decision = entry && device.versionCode > 0 ? decisionFor(device, entry) : noAppUpdate;
  if (decision.kind !== "optional") return decision;
  if (!isUsable) return { ...decision, kind: "forced" };
  // Only the same number is silenced: after putting off 120, 121 is offered. A failed read gives
  // null, which equals no version, so the update shows.
  return (await dismissedVersion()) === decision.versionCode ? noAppUpdate : decision;
}

export async function dismissUpdate({ versionCode }: AppUpdateDecision): Promise<void> {
  await platform()
    .preferences.setInt(dismissedKey, versionCode)
    .catch(() => {});
}

function dismissedVersion(): Promise<number | null> {
  return platform()
    .preferences.getInt(dismissedKey)
    .catch(() => null);
}

function latestFromSigned(entry: JsonObject | null): JsonObject | null {
  if (!entry) return null;
  // These defaults replace undefined only; a null passes through and is sorted out by
  // `versionCodeOf`.
  const { versionCode = 0, minVersionCode = 0, versionName, notes, apks } = entry;
  return { minVersionCode, latestVersionCode: versionCode, versionName, notes, apks };
}

function decisionFor({ versionCode, abi }: AppUpdateDeviceInfo, entry: JsonObject): AppUpdateDecision {
  const minimum = versionCodeOf(entry.minVersionCode) ?? 0;
  // With a minimum of 100 and a latest of 120, version 99 is forced, 110 optional and 120 up to
  // date. Without a latest number the minimum takes its place.
  const latest = versionCodeOf(entry.latestVersionCode) ?? minimum;
  const isForced = versionCode < minimum;
  if (!isForced && versionCode >= latest) return noAppUpdate;
  const apks = isJsonObject(entry.apks) ? entry.apks : {};
  // A package for this machine comes first; if it is missing or has no usable address, the
  // universal one is taken.
  const apk = (abi !== null && packageOf(apks[abi])) || packageOf(apks.universal);
  const url = webAddressOf(entry.url);
  // With neither package nor address the user could do nothing, so even a forced update is
  // dropped.
  if (!apk && !url) return noAppUpdate;
  return {
    kind: isForced ? "forced" : "optional",
    versionCode: Math.max(minimum, latest),
    versionName: typeof entry.versionName === "string" ? entry.versionName || null : null,
    notes: typeof entry.notes === "string" ? entry.notes.trim() || null : null,
    apk,
    url,
  };
}

function versionCodeOf(value: unknown): number | null {
  // Text may carry blanks and a sign: " +120 " gives 120, while "1.2" gives null. A number loses
  // its fraction, so 120.9 gives 120.
  if (typeof value === "string") return /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : null;
  return typeof value === "number" && Number.isFinite(value) ? Math.trunc(value) : null;
}

function packageOf(value: unknown): AppUpdateApk | null {
  // A bare string counts as the address of a package without digest and size.
  const { url, sha256, size } = isJsonObject(value) ? value : { url: value };
  const address = webAddressOf(url);
  if (!address) return null;
  return {
    url: address,
    sha256: typeof sha256 === "string" ? sha256.trim().toLowerCase() || null : null,
    size: typeof size === "number" && Number.isFinite(size) ? Math.trunc(size) : null,
  };
}

function webAddressOf(value: unknown): string | null {
  return typeof value === "string" ? (webAddress(value.trim())?.href ?? null) : null;
}
