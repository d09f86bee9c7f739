import type { TarvixEngine } from "../../player_kit/settings/engine_preference.ts";
import { isTorrentUri } from "../../player_kit/sources/source_kinds.ts";
import type { InfoMedia } from "./info_media.ts";

export function isTorrentSource(option: InfoMedia): boolean {
  if (option.sourceType === "torrent") return true;
  const extension = option.videoExtension?.toLowerCase();
  return extension === "torrent" || extension === "magnet" || isTorrentUri(option.url ?? "");
}

/** The link was resolved from the provider's, so it can be resolved again. */
export function needsUrlResolution(option: InfoMedia): boolean {
  return (
    (option.url?.trim().startsWith("http") ?? false) &&
    option.urlOpt.trim() !== "" &&
    option.urlOpt !== option.url &&
    option.webViewModelArgs === null &&
    !isTorrentSource(option)
  );
}

/** Whether the application's own player may play the option directly. */
export function canAutoPlaySource(option: InfoMedia, savedEngine: TarvixEngine | null, blocked: boolean): boolean {
  if (blocked || (savedEngine !== null && savedEngine !== "auto") || option.webViewModelArgs) return false;
  const type = option.sourceType ?? "network";
  return (type === "network" || type === "torrent") && Boolean(option.url?.trim());
}

export function sourceDisplayLabel(option: InfoMedia, index: number): string {
  const names = [option.label, option.nameExtractor, option.subtitle].map((name) => name?.trim());
  return names.find(Boolean) ?? `fuente ${index + 1}`;
}

/** The title that a magnet link carries; any other text stays. */
export function magnetDisplayName(text: string): string {
  const link = text.trim();
  if (!link.toLowerCase().startsWith("magnet:")) return text;
  const query = link.includes("?") ? link.slice(link.indexOf("?") + 1) : link;
  for (const part of query.split("&")) {
    if (!part.toLowerCase().startsWith("dn=")) continue;
    try {
      const name = decodeURIComponent(part.slice(3).replaceAll("+", " ")).trim();
      if (name) return name;
    } catch {
      // A name that can't be read is passed over.
    }
  }
  return "Torrent";
}
