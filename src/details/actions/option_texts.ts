/*
 * Reads the link, the kind and a presentable title out of an option, treating blank text as
 * missing.
 */
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { isTorrentUri } from "../../player_kit/sources/source_kinds.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

/**
 * A blank url counts as none, so " " falls back to urlOpt; the result may be empty.
 */
export function primaryLinkOf({ url, urlOpt }: InfoMedia): string {
  return url?.trim() || urlOpt.trim();
}

export function isTorrentOption(option: InfoMedia): boolean {
  return (
    option.sourceType === "torrent" ||
    option.videoExtension?.trim().toLowerCase() === "torrent" ||
    isTorrentUri(primaryLinkOf(option))
  );
}

/**
 * Compared in lower case after trimming, so entries must be lower case.
 */
const placeholders = new Set(["", "sin identidad", "sin título", "sin titulo", "untitled", "unknown", "video"]);

/** The option's title, unless it says nothing and the item's says more. */
export function downloadTitleFor(option: InfoMedia, item: ItemBox): string {
  const titles = [option.title.trim(), item.title.trim()];
  return titles.find((title) => !placeholders.has(title.toLowerCase())) ?? (titles.find(Boolean) || "Video");
}
