/**
 * Reads or requests one of two named permissions; both ways answer with the same four states.
 */
export type PermissionAnswer = "granted" | "limited" | "denied" | "permanentlyDenied";

export interface Permissions {
  query(name: "notifications" | "deviceMedia"): Promise<PermissionAnswer>;
  request(name: "notifications" | "deviceMedia"): Promise<PermissionAnswer>;
  openSettings(): Promise<void>;
}
