/*
 * Brings a subtitle file in from the device or from a typed address, and unpacks its bytes into
 * named texts. Picking and downloading both give a name with bytes, which is what the reading step
 * takes; that step alone looks into the content. Failures pass through importError on the way out,
 * so a dialog can show their message.
 */
import { channelNames, type HttpAnswer, platform } from "../../../platform/index.ts";
import { SubtitleFileError } from "../../../shared/subtitles/files/subtitle_file_error.ts";
import { fileBaseName } from "../../../shared/subtitles/files/subtitle_file_names.ts";
import type { SubtitleFileEntry } from "../../../shared/subtitles/files/unpack_subtitles.ts";
import { webAddress } from "../../../shared/web_address.ts";
import { ExplainedError, pick } from "../../../ui_kit/index.ts";
import { downloadSubtitle, largestDownload } from "../download_subtitle.ts";
import { importError } from "./import_error.ts";

/** What was picked or downloaded: a subtitle, or an archive of some. */
export interface SubtitleFileBytes {
  readonly name: string;
  readonly bytes: Uint8Array;
}

/** Sites give their files to browsers only. */
const browserHeaders = {
  "user-agent":
    "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/149.0.0.0 Safari/537.36",
  accept: "application/zip,application/octet-stream,text/plain,text/vtt,*/*;q=0.8",
  "accept-language": "es-ES,es;q=0.9,en;q=0.8",
};

/** At least one. Like the others here, fails with an error whose message the viewer can read. */
export async function readSubtitleFileBytes(
  bytes: Uint8Array,
  name: string,
  language: string | null = null,
): Promise<readonly SubtitleFileEntry[]> {
  try {
    if (bytes.length === 0) throw new SubtitleFileError("empty");
    if (bytes.length > largestDownload) throw new SubtitleFileError("fileTooLarge");
    // The await matters: without it a rejection would leave the function past the catch and reach
    // the viewer untranslated.
    return await platform().background.unpackSubtitles(name, bytes, language);
  } catch (error) {
    throw importError(error);
  }
}

/** Null: the viewer cancelled. */
export async function pickSubtitleFromDevice(): Promise<SubtitleFileBytes | null> {
  const picked = await platform().channel(channelNames.player).invoke("pickSubtitleFile");
  // No answer means cancelled, while an answer without bytes is a file that was empty and has to
  // be reported.
  if (!picked) return null;
  if (!picked.bytes?.length) throw importError(new SubtitleFileError("empty"));
  return { name: picked.name ?? "Subtitles.srt", bytes: picked.bytes };
}

/** From an address that the viewer typed. */
export async function downloadSubtitleFile(text: string): Promise<SubtitleFileBytes> {
  const address = webAddress(text.trim());
  if (!address) {
    throw new ExplainedError(pick("Escribe una dirección HTTP o HTTPS válida.", "Enter a valid HTTP or HTTPS URL."));
  }
  try {
    // Names the site's own root as the page the request comes from, since some servers refuse a
    // download without it.
    const headers = { ...browserHeaders, referer: `${address.origin}/` };
    const { answer, bytes } = await downloadSubtitle(address.href, headers);
    return { name: fileNameFromContentDisposition(answer, address), bytes };
  } catch (error) {
    throw importError(error);
  }
}

/**
 * Tries the encoded file name first, then the plain one, then the last part of the path. For
 * example, filename*=UTF-8''Pel%C3%ADcula.srt gives "Película.srt", and /subs/en.zip?x=1 without a
 * header gives "en.zip".
 */
function fileNameFromContentDisposition({ headers }: HttpAnswer, address: URL): string {
  const disposition = headers["content-disposition"] ?? "";
  const encoded = /filename\*\s*=\s*UTF-8''([^;]+)/i.exec(disposition)?.[1];
  // Can't match filename*=, because the star stands between the word and the equals sign.
  const [, quoted, bare] = /\bfilename\s*=\s*(?:"([^"]+)"|([^;]+))/i.exec(disposition) ?? [];
  const lastSegment = address.pathname.split("/").at(-1)!;
  // A broken encoded name counts as absent and falls through to the plain one. A path part that
  // can't be decoded is used as it stands.
  const name = decoded(encoded) ?? ((quoted ?? bare)?.trim() || (decoded(lastSegment) ?? lastSegment));
  return fileBaseName(name, "Subtitles");
}

/**
 * decodeURIComponent throws on a stray percent sign, as in "100%"; that becomes null so that the
 * next choice is tried.
 */
function decoded(text: string | undefined): string | null {
  try {
    return text === undefined ? null : decodeURIComponent(text);
  } catch {
    return null;
  }
}
