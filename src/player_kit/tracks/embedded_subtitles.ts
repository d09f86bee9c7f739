/*
 * Turns the engine's loose reports of subtitle tracks into typed tracks, and those into sources
 * that the player can offer. Labels, tags and flags may be absent or oddly written, so each value
 * is normalised and the language is taken from the tag or else from the label. When the player has
 * already read tracks from a manifest, the engine's duplicates are dropped by name before the rest
 * become sources.
 */
import type { SubtitleTrackMap } from "../../shared/channels/player.ts";
import { pick } from "../../ui_kit/index.ts";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { normaliseLanguage } from "./languages.ts";
import { bracketOf, isMarkedForced, labelLanguage, reportedIndex, reportedText, withLanguage } from "./track_labels.ts";

/** A subtitle inside the medium, which the engine reads itself. */
export interface EmbeddedSubtitleTrack {
  readonly index: number;
  readonly label: string;
  readonly language: string | null;
  readonly forced: boolean;
  /**
   * The MIME type when no codec is reported.
   */
  readonly codec: string | null;
  readonly bitmap: boolean;
}

/**
 * Looked for as parts of a lower-case text, so entries must be in lower case.
 */
const pictureFormats = ["pgs", "hdmv", "dvb_subtitle", "dvd_subtitle", "vobsub", "xsub", "application/dvbsubs"];

export function parseEmbeddedSubtitleTracks(maps: readonly Partial<SubtitleTrackMap>[]): EmbeddedSubtitleTrack[] {
  return maps.map((map, position) => {
    const index = reportedIndex(map.index, position);
    // Mapping loses the fixed length of the list, hence the cast.
    const [label, tag, codec, mimeType] = [map.label, map.language, map.codec, map.mimeType].map(knownText) as [
      string | null,
      string | null,
      string | null,
      string | null,
    ];
    const inLabel = labelLanguage(label);
    const language = normaliseLanguage(tag) ?? inLabel?.language ?? null;
    const hasLanguageInBrackets = normaliseLanguage(bracketOf(label)?.content ?? null) !== null;
    // A language in brackets is cut off, since withLanguage is given the language anyway. An empty
    // rest falls through to a numbered name: index 2 gives "Subtitle 3".
    const name =
      (hasLanguageInBrackets ? bracketOf(label)!.before : label) || `${pick("Subtítulo", "Subtitle")} ${index + 1}`;
    return {
      index,
      label: withLanguage(name, language),
      language: language?.code ?? null,
      forced: isSet(map.forced) || isMarkedForced(label),
      codec: codec ?? mimeType,
      bitmap: isBitmapSubtitle(label, codec ?? mimeType, map.bitmap),
    };
  });
}

/** Pictures instead of text. */
export function isBitmapSubtitle(label: string | null, codec: string | null, bitmap: unknown = null): boolean {
  // The label is searched as well, so a track named "English PGS" counts as pictures even without
  // a codec.
  const about = `${codec ?? ""} ${label ?? ""}`.toLowerCase();
  return isSet(bitmap) || pictureFormats.some((format) => about.includes(format));
}

export function sourceFromEmbeddedTrack(track: EmbeddedSubtitleTrack): TarvixSubtitlesSource {
  const { index: nativeTrackIndex, label: name, language, forced, codec, bitmap } = track;
  return createSubtitlesSource({ type: "file", name, nativeTrackIndex, language, forced, codec, bitmap });
}

/** The tracks that the engine finds in the medium, without those that the player has read from its manifest itself. */
export function sourcesOfEngine(
  maps: readonly Partial<SubtitleTrackMap>[],
  offered: readonly TarvixSubtitlesSource[],
): TarvixSubtitlesSource[] {
  // Sources with segments are the ones compared; others never hide a track of the engine.
  const known = offered.filter(({ segments }) => segments !== null).map(({ name }) => name);
  const isNew = (_: unknown, place: number) => {
    const { label, language } = maps[place]!;
    const same = known.indexOf(knownText(label) ?? knownText(language));
    // Each known name is used up by one match. With one "English" known and two reported, the
    // first is dropped and the second stays.
    if (same >= 0) known.splice(same, 1);
    return same < 0;
  };
  // The filter must directly follow the parsing, because it uses a track's place to find its raw
  // map.
  return parseEmbeddedSubtitleTracks(maps).filter(isNew).map(sourceFromEmbeddedTrack);
}

function knownText(value: unknown): string | null {
  const text = reportedText(value);
  // "und" is the standard code for an undetermined language, so it counts as nothing known.
  return text === "und" ? null : text;
}

function isSet(flag: unknown): boolean {
  // Accepts true, 1, "1" and "TRUE"; null and undefined become words that don't match.
  return flag === true || /^(true|1)$/i.test(String(flag));
}
