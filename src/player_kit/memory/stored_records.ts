import { platform } from "../../platform/index.ts";
import { isJsonObject, type JsonObject, parseJsonOrNull } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";
import { memoryPrefixes } from "./memory_key.ts";

export const longestMemoryMs = 180 * 24 * 60 * 60_000;
const mostRecords = 200;

/** Null when nothing is stored, or the store can't be reached. */
export async function readRecordText(key: string): Promise<string | null> {
  try {
    return await platform().preferences.getString(key);
  } catch (error) {
    log(`Unable to read what the player remembers: ${errorText(error)}`);
    return null;
  }
}

export async function readRecord(key: string | null): Promise<JsonObject | null> {
  const text = key && (await readRecordText(key));
  const record = text ? parseJsonOrNull(text) : null;
  return isJsonObject(record) ? record : null;
}

export async function writeRecord(key: string, record: JsonObject): Promise<void> {
  const { preferences } = platform();
  const text = JSON.stringify({ ...record, updatedAtMs: Date.now() });
  const [before] = await Promise.all([preferences.keys(), preferences.setString(key, text)]);
  // Playback writes every few seconds: only a new record can be one too many
  if (!before.includes(key)) await pruneStoredSelections();
}

/** Forgets what is older than 180 days, and of each kind all but the newest 200 records. */
export async function pruneStoredSelections(): Promise<void> {
  const { preferences } = platform();
  const keys = await preferences.keys();
  const oldest = Date.now() - longestMemoryMs;
  for (const prefix of Object.values(memoryPrefixes)) {
    const stored = keys.filter((key) => key.startsWith(prefix));
    const records = await Promise.all(
      stored.map(async (key) => ({ key, time: timeOf(await preferences.getString(key)) })),
    );
    const newest = records
      .filter(({ time }) => time === null || time >= oldest)
      .sort((a, b) => (b.time ?? 0) - (a.time ?? 0))
      .slice(0, mostRecords);
    const dropped = records.filter((record) => !newest.includes(record));
    await Promise.all(dropped.map(({ key }) => preferences.remove(key)));
  }
}

/** When a record was written; null when it doesn't say. */
export function timeOf(text: string | null): number | null {
  const record = text === null ? null : parseJsonOrNull(text);
  const time = isJsonObject(record) ? record.updatedAtMs : null;
  return Number.isSafeInteger(time) ? (time as number) : null;
}
