import { channelNames } from "../../shared/channel_names.ts";
import type { ChannelPeer } from "../../shared/host_protocol/index.ts";
import type { PreferenceKind, StoredPreference } from "../../shared/preference_values.ts";
import type { Preferences, PreferenceValue } from "../preferences.ts";

export function createPreferences(peer: ChannelPeer): Preferences {
  const call = (method: string, args?: unknown) => peer.call(channelNames.preferences, method, args);
  const read = async <V extends PreferenceValue>(kind: PreferenceKind, key: string): Promise<V | null> => {
    const stored = (await call("get", { key })) as StoredPreference | null;
    return stored?.kind === kind ? (stored.value as V) : null;
  };
  const write = async (kind: PreferenceKind, key: string, value: PreferenceValue): Promise<void> => {
    await call("set", { key, kind, value });
  };
  return {
    getBool: (key) => read("bool", key),
    getInt: (key) => read("int", key),
    getDouble: (key) => read("double", key),
    getString: (key) => read("text", key),
    getStringList: (key) => read("textList", key),
    setBool: (key, value) => write("bool", key, value),
    setInt: (key, value) => write("int", key, value),
    setDouble: (key, value) => write("double", key, value),
    setString: (key, value) => write("text", key, value),
    setStringList: (key, value) => write("textList", key, value),
    async remove(key) {
      await call("remove", { key });
    },
    keys: async () => (await call("keys")) as string[],
  };
}
