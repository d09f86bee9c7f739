import { withoutQuery } from "../sources/source_kinds.ts";
import { readSubtitleFile } from "./read_subtitle_file.ts";
import type { TarvixSubtitlesSource } from "./subtitle_source.ts";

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
  return (/\.(srt|vtt)$/i.exec(name)?.[1]?.toLowerCase() as "srt" | "vtt" | undefined) ?? null;
}

/** Null when there is none to be had. */
export async function readSourceSubtitleText(source: TarvixSubtitlesSource): Promise<string | null> {
  if (source.type === "memory") return source.content;
  const address = source.urls?.[0];
  if (!address || !isTranslatableSource(source)) return null;
  try {
    return await readSubtitleFile(address, Object.fromEntries(source.headers ?? []));
  } catch {
    return null;
  }
}
