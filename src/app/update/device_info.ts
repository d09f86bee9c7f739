import { channelNames, platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

/** The update channel of this application. */
const updateChannel = "lite";

export interface AppUpdateDeviceInfo {
  readonly channel: typeof updateChannel;
  /** 0 when unknown. */
  readonly versionCode: number;
  /** The kind of machine that packages are made for. */
  readonly abi: string | null;
  /** Whether the application came from the store, which then has its updates. */
  readonly isStoreInstall: boolean;
}

export async function readDeviceInfo(): Promise<AppUpdateDeviceInfo> {
  try {
    const { versionCode, abi, installer } = await platform().channel(channelNames.appUpdate).invoke("info");
    if (!Number.isFinite(versionCode ?? 0)) throw new Error("the version code is no number");
    return {
      channel: updateChannel,
      versionCode: Math.trunc(versionCode ?? 0),
      abi: abi ?? null,
      isStoreInstall: installer === "com.android.vending",
    };
  } catch (error) {
    log(`AppUpdate: info unavailable (${errorText(error)})`);
    return { channel: updateChannel, versionCode: 0, abi: null, isStoreInstall: false };
  }
}
