/*
 * Keeps one volume between 0 and 1, caches it as a promise and stores it in the preferences.
 */
import type { MediaVolume } from "../media_volume.ts";
import type { Preferences } from "../preferences.ts";

const key = "platform.media_volume";

/** One gain over all players, since a page can't reach the system's mixer. */
export function createMediaVolume(preferences: Preferences): MediaVolume {
  const listeners = new Set<(value: number) => void>();
  let value: Promise<number> | null = null;
  const read = () => {
    value ??= preferences.getDouble(key).then((stored) => stored ?? 1);
    return value;
  };
  return {
    read,
    async set(next) {
      // 1.4 becomes 1 and -0.2 becomes 0.
      const limited = Math.min(1, Math.max(0, next));
      // Set before the store is written, so reads in between get the new value.
      value = Promise.resolve(limited);
      for (const listener of listeners) listener(limited);
      await preferences.setDouble(key, limited);
    },
    onChange(listener) {
      listeners.add(listener);
      // The listener may have been removed before the stored value arrives.
      void read().then((present) => listeners.has(listener) && listener(present));
      return () => listeners.delete(listener);
    },
  };
}
