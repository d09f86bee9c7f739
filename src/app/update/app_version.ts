import { platform } from "../../platform/index.ts";
import { readDeviceInfo } from "./device_info.ts";

export interface AppVersionInfo {
  readonly versionName: string;
  readonly build: string;
  readonly packageName: string;
}

/** The installed version; its number comes from the platform's update service where that knows it. */
export async function loadAppVersionInfo(): Promise<AppVersionInfo> {
  const { versionName, versionCode, packageName } = platform().package;
  const { versionCode: installed } = await readDeviceInfo();
  return { versionName, build: String(installed > 0 ? installed : versionCode), packageName };
}
