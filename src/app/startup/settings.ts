/*
 * Asks the platform's settings channel once for the configured outside services and passes the
 * values on to the modules and registry names that use them. Nothing is kept here. If the call
 * fails, the promise rejects, and the start ends on its failure screen.
 */
import { setOutsideServices } from "../../details/sections/outside_addresses.ts";
import { channelNames, platform } from "../../platform/index.ts";
import { put } from "../../services/registry.ts";
import { setExternalLinkHosts, setTmdbImageBaseUrl } from "../../shared/items/index.ts";
import { setExtraTorrentSiteIds } from "../../shared/items/item_providers.ts";
import { setStoreSite } from "../about/outside_services.ts";

/** Tells the parts of the application which outside services are configured. */
export async function readSettings(): Promise<void> {
  const settings = await platform().channel(channelNames.settings).invoke("get");
  // Links built from a host alone are always https.
  const host = (address: string) => {
    // URL.parse() gives null for text that is no address, where the constructor would throw. The
    // path is dropped, but a port stays part of the host.
    const url = URL.parse(address);
    return url?.protocol === "https:" ? url.host : null;
  };

  if (settings.tmdbImageUrl) setTmdbImageBaseUrl(settings.tmdbImageUrl);
  const filmaffinity = host(settings.filmaffinityUrl);
  const imdb = host(settings.imdbUrl);
  // Spreading null adds no key, so a site without a usable host is left out instead of being
  // passed on as null.
  setExternalLinkHosts({ ...(filmaffinity && { filmaffinity }), ...(imdb && { imdb }) });
  setOutsideServices({
    titleSite: settings.tmdbSiteUrl,
    videoSite: settings.videoSiteUrl,
    videoPictures: settings.videoPictureUrl,
  });
  setStoreSite(settings.storeUrl);
  put("translationService", settings.translationUrl);
  put("castProtocols", settings.castProtocols);
  setExtraTorrentSiteIds(settings.extraTorrentSiteIds);
}
