/*
 * Remembers the subtitle chosen for a source, including the choice of having none. Saving reduces
 * the chosen subtitle to the plain fields that describe it, and adds its text only when there is
 * no address for it. Loading reads the same fields back, and treats a record it can't read like
 * one that was never saved.
 */
import { readBool, readInteger, readText } from "../../shared/json/read_json.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import type { TarvixSubtitlesSource } from "../subtitles/subtitle_source.ts";
import { subtitleSelectionKey } from "./memory_key.ts";
import { readRecord, writeRecord } from "./stored_records.ts";

export interface SavedSubtitleSelection {
  /** The viewer wants none. */
  readonly disabled: boolean;
  readonly name: string | null;
  /** Of a track inside the medium. */
  readonly index: number | null;
  /** A type of subtitle source. */
  readonly sourceType: string | null;
  readonly url: string | null;
  readonly language: string | null;
  readonly forced: boolean;
  /** The whole text, where it lies nowhere else. */
  readonly content: string | null;
  readonly codec: string | null;
}

/**
 * Compared with the length of a string, so it counts UTF-16 units and not bytes; a text of exactly
 * this length is still kept.
 */
const longestText = 262_144;

export async function loadSubtitleSelection(source: TarvixDataSource): Promise<SavedSubtitleSelection | null> {
  const record = await readRecord(subtitleSelectionKey(source));
  if (!record) return null;
  try {
    // A record that lacks `disabled` or `forced` reads as false for both, so it still counts as an
    // ordinary choice.
    return {
      disabled: record.disabled === true,
      name: readText(record, "name"),
      index: readInteger(record, "index"),
      sourceType: readText(record, "sourceType"),
      url: readText(record, "url"),
      language: readText(record, "language"),
      forced: readBool(record, "forced") ?? false,
      content: readText(record, "content"),
      codec: readText(record, "codec"),
    };
  } catch {
    return null;
  }
}

export async function saveSubtitleSelection(source: TarvixDataSource, chosen: TarvixSubtitlesSource): Promise<void> {
  const key = subtitleSelectionKey(source);
  if (key === null) return;
  const { type, name, nativeTrackIndex: index, urls, language, forced, codec, content } = chosen;
  // Blank addresses don't count, so a subtitle whose only address is " " can still have its text
  // stored.
  const liesElsewhere = urls?.some((url) => url.trim() !== "") ?? false;
  // A text that is too long is left out while the rest of the choice is written. The result may be
  // an empty string or null instead of false, which is enough for the test below.
  const isKept = type === "memory" && !liesElsewhere && content && content.length <= longestText;
  await writeRecord(key, {
    disabled: type === "none",
    name,
    index,
    sourceType: type,
    url: urls?.[0] ?? null,
    language,
    forced,
    codec,
    content: isKept ? content : null,
  });
}
