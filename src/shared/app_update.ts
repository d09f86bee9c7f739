/** A package of a newer version. */
export interface AppUpdateApk {
  readonly url: string;
  /** In hex, lower case. */
  readonly sha256: string | null;
  /** In bytes. */
  readonly size: number | null;
}

/** Whether a newer version exists, and whether this one still works without it. */
export interface AppUpdateDecision {
  readonly kind: "none" | "optional" | "forced";
  /** 0 when there is none. */
  readonly versionCode: number;
  readonly versionName: string | null;
  readonly notes: string | null;
  readonly apk: AppUpdateApk | null;
  /** A page to open in place of a package. */
  readonly url: string | null;
}

export const noAppUpdate: AppUpdateDecision = {
  kind: "none",
  versionCode: 0,
  versionName: null,
  notes: null,
  apk: null,
  url: null,
};
