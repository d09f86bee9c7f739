/*
 * Types the calls that read, write and remove one stored preference by key, or list the keys.
 */
import type { StoredPreference } from "../preference_values.ts";

export type PreferenceCalls = {
  get: { args: { key: string }; result: StoredPreference | null };
  set: { args: { key: string } & StoredPreference; result: null };
  remove: { args: { key: string }; result: null };
  keys: { args: null; result: readonly string[] };
};
