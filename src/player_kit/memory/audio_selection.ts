/*
 * Stores the chosen sound under up to three keys, from the narrowest to the widest: this source,
 * its title, and one record for all titles. Loading asks them in the same order and stops at the
 * first that gives a selection. The age limit is checked at reading too, so an old record doesn't
 * count even if it hasn't been pruned yet.
 */
import { platform } from "../../platform/index.ts";
import { parseJson } from "../../shared/json/ordered_json.ts";
import { readInteger, readText, requireObject } from "../../shared/json/read_json.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import type { ManifestAudioTrack } from "../sources/film_tracks.ts";
import { audioSelectionKey, memoryPrefixes, titleSelectionKey } from "./memory_key.ts";
import { longestMemoryMs, readRecordText, writeRecord } from "./stored_records.ts";

/**
 * It begins with the audio prefix, so pruning counts and ages it like the other audio records.
 */
const everyTitleKey = `${memoryPrefixes.audio}every_title`;

/** The sound that was chosen, as far as it is known. */
export type SavedAudioSelection = Partial<ManifestAudioTrack>;

/**
 * For this very source, else for the same title, else for any where that is wanted; there its place says nothing. What
 * can't be read, or is too old, is removed.
 */
export async function loadAudioSelection(source: RememberedSource): Promise<SavedAudioSelection | null> {
  const own = await loadSelection(audioSelectionKey(source));
  if (own) return own;
  const other =
    (await loadSelection(titleSelectionKey("audio", source))) ??
    (await loadSelection(source.rememberAudio ? everyTitleKey : null));
  // The index is left out, since another source may list its sounds in another order.
  return other && { label: other.label, language: other.language };
}

async function loadSelection(key: string | null): Promise<SavedAudioSelection | null> {
  const text = key && (await readRecordText(key));
  // Null also comes from a store that can't be reached, and then nothing is removed.
  if (!key || text === null) return null;
  const selection = readSelection(text);
  if (!selection) await platform().preferences.remove(key);
  return selection;
}

export async function saveAudioSelection(source: RememberedSource, track: ManifestAudioTrack): Promise<void> {
  const { label, language, index } = track;
  // This key doesn't depend on the source's own: a live stream, which has neither of the other
  // two, can still write it.
  const ofAll = source.rememberAudio ? everyTitleKey : null;
  const keys = [audioSelectionKey(source), titleSelectionKey("audio", source), ofAll];
  await Promise.all(keys.map((key) => key !== null && writeRecord(key, { label, language, index })));
}

function readSelection(text: string): SavedAudioSelection | null {
  try {
    const record = requireObject(parseJson(text), "record");
    const savedAt = readInteger(record, "updatedAtMs");
    // A record without a time is accepted, whatever its age.
    if (savedAt !== null && Date.now() - savedAt > longestMemoryMs) return null;
    const index = readInteger(record, "index");
    return {
      label: readText(record, "label"),
      language: readText(record, "language"),
      ...(index !== null && { index }),
    };
  } catch {
    return null;
  }
}
