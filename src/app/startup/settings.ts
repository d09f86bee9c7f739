import { setOutsideServices } from "../../details/sections/outside_addresses.ts";
import { channelNames, platform } from "../../platform/index.ts";
import { put } from "../../services/registry.ts";
import { setExternalLinkHosts, setTmdbImageBaseUrl } from "../../shared/items/index.ts";
import { setExtraTorrentSiteIds } from "../../shared/items/item_providers.ts";

/** Tells the parts of the application which outside services are configured. */
export async function readSettings(): Promise<void> {
  const settings = await platform().channel(channelNames.settings).invoke("get");
  const host = (address: string) => (URL.canParse(address) ? new URL(address).host : null);

  if (settings.tmdbImageUrl) setTmdbImageBaseUrl(settings.tmdbImageUrl);
  const filmaffinity = host(settings.filmaffinityUrl);
  const imdb = host(settings.imdbUrl);
  setExternalLinkHosts({ ...(filmaffinity && { filmaffinity }), ...(imdb && { imdb }) });
  setOutsideServices({
    titleSite: settings.tmdbSiteUrl,
    videoSite: settings.videoSiteUrl,
    videoPictures: settings.videoPictureUrl,
  });
  put("translationService", settings.translationUrl);
  setExtraTorrentSiteIds(settings.extraTorrentSiteIds);
}
