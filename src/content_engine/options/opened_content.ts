/*
 * Wraps a link from outside the catalogue as an `InfoMedia`, so that it can be played like an
 * offered option. The same address goes into `url` and `urlOpt`, which marks it as not resolved:
 * `needsUrlResolution` is false for it.
 */
import type { TarvixDataSourceType, TarvixVideoFormat } from "../../player_kit/sources/source_kinds.ts";
import { emptyInfoMedia, type InfoMedia } from "./info_media.ts";
import { defaultOptionImageUrl } from "./info_media_json.ts";
import { magnetDisplayName } from "./option_facts.ts";

/** Something to play that no catalogue offered. */
export interface OpenedContent {
  readonly type: TarvixDataSourceType;
  readonly url: string;
  readonly headers: ReadonlyMap<string, string> | null;
  readonly videoFormat: TarvixVideoFormat | null;
  readonly memoryKey: string | null;
}

export function openContentOption(content: OpenedContent, title: string): InfoMedia {
  // A magnet link given as the title becomes its `dn` name, or "Torrent" without one.
  const name = magnetDisplayName(title);
  return {
    ...emptyInfoMedia,
    provId: "open_content",
    url: content.url,
    urlOpt: content.url,
    title: name,
    label: name,
    image: defaultOptionImageUrl,
    headers: content.headers,
    sourceType: content.type,
    videoFormat: content.videoFormat,
    memoryKey: content.memoryKey,
  };
}
