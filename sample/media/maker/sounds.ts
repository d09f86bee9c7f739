/*
 * Makes each combination of voice, tune and codec once, and hands the same sound to whoever asks
 * for it again.
 */
import type { SoundTrack } from "./film.ts";
import { makeSound, type Sound, type SoundCodec, type Voice } from "./music.ts";

const sounds = new Map<string, Promise<Sound>>();

export function soundOf(voice: Voice, tune: number, codec: SoundCodec = "aac"): Promise<Sound> {
  const key = `${voice} ${tune} ${codec}`;
  const known = sounds.get(key) ?? makeSound(voice, tune, codec);
  // Kept as a promise, so that a second caller shares a sound still being made.
  sounds.set(key, known);
  return known;
}

export async function bothLanguages(tune: number, codec?: SoundCodec): Promise<SoundTrack[]> {
  return [
    { sound: await soundOf("spanish", tune, codec), language: "spa", title: "Español", isDefault: true },
    { sound: await soundOf("english", tune, codec), language: "eng", title: "English" },
  ];
}
