import { compareNames } from "../../shared/compare_names.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { languageOfFileName } from "../../shared/languages/read_language.ts";
import { decodeSubtitleBytes } from "../../shared/subtitles/decode_subtitle_bytes.ts";
import type { SubtitleFileEntry } from "../../shared/subtitles/files/unpack_subtitles.ts";
import { webAddress } from "../../shared/web_address.ts";

export type TarvixSubtitlesSourceType = "file" | "network" | "memory" | "lines" | "none";

/** A piece of a subtitle that comes in pieces. Milliseconds from the start of the playlist. */
export interface ManifestSubtitleSegment {
  readonly start: number;
  readonly end: number;
  readonly address: string;
}

/** One choice among the subtitles of a medium. */
export interface TarvixSubtitlesSource {
  readonly type: TarvixSubtitlesSourceType;
  readonly name: string | null;
  /** Paths or addresses; of a memory source, where its text came from. */
  readonly urls: readonly string[] | null;
  readonly content: string | null;
  readonly selectedByDefault: boolean;
  /** Named like another video than this one, so that only the viewer chooses it. */
  readonly isOfOtherVideo: boolean;
  readonly headers: ReadonlyMap<string, string> | null;
  /** Delivered in pieces, which are loaded as they are needed. */
  readonly segmented: boolean;
  readonly segmentDurationMs: number | null;
  readonly segments: readonly ManifestSubtitleSegment[] | null;
  /** Of a track inside the medium, which the engine reads itself; null for every other source. */
  readonly nativeTrackIndex: number | null;
  readonly language: string | null;
  /** Only what has to be translated for everybody, such as signs. */
  readonly forced: boolean;
  readonly codec: string | null;
  /** Pictures instead of text. */
  readonly bitmap: boolean;
}

export function createSubtitlesSource(
  given: Pick<TarvixSubtitlesSource, "type"> & Partial<TarvixSubtitlesSource>,
): TarvixSubtitlesSource {
  return {
    name: null,
    urls: null,
    content: null,
    selectedByDefault: false,
    isOfOtherVideo: false,
    headers: null,
    segmented: false,
    segmentDurationMs: null,
    segments: null,
    nativeTrackIndex: null,
    language: null,
    forced: false,
    codec: null,
    bitmap: false,
    ...given,
  };
}

export function memorySubtitleSource({ name, text }: SubtitleFileEntry): TarvixSubtitlesSource {
  return createSubtitlesSource({ type: "memory", name, content: text });
}

/** `origin`: the path that the bytes came from. */
export function memorySubtitleSourceFromBytes(
  name: string,
  bytes: Uint8Array,
  origin: string | null = null,
): TarvixSubtitlesSource {
  const language = languageOfFileName(name);
  return createSubtitlesSource({
    type: "memory",
    name: name.replaceAll("\\", "/"),
    content: decodeSubtitleBytes(bytes, language),
    language,
    urls: origin === null ? null : [origin],
  });
}

/** From the list that comes with an option. Only addresses on the network are taken; the rest is passed over. */
export function subtitleSourcesFromMaps(
  maps: readonly unknown[] | null,
  headers: ReadonlyMap<string, string> | null,
): TarvixSubtitlesSource[] {
  return (maps ?? []).flatMap((map) => {
    if (!isJsonObject(map) || typeof map.label !== "string" || typeof map.file !== "string") return [];
    const url = webAddress(map.file.trim());
    if (!url) return [];
    const selectedByDefault = map.isDefault === true;
    return [createSubtitlesSource({ type: "network", name: map.label, urls: [url.href], selectedByDefault, headers })];
  });
}

/** Ignoring letter case. */
export function compareByName(a: TarvixSubtitlesSource, b: TarvixSubtitlesSource): number {
  return compareNames(a.name ?? "", b.name ?? "");
}
