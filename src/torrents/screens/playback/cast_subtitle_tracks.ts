/*
 * Turns the subtitle sources of a film into tracks that each carry an address, working through the
 * list in order and one at a time. A source with an address keeps it, or has it made into a file
 * address when it is a plain path. One that has just text is written to a file first. Bitmap
 * sources and those that yield no address are skipped.
 */
import type { CastSubtitleTrack } from "../../../cast/models/cast_media_request.ts";
import { writeCastSubtitle } from "../../../cast_flow/subtitles/subtitle_files.ts";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { fileAddress } from "../../../shared/file_address.ts";
import {
  isSubtitleFileName,
  subtitleFileExtension,
  subtitleMimeTypeFor,
} from "../../../shared/subtitles/files/subtitle_file_names.ts";
import { pick } from "../../../ui_kit/index.ts";

/** Subtitles of a film as a receiver gets them. Pictures and what can't be reached are left out. */
export async function castSubtitleTracks(sources: readonly TarvixSubtitlesSource[]): Promise<CastSubtitleTrack[]> {
  const tracks: CastSubtitleTrack[] = [];
  for (const [place, source] of sources.entries()) {
    if (source.bitmap) continue;
    // The number is the place in the whole list, skipped sources included: an unnamed source
    // behind two bitmaps is called "Subtitle 3".
    const label = source.name?.trim() || `${pick("Subtítulo", "Subtitle")} ${place + 1}`;
    const given = source.urls?.map((url) => url.trim()).find((url) => url !== "");
    const address = given ? addressOf(given) : source.content?.trim() && (await writeSubtitle(source.content, label));
    if (!address) continue;
    tracks.push({
      url: address,
      label,
      language: source.language?.trim() || "und",
      mimeType: subtitleMimeTypeFor(new URL(address).pathname),
      isDefault: source.selectedByDefault,
    });
  }
  return tracks;
}

/** A drive letter is no scheme. */
function addressOf(place: string): string {
  // "C:\films\a.srt" would parse as a URL with the scheme "c:", so drive paths are tested before
  // URL.canParse.
  return /^[a-z]:[\\/]/i.test(place) || !URL.canParse(place) ? fileAddress(place) : place;
}

function writeSubtitle(text: string, label: string): Promise<string> {
  return writeCastSubtitle("subtitle", isSubtitleFileName(label) ? subtitleFileExtension(label) : "srt", text);
}
