/*
 * Moves or deletes what is stored under given identities, for each kind of memory on its own.
 * Identities are trimmed, freed of repeats and hashed into keys, then records are compared by
 * their times.
 */
import { platform } from "../../platform/index.ts";
import { fnv1a64Hex } from "../../shared/fnv_hash.ts";
import { memoryPrefixes } from "./memory_key.ts";
import { pruneStoredSelections, timeOf } from "./stored_records.ts";

const prefixes = Object.values(memoryPrefixes);

/** What was remembered under earlier identities of a medium goes to the one that holds; the newest record wins. */
export async function mergeMediaMemoryAliases(aliases: readonly string[], canonicalId: string): Promise<void> {
  const canonical = canonicalId.trim();
  // The canonical identity must not be among the aliases, as `mergeRecords` removes each key that
  // it merges from.
  const others = identities(aliases).filter((alias) => alias !== canonical);
  if (canonical === "" || others.length === 0) return;
  for (const prefix of prefixes)
    await mergeRecords(
      others.map((alias) => keyOf(prefix, alias)),
      keyOf(prefix, canonical),
    );
  await pruneStoredSelections();
}

export async function forgetMediaMemory(ids: readonly string[]): Promise<void> {
  const { preferences } = platform();
  const keys = identities(ids).flatMap((id) => prefixes.map((prefix) => keyOf(prefix, id)));
  await Promise.all(keys.map((key) => preferences.remove(key)));
}

async function mergeRecords(from: readonly string[], to: string): Promise<void> {
  const { preferences } = platform();
  const present = await preferences.getString(to);
  let newest = present;
  // No record counts as -1 and one without a time as 0, so even an alias without a time fills an
  // empty place.
  let newestTime = present === null ? -1 : (timeOf(present) ?? 0);
  for (const key of from) {
    const text = await preferences.getString(key);
    if (text === null) continue;
    const time = timeOf(text) ?? 0;
    // At a tie the present record stays, but between aliases the later one wins: with 5 present
    // and aliases of 9 and 9, the second alias is taken.
    if (time > newestTime || (time === newestTime && newest !== present)) [newest, newestTime] = [text, time];
  }
  if (newest !== null && newest !== present) await preferences.setString(to, newest);
  // Only after the write, so that a write that fails leaves the aliases as they were.
  await Promise.all(from.map((key) => preferences.remove(key)));
}

function identities(ids: readonly string[]): string[] {
  return [...new Set(ids.map((id) => id.trim()))].filter((id) => id !== "");
}

function keyOf(prefix: string, id: string): string {
  return prefix + fnv1a64Hex(id);
}
