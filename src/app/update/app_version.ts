import { channelNames, platform } from "../../platform/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";

export interface AppVersionInfo {
  readonly versionName: string;
  readonly build: string;
  readonly packageName: string;
}

/** The installed version; its number comes from the platform's update service where that knows it. */
export async function loadAppVersionInfo(): Promise<AppVersionInfo> {
  const { versionName, versionCode, packageName } = platform().package;
  const installed = await readInstalledVersionCode();
  return { versionName, build: String(installed > 0 ? installed : versionCode), packageName };
}

async function readInstalledVersionCode(): Promise<number> {
  try {
    const info = await platform().channel(channelNames.appUpdate).invoke("info");
    return isJsonObject(info) ? Math.trunc(Number(info.versionCode)) || 0 : 0;
  } catch {
    return 0;
  }
}
