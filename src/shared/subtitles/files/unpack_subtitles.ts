/*
 * Turns the bytes of a picked or downloaded file into named texts, from a plain subtitle or from a
 * ZIP. An archive is listed first, then its entries are unpacked one by one in memory and decoded.
 * Limits apply to the number of entries, to the sizes they promise and to what really comes out. A
 * fault found here is thrown as a SubtitleFileError, while entries that are no subtitles, empty or
 * too long are passed over.
 */
import { Inflate } from "fflate";
import { compareNames } from "../../compare_names.ts";
import { languageOfFileName } from "../../languages/read_language.ts";
import { readZipEntries, type ZipEntry } from "../../zip/zip_entries.ts";
import { decodeSubtitleBytes } from "../decode_subtitle_bytes.ts";
import { SubtitleFileError } from "./subtitle_file_error.ts";
import {
  fileBaseName,
  isSubtitleFileName,
  largestSubtitle,
  mostSubtitles,
  subtitleFileExtension,
} from "./subtitle_file_names.ts";

export interface SubtitleFileEntry {
  /** In an archive with the folders before it. */
  readonly name: string;
  readonly text: string;
}

/**
 * Folders and files of other kinds count too.
 */
const mostEntries = 512;
/** A piece this long becomes at most 16 MiB. */
const pieceLength = 16 * 1024;

/**
 * The subtitles in a file that somebody picked or downloaded; an archive may hold several. `language`: what is known of it
 * besides the names.
 */
export function unpackSubtitleFile(
  name: string,
  bytes: Uint8Array,
  language: string | null = null,
): SubtitleFileEntry[] {
  if (isZipFile(name, bytes)) return unpackSubtitleZip(bytes, language ?? languageOfFileName(name));
  const fileName = fileBaseName(name, "Subtitles.srt");
  const text = decodeSubtitleBytes(bytes, language ?? languageOfFileName(name));
  const isNamed = isSubtitleFileName(fileName);
  if (!isNamed && !looksLikeSubtitleText(text)) throw new SubtitleFileError("unsupported");
  if (bytes.length > largestSubtitle) throw new SubtitleFileError("subtitleTooLarge");
  // Matters only for a name without a known extension: "clip.bin" whose text begins with WEBVTT
  // becomes "clip.bin.vtt".
  const extension = text.trimStart().startsWith("WEBVTT") ? "vtt" : "srt";
  return [{ name: isNamed ? fileName : `${fileName}.${extension}`, text }];
}

/** In the order of their names. */
function unpackSubtitleZip(bytes: Uint8Array, language: string | null): SubtitleFileEntry[] {
  const found: SubtitleFileEntry[] = [];
  let [promised, unpacked] = [0, 0];
  for (const entry of listEntries(bytes)) {
    if (entry.isFolder) continue;
    // Added before the entry is judged, so files that are then passed over use up the sum as well.
    promised += entry.size;
    if (promised > mostSubtitles) throw new SubtitleFileError("expandsTooFar");
    if (!isSubtitleFileName(entry.path) || entry.size === 0 || entry.size > largestSubtitle) continue;
    const { content, length } = unpack(entry);
    // Counts what came out even when `content` is null, since the promised sizes needn't be true.
    unpacked += length;
    if (unpacked > mostSubtitles) throw new SubtitleFileError("expandsTooFar");
    if (!content?.length) continue;
    const name = cleanPath(entry.path);
    found.push({ name, text: decodeSubtitleBytes(content, languageOfFileName(name) ?? language) });
  }
  if (found.length === 0) throw new SubtitleFileError("nothingInZip");
  return found.sort((a, b) => compareNames(a.name, b.name));
}

function listEntries(bytes: Uint8Array): ZipEntry[] {
  const entries: ZipEntry[] = [];
  try {
    for (const entry of readZipEntries(bytes)) {
      if (entries.push(entry) > mostEntries) break;
    }
  } catch {
    throw new SubtitleFileError("unreadableZip");
  }
  // Thrown after the `try`, whose `catch` would turn it into "unreadableZip". The loop above stops
  // at entry 513.
  if (entries.length > mostEntries) throw new SubtitleFileError("tooManyFiles");
  return entries;
}

/** An archive may promise less than comes out. `content` is null when that is too long for a subtitle. */
function unpack(entry: ZipEntry): { content: Uint8Array | null; length: number } {
  if (entry.isEncrypted) throw new SubtitleFileError("invalidEntry");
  if (!entry.isCompressed) {
    const { length } = entry.content;
    return { content: length > largestSubtitle ? null : entry.content, length };
  }
  const parts: Uint8Array[] = [];
  let length = 0;
  const inflate = new Inflate((part) => {
    length += part.length;
    parts.push(part);
  });
  try {
    for (let at = 0; at < entry.content.length; at += pieceLength) {
      // The second argument marks the last piece: of 40,000 bytes it is the one from 32,768, as
      // 49,152 reaches past the end.
      inflate.push(entry.content.subarray(at, at + pieceLength), at + pieceLength >= entry.content.length);
      // Looked at after each piece, so an entry that grows far beyond its promise is given up
      // early, with the length reached so far.
      if (length > largestSubtitle) return { content: null, length };
    }
  } catch {
    throw new SubtitleFileError("unreadableZip");
  }
  const content = new Uint8Array(length);
  let at = 0;
  for (const part of parts) {
    content.set(part, at);
    at += part.length;
  }
  return { content, length };
}

function isZipFile(name: string, bytes: Uint8Array): boolean {
  const [p, k, first = 0, second = 0] = bytes;
  // The third and fourth bytes make one number: 3 and 4 give 3 * 256 + 4 = 0x0304. Where a file is
  // too short for them they count as 0, which matches none.
  const isKnownRecord = [0x0304, 0x0506, 0x0708].includes(first * 256 + second);
  return subtitleFileExtension(name) === "zip" || (p === 0x50 && k === 0x4b && isKnownRecord);
}

function looksLikeSubtitleText(text: string): boolean {
  return (
    text.trimStart().startsWith("WEBVTT") ||
    /\d{1,2}:\d{2}:\d{2}[,.]\d{3}\s*-->/.test(text) ||
    /^Dialogue:/m.test(text) ||
    /^\s*\{\d+\}\{\d*\}/.test(text)
  );
}

function cleanPath(path: string): string {
  // Both kinds of slash end up as "/", and steps upwards drop out: "../a\b.srt" becomes "a/b.srt".
  const parts = path.split(/[\\/]/).filter((part) => part !== "" && part !== "." && part !== "..");
  return parts.join("/") || "Subtitles.srt";
}
