/*
 * Turns subtitles from two places, the provider's list in an option and the files of a torrent,
 * into the tracks that a cast request carries. Provider entries are loose JSON, so their fields
 * are checked before use, and entries without a usable web address are dropped. Torrent subtitles
 * are already typed and need only a file address, a language and a MIME type.
 */
import type { CastSubtitleTrack } from "../../cast/models/cast_media_request.ts";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { fileAddress } from "../../shared/file_address.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { subtitleFileExtension, subtitleMimeTypeFor } from "../../shared/subtitles/files/subtitle_file_names.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import type { TarvixTorrentSubtitle } from "../../shared/torrent_status.ts";
import { webAddress } from "../../shared/web_address.ts";
import { pick } from "../../ui_kit/index.ts";

type CastSubtitleFormat = "ass" | "ssa" | "vtt" | "srt";

/** `place`: an address or a name. */
export function subtitleFormatOf(place: string, mimeType: string | null = null): CastSubtitleFormat {
  const type = mimeType?.trim().toLowerCase() ?? "";
  // A told type is asked before the name. Both short names such as "ass" and full types such as
  // "text/x-ssa" are understood.
  if (type === "ass" || type.includes("x-ssa")) return "ass";
  if (type === "ssa") return "ssa";
  if (type === "vtt" || type.includes("webvtt")) return "vtt";
  const extension = subtitleFileExtension(URL.parse(place.trim())?.pathname ?? place.trim());
  const formats = ["ass", "ssa", "vtt"] as const;
  return formats.find((format) => format === extension) ?? "srt";
}

/** A known language by its tag, another one as it is given; "und" when nothing tells. */
export function subtitleLanguageCode(language: string | null, label: string | null): string {
  // The label can tell the language too: "Inglés" without a language gives "en", while "Anglais"
  // ends as "und".
  return languageOfTrack(language, label) ?? (language?.trim() || "und");
}

/** Those that the provider gave; what can't be fetched is left out. */
export function castSubtitlesFromOption({ subtitles }: InfoMedia): readonly CastSubtitleTrack[] {
  // The index also counts entries that are dropped, so a track's number matches its place in the
  // provider's list.
  return (subtitles ?? []).flatMap((entry, index): CastSubtitleTrack[] => {
    if (!isJsonObject(entry)) return [];
    const file = webAddress(trimmed(entry.file) ?? "");
    if (!file?.host) return [];
    const label = trimmed(entry.label);
    const language = trimmed(entry.language) ?? trimmed(entry.lang);
    return [
      {
        url: file.href,
        label: label || subtitleNumber(index + 1),
        language: subtitleLanguageCode(language, label),
        mimeType: mimeTypeOfPath(file.pathname),
        isDefault: entry.isDefault === true || entry.selectedByDefault === true || index === 0,
      },
    ];
  });
}

/** Of one that is ready. */
export function castSubtitleFromTorrent(subtitle: TarvixTorrentSubtitle): CastSubtitleTrack {
  const { path, label, language, format, isDefault, isOfOtherVideo } = subtitle;
  // Both formats share one MIME type, in any letter case. With another format, or none, the type
  // is derived from the label.
  const isSsa = /^(ass|ssa)$/i.test(format ?? "");
  return {
    url: fileAddress(path ?? ""),
    label,
    language: language?.trim() || "und",
    mimeType: isSsa ? "text/x-ssa" : subtitleMimeTypeFor(label),
    isDefault,
    isOfOtherVideo,
  };
}

/** What a subtitle without a name is called. */
export function subtitleNumber(number: number): string {
  return pick(`Subtítulo ${number}`, `Subtitle ${number}`);
}

/**
 * Null for anything but a string, so a number or object in the provider's JSON counts as missing.
 */
function trimmed(value: unknown): string | null {
  return typeof value === "string" ? value.trim() : null;
}

function mimeTypeOfPath(path: string): string {
  return /\.srt$/i.test(path) ? "application/x-subrip" : subtitleMimeTypeFor(path);
}
