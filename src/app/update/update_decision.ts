import type { AppUpdateDecision } from "../../shared/app_update.ts";

/** No update service is connected yet: there is never anything to update. */
export async function decideAppUpdate(): Promise<AppUpdateDecision> {
  return { kind: "none", versionCode: 0 };
}
