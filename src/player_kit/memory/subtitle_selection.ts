import { readBool, readInteger, readText } from "../../shared/json/read_json.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { subtitleSelectionKey, titleSelectionKey } from "./memory_key.ts";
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
  /** Names the copy of a text that lies nowhere else. */
  readonly copy: string | null;
  /** The whole text, as earlier versions stored it in place of a copy. */
  readonly content: string | null;
  readonly codec: string | null;
}

const longestText = 262_144;

/**
 * For this very source, else for another one or another episode of the same title, of which only the name, the language
 * and the kind count.
 */
export async function loadSubtitleSelection(source: RememberedSource): Promise<SavedSubtitleSelection | null> {
  const own = await loadSelection(subtitleSelectionKey(source));
  if (own) return own;
  const ofTitle = await loadSelection(titleSelectionKey("subtitle", source));
  return ofTitle && { ...ofTitle, index: null, sourceType: null, url: null, copy: null, content: null, codec: null };
}

async function loadSelection(key: string | null): Promise<SavedSubtitleSelection | null> {
  const record = await readRecord(key);
  if (!record) return null;
  try {
    return {
      disabled: record.disabled === true,
      name: readText(record, "name"),
      index: readInteger(record, "index"),
      sourceType: readText(record, "sourceType"),
      url: readText(record, "url"),
      language: readText(record, "language"),
      forced: readBool(record, "forced") ?? false,
      copy: readText(record, "copy"),
      content: readText(record, "content"),
      codec: readText(record, "codec"),
    };
  } catch {
    return null;
  }
}

/** The text that has to be copied for a choice to come back; null where it lies elsewhere, or is too long. */
export function textToCopy({ type, urls, content }: TarvixSubtitlesSource): string | null {
  const liesElsewhere = urls?.some((url) => url.trim() !== "") ?? false;
  return type === "memory" && !liesElsewhere && content && content.length <= longestText ? content : null;
}

/** `copy`: the name of the one that was made of its text. */
export async function saveSubtitleSelection(
  source: RememberedSource,
  chosen: TarvixSubtitlesSource,
  copy: string | null = null,
): Promise<void> {
  const { type, name, nativeTrackIndex: index, urls, language, forced, codec } = chosen;
  const record = { disabled: type === "none", name, index, sourceType: type, language, forced, codec };
  const place = { url: urls?.[0] ?? null, copy };
  const [own, ofTitle] = [subtitleSelectionKey(source), titleSelectionKey("subtitle", source)];
  await Promise.all([
    own !== null && writeRecord(own, { ...record, ...place }),
    ofTitle !== null && writeRecord(ofTitle, record),
  ]);
}
