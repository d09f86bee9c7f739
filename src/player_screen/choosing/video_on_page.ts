import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { infoMediaFromExtractor } from "../../content_engine/options/info_media_json.ts";
import { requestEngineDataWithin } from "../../content_engine/requests/engine_request.ts";
import { errorText, log } from "../../shared/log.ts";
import { isWebPageLink } from "./web_page_link.ts";

const extractorLimitMs = 60_000;

/** The video on a web page that the user opened; null for every other link. */
export async function resolveWithExtractor(
  link: string,
  title: string | null = null,
  thumbnail: string | null = null,
): Promise<InfoMedia | null> {
  return isWebPageLink(link) ? extractVideo(link, title, thumbnail) : null;
}

/** The same for an address that is known to be a page. */
export async function extractVideo(
  page: string,
  title: string | null,
  thumbnail: string | null,
): Promise<InfoMedia | null> {
  try {
    const answer = await requestEngineDataWithin(extractorLimitMs, { method: "loadLinksByUrl", args: { url: page } });
    return infoMediaFromExtractor(answer, page, thumbnail, title);
  } catch (error) {
    log(`resolveWithExtractor(${page}): ${errorText(error)}`);
    return null;
  }
}
