/**
 * Types the calls around an update: the host answers version facts and installs, while the page's
 * side opens the install settings.
 */
export type AppUpdateCalls = {
  info: { args: null; result: { versionCode: number; abi: string; installer: string } };
  install: {
    args: { path: string /** In hex; without it nothing is installed. */; sha256?: string | null };
    result: "started" | "needsPermission" | "hashMismatch" | "failed";
  };
};

export type AppUpdatePageCalls = {
  openInstallSettings: { args: null; result: null };
};
