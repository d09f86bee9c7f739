/*
 * Makes playable options out of what the user opens from outside the catalogues. Content whose
 * address is already known is turned into an option at once, while a web page is first sent to the
 * engine, whose answer is then converted. Both ways end in the same type of option.
 */
import { emptyInfoMedia, type InfoMedia } from "../../content_engine/options/info_media.ts";
import { defaultOptionImageUrl, infoMediaFromExtractor } from "../../content_engine/options/info_media_json.ts";
import { magnetDisplayName } from "../../content_engine/options/option_facts.ts";
import { requestEngineDataWithin } from "../../content_engine/requests/engine_request.ts";
import type { TarvixDataSourceType, TarvixVideoFormat } from "../../player_kit/sources/source_kinds.ts";
import { errorText, log } from "../../shared/log.ts";
import { isWebPageLink } from "./web_page_link.ts";

const extractorLimitMs = 60_000;

/** Something to play that no catalogue offered. */
export interface OpenedContent {
  readonly type: TarvixDataSourceType;
  readonly url: string;
  readonly headers: ReadonlyMap<string, string> | null;
  readonly videoFormat: TarvixVideoFormat | null;
  readonly memoryKey: string | null;
}

export function openContentOption(content: OpenedContent, title: string): InfoMedia {
  // A single cleaned name serves as both title and label.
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

/** The video on a web page that the user opened; null for every other link. */
export async function resolveWithExtractor(
  link: string,
  title: string | null = null,
  thumbnail: string | null = null,
): Promise<InfoMedia | null> {
  // Failures inside `extractVideo` come back as null too, so a caller can't tell them from a link
  // that is no page.
  return isWebPageLink(link) ? extractVideo(link, title, thumbnail) : null;
}

/** The same for an address that is known to be a page. */
export async function extractVideo(
  page: string,
  title: string | null,
  thumbnail: string | null,
): Promise<InfoMedia | null> {
  try {
    // Awaited inside the `try`, as a rejected request would otherwise pass the `catch` by.
    const answer = await requestEngineDataWithin(extractorLimitMs, { method: "loadLinksByUrl", args: { url: page } });
    // The thumbnail goes before the title here, the reverse of this function's own parameters;
    // both are text or null, so the type check wouldn't notice a swap.
    return infoMediaFromExtractor(answer, page, thumbnail, title);
  } catch (error) {
    log(`resolveWithExtractor(${page}): ${errorText(error)}`);
    return null;
  }
}
