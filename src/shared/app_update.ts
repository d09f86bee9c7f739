/** Whether a newer version exists. */
export interface AppUpdateDecision {
  readonly kind: "none";
  /** 0 when there is none. */
  readonly versionCode: number;
}
