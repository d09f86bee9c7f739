import { joinSubtitles } from "../../shared/subtitles/join_subtitles.ts";
import { withoutQuery } from "../sources/source_kinds.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { readSubtitleFile } from "./read_subtitle_file.ts";

/** Whether a subtitle can be translated: it has a text that can be read, in a form that stays the same. */
export function isTranslatableSource(source: TarvixSubtitlesSource): boolean {
  if (source.nativeTrackIndex !== null || sourceTextFormat(source) === null) return false;
  const address = source.urls?.[0] ?? "";
  switch (source.type) {
    case "memory":
      return !!source.content?.trim();
    case "file":
      return address !== "" && !address.startsWith("content://");
    case "network":
      return address.startsWith("http");
    default:
      return false;
  }
}

/** Null for any other. The name that a site gives, such as "Español", often doesn't tell, but the address does. */
function sourceTextFormat({ codec, name, urls }: TarvixSubtitlesSource): "srt" | "vtt" | null {
  const known = codec?.trim().toLowerCase() ?? "";
  if (["srt", "subrip"].includes(known)) return "srt";
  if (["vtt", "webvtt"].includes(known)) return "vtt";
  return formatOfName(name ?? "") ?? formatOfName(withoutQuery(urls?.[0] ?? ""));
}

export function formatOfName(name: string): "srt" | "vtt" | null {
  return (/\.(?:web)?(srt|vtt)$/i.exec(name)?.[1]?.toLowerCase() as "srt" | "vtt" | undefined) ?? null;
}

interface Reading {
  readonly signal?: AbortSignal;
  /** From 0 to 1, of a subtitle in many pieces. */
  readonly onProgress?: (fraction: number) => void;
}

const mostAtOnce = 6;

/** The whole text, also of a subtitle in pieces. Null when there is none to be had. */
export async function readSourceSubtitleText(
  source: TarvixSubtitlesSource,
  reading: Reading = {},
): Promise<string | null> {
  if (source.type === "memory") return source.content;
  const addresses = source.urls ?? [];
  if (addresses.length === 0 || !isTranslatableSource(source)) return null;
  try {
    if (addresses.length === 1) return await readSubtitleFile(addresses[0]!, source);
    const pieces = await readPieces(addresses, source, reading);
    return joinSubtitles(pieces) ?? pieces.join("\n\n");
  } catch {
    return null;
  }
}

async function readPieces(
  addresses: readonly string[],
  source: TarvixSubtitlesSource,
  { signal, onProgress }: Reading,
): Promise<string[]> {
  const pieces: string[] = [];
  const waiting = addresses.entries();
  let read = 0;
  const readNext = async () => {
    for (const [place, address] of waiting) {
      signal?.throwIfAborted();
      // Of so many requests one may fail
      const piece = await readSubtitleFile(address, source).catch(() => readSubtitleFile(address, source));
      pieces[place] = piece ?? "";
      onProgress?.(++read / addresses.length);
    }
  };
  await Promise.all(Array.from({ length: mostAtOnce }, readNext));
  return pieces;
}
