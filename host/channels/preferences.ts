/*
 * Keeps the preferences in a map that is filled once from the state file and answers all reads. A
 * change goes into the map first and then writes the whole map, and the call settles only when
 * that write has.
 */
import type { Handlers } from "../../src/shared/channels/index.ts";
import type { PreferenceCalls } from "../../src/shared/channels/preferences.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import { readStoredPreference, type StoredPreference } from "../../src/shared/preference_values.ts";
import type { StateFile } from "../storage/state_file.ts";

export function createPreferenceHandlers(file: StateFile, log: (line: string) => void): Handlers<PreferenceCalls> {
  const values = new Map<string, StoredPreference>();
  const stored = file.read(log);
  if (typeof stored === "object" && stored !== null) {
    for (const [key, data] of Object.entries(stored)) {
      const value = readStoredPreference(data);
      if (value) values.set(key, value);
      else log(`The stored preference ${JSON.stringify(key)} is of no known kind and is left out.`);
    }
  }
  const save = () => file.write(Object.fromEntries(values));
  return {
    get: ({ key }) => values.get(key) ?? null,
    keys: () => [...values.keys()],
    async set({ key, ...data }) {
      // The same reader checks stored and new values, so nothing is accepted that the next start
      // would leave out.
      const value = readStoredPreference(data);
      if (!value || typeof key !== "string") throw new PlatformError("invalid", `Not a value for ${key}`);
      values.set(key, value);
      await save();
    },
    async remove({ key }) {
      // An unknown key changes nothing and costs no write.
      if (values.delete(key)) await save();
    },
  };
}
