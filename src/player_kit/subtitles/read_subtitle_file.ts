import { platform } from "../../platform/index.ts";
import { pathOfFileAddress } from "../../shared/file_address.ts";
import { languageOfFileName } from "../../shared/languages/read_language.ts";
import { decodeSubtitleBytes } from "../../shared/subtitles/decode_subtitle_bytes.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import { webAddress } from "../../shared/web_address.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { downloadSubtitle, largestDownload } from "./download_subtitle.ts";

/** What is known of the text, which tells how to ask for it and in which letters it is written. */
type KnownSubtitle = Partial<Pick<TarvixSubtitlesSource, "headers" | "language" | "name">>;

/** `location`: an address, a path, or the address of a file on the device. Null: no file lies there. */
export async function readSubtitleFile(
  location: string,
  { headers, language = null, name = null }: KnownSubtitle = {},
): Promise<string | null> {
  const address = webAddress(location);
  const path = pathOfFileAddress(location);
  const known = languageOfTrack(language, name) ?? languageOfFileName(address?.pathname ?? path);
  if (address) {
    const { bytes } = await downloadSubtitle(address.href, Object.fromEntries(headers ?? []));
    return decodeSubtitleBytes(bytes, known);
  }
  const { files } = platform();
  const status = await files.status(path);
  if (status === null) return null;
  if (status.size > largestDownload) throw new Error("The file is too long for a subtitle");
  return decodeSubtitleBytes(await files.read(path), known);
}
