/*
 * Maps the typed getters and setters onto the host's generic calls for preferences. Each value
 * travels with its kind, and the getters compare that kind with the one they expect.
 */
import { channelNames } from "../../shared/channel_names.ts";
import type { PagePeer } from "../../shared/channels/index.ts";
import type { PreferenceKind, StoredPreference } from "../../shared/preference_values.ts";
import type { Preferences, PreferenceValue } from "../preferences.ts";

export function createPreferences(peer: PagePeer): Preferences {
  const read = async <V extends PreferenceValue>(kind: PreferenceKind, key: string): Promise<V | null> => {
    const stored = await peer.call(channelNames.preferences, "get", { key });
    // A value of another kind reads as null, just like a missing one: what `setInt` stored is not
    // found by `getDouble`. A getter must therefore match the setter that was used for the key.
    return stored?.kind === kind ? (stored.value as V) : null;
  };
  const write = (key: string, preference: StoredPreference) =>
    peer.call(channelNames.preferences, "set", { key, ...preference });
  return {
    getBool: (key) => read("bool", key),
    getInt: (key) => read("int", key),
    getDouble: (key) => read("double", key),
    getString: (key) => read("text", key),
    getStringList: (key) => read("textList", key),
    setBool: (key, value) => write(key, { kind: "bool", value }),
    setInt: (key, value) => write(key, { kind: "int", value }),
    setDouble: (key, value) => write(key, { kind: "double", value }),
    setString: (key, value) => write(key, { kind: "text", value }),
    setStringList: (key, value) => write(key, { kind: "textList", value }),
    remove: (key) => peer.call(channelNames.preferences, "remove", { key }),
    keys: () => peer.call(channelNames.preferences, "keys"),
  };
}
