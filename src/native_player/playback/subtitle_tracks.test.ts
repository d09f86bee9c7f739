import { signal } from "@preact/signals";
import { expect, test } from "vitest";
import type { Preferences } from "../../platform/preferences.ts";
import type { NativePlayerLaunch, NativeSubtitleEntry } from "../../shared/native_player.ts";
import { SubtitleTracks } from "./subtitle_tracks.ts";

const entry = (label: string | null, language: string | null, selectedByDefault = false): NativeSubtitleEntry => ({
  uri: "http://127.0.0.1:1/text.vtt",
  language,
  label,
  mimeType: null,
  selectedByDefault,
});

test("the language of the chosen subtitles holds for the next film, also after a restart and under another name", async () => {
  const kept = new Map<string, string>();
  const preferences = {
    getString: async (key: string) => kept.get(key) ?? null,
    setString: async (key: string, value: string) => void kept.set(key, value),
  } as Preferences;
  const start = async (...subtitles: NativeSubtitleEntry[]) => {
    const playback = { embeddedSubtitles: signal([]), showSubtitles() {}, setSubtitleDelay() {} };
    const tracks = new SubtitleTracks(playback, preferences);
    tracks.reset({ subtitles, headers: {}, embeddedSubtitles: true } as unknown as NativePlayerLaunch);
    await tracks.selectFirst();
    return tracks;
  };
  const first = await start(entry(null, "es", true), entry("English", null));
  expect(first.selected.value?.language).toBe("es");
  await first.select(first.tracks[1]!);

  const second = await start(entry("Español", null, true), entry(null, "eng"));
  expect(second.selected.value).toBe(second.tracks[1]);
  await second.select(null);
  expect((await start(entry(null, "es", true))).selected.value).toBeNull();
});
