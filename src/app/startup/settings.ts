import { setOutsideServices } from "../../details/sections/outside_addresses.ts";
import { platform } from "../../platform/index.ts";
import { setExternalLinkHosts, setTmdbImageBaseUrl } from "../../shared/items/index.ts";
import { setExtraTorrentSiteIds } from "../../shared/items/item_providers.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";

/** Tells the parts of the application which outside services are configured. */
export async function readSettings(): Promise<void> {
  const answer = await platform().channel("settings").invoke("get");
  const settings = isJsonObject(answer) ? answer : {};
  const text = (name: string) => (typeof settings[name] === "string" ? settings[name] : "");
  // Links built from a host alone are always https.
  const host = (name: string) => {
    const url = URL.parse(text(name));
    return url?.protocol === "https:" ? url.host : null;
  };

  if (text("tmdbImageUrl")) setTmdbImageBaseUrl(text("tmdbImageUrl"));
  const filmaffinity = host("filmaffinityUrl");
  const imdb = host("imdbUrl");
  setExternalLinkHosts({ ...(filmaffinity && { filmaffinity }), ...(imdb && { imdb }) });
  setOutsideServices({
    titleSite: text("tmdbSiteUrl"),
    videoSite: text("videoSiteUrl"),
    videoPictures: text("videoPictureUrl"),
  });
  const ids = settings.extraTorrentSiteIds;
  setExtraTorrentSiteIds(Array.isArray(ids) ? ids.filter((id) => typeof id === "string") : []);
}
