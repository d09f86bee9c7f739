/** Whether a newer version exists. */
export interface AppUpdateDecision {
  readonly kind: "none";
  /** 0 when there is none. */
  readonly versionCode: number;
}

/** No update service is connected yet: there is never anything to update. */
export async function decideAppUpdate(): Promise<AppUpdateDecision> {
  return { kind: "none", versionCode: 0 };
}
