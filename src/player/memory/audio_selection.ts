/*
 * Remembers which sound was chosen for a source and finds it again later. Saving and loading
 * derive the same key from the source, and a source without a key is neither written nor looked
 * up. A stored text is checked for its age and form before it is handed out.
 */
import { platform } from "../../platform/index.ts";
import { parseJson } from "../../shared/json/ordered_json.ts";
import { readInteger, readText, requireObject } from "../../shared/json/read_json.ts";
import type { ManifestAudioTrack } from "../manifest/tracks.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import { audioSelectionKey } from "./memory_key.ts";
import { longestMemoryMs, readRecordText, writeRecord } from "./stored_records.ts";

/** The sound that was chosen, as far as it is known. */
export type SavedAudioSelection = Partial<ManifestAudioTrack>;

/** What can't be read, or is too old, is removed. */
export async function loadAudioSelection(source: TarvixDataSource): Promise<SavedAudioSelection | null> {
  const key = audioSelectionKey(source);
  const text = key && (await readRecordText(key));
  if (!key || text === null) return null;
  const selection = readSelection(text);
  if (!selection) await platform().preferences.remove(key);
  return selection;
}

export async function saveAudioSelection(source: TarvixDataSource, track: ManifestAudioTrack): Promise<void> {
  const key = audioSelectionKey(source);
  if (key !== null) await writeRecord(key, { label: track.label, language: track.language, index: track.index });
}

function readSelection(text: string): SavedAudioSelection | null {
  try {
    const record = requireObject(parseJson(text), "record");
    const savedAt = readInteger(record, "updatedAtMs");
    // A record without a time is accepted; one is refused for its age only when it has a time and
    // that lies too far back.
    if (savedAt !== null && Date.now() - savedAt > longestMemoryMs) return null;
    const index = readInteger(record, "index");
    // A missing index is left out instead of being set to null, because the type lets it be absent
    // but not null.
    return {
      label: readText(record, "label"),
      language: readText(record, "language"),
      ...(index !== null && { index }),
    };
  } catch {
    // Malformed JSON ends here too, and the null makes loadAudioSelection delete the record.
    return null;
  }
}
