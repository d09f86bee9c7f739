/*
 * Finds what a title can be played from, in two steps. The first asks the item's sites all at once
 * and pushes each one's options over the native bridge as they arrive; the second turns a chosen
 * option into a media address and returns it. Two sets hold the ids of the requests that are still
 * wanted. Cancelling just removes an id: a fetch under way runs on, and its result is dropped when
 * the id is found missing.
 */
import { act, actAside } from "./application.js";
import { placesOf } from "./items.js";
import { askSite, worldUrl } from "./world.js";

const openRequests = new Set();
const openExtractions = new Set();

/**
 * A direct file goes into both url and urlOpt; a page still to be resolved goes into urlOpt alone.
 * A source with a web entry gets web view arguments and is marked as neither castable nor
 * downloadable.
 */
function optionOf(source, site, item) {
  return {
    provId: site,
    url: source.file,
    urlOpt: source.file ?? source.page,
    title: item.title,
    subtitle: source.note,
    label: source.server,
    nameExtractor: source.server,
    image: item.posterPath ? `${worldUrl}/t/p/w500${item.posterPath}` : item.imageUrl,
    isLive: source.live,
    headers: source.headers,
    subtitles: source.subtitles,
    videoFormat: source.format,
    videoExtension: source.extension,
    sourceType: source.torrent ? "torrent" : "network",
    webViewModelArgs: source.web ? { url: source.web, removeScripts: false } : undefined,
    idTmdb: item.idTmdb,
    isCast: !source.web,
    isDownladable: !source.web,
    rememberAudio: source.severalAudios,
    embeddedSubtitles: source.severalAudios,
  };
}

/** Sends the options of each site as they arrive, and an empty last part at the end. */
export async function getInfoMediasOptOrDeepLinks({ itemBox, currProvId, _generatorRequestId }) {
  openRequests.add(_generatorRequestId);
  const send = async (isLast, result) => {
    const message = { action: "ResultGenerator", _generatorRequestId, resultGenerator: { isLast, result } };
    const answer = await _native_bridge(JSON.stringify(message));
    // Nobody listens any more.
    if (answer === "null") openRequests.delete(_generatorRequestId);
  };
  // Moves the site currProvId to the front: with b current and a not, the result is 1 - 0 = 1, so
  // b goes first. The sort is stable, so the others keep their order.
  const places = placesOf(itemBox).sort(([a], [b]) => Number(b === currProvId) - Number(a === currProvId));
  await Promise.all(
    places.map(async ([site, slug]) => {
      // Caught for each site by itself: a rejection would make Promise.all fail at once, and the
      // closing message below would not be sent.
      try {
        const sources = await askSite(site, `titles/${slug}/sources`, {
          season: itemBox.season,
          episode: itemBox.episode,
        });
        // Checked after the wait, as the request may have been cancelled meanwhile.
        if (openRequests.has(_generatorRequestId) && sources.length > 0) {
          await send(
            false,
            sources.map((source) => optionOf(source, site, itemBox)),
          );
        }
      } catch (error) {
        console.log(`No sources from ${site}: ${error}`);
      }
    }),
  );
  await send(true, []);
  openRequests.delete(_generatorRequestId);
  return null;
}

export function cancelInfoMediasOptOrDeepLinks({ _generatorRequestId }) {
  openRequests.delete(_generatorRequestId);
  return null;
}

/** The video's address as the page's own code has put it in, and nothing before it has. */
const findVideo = 'document.querySelector("video")?.currentSrc || null';

/** Media addresses that only a browser finds: on a page that builds them itself, or behind a button. */
async function fileOnPage(url) {
  if (url.includes("/pages/scripted/")) return (await act("headlessPage", { url, script: findVideo })).result;
  // Not awaited, so the dialog opens without waiting for the notice.
  actAside("notice", { text: "Pulsa «Continuar» en la página · Press “Continue” on the page" });
  return (await act("pageDialog", { url, script: findVideo, title: "Lumora" })).result;
}

/** Turns an option's page into the media address behind it, which holds for a while. */
export async function getIfoMediasExtractors({ infoMedia, _extractorRequestId }) {
  openExtractions.add(_extractorRequestId);
  try {
    const address = infoMedia.urlOpt;
    // An address with /sites/Lumora/streams/abc?x=1 gives the site Lumora and the id abc. Without
    // a match both are undefined, and the next cases decide.
    const [, site, id] = /\/sites\/([^/]+)\/streams\/([^/?]+)/.exec(address) ?? [];
    let stream;
    if (id) stream = await askSite(site, `streams/${id}`);
    else if (/\/pages\/(scripted|door)\//.test(address)) stream = { file: await fileOnPage(address), format: "other" };
    else stream = { file: infoMedia.url ?? undefined };
    if (!openExtractions.has(_extractorRequestId)) return [];
    // An address that expires also carries its renewal: 100 seconds of life give a refresh after
    // 80.
    return [
      {
        provId: site ?? infoMedia.provId ?? "",
        urlOpt: stream.next ?? infoMedia.urlOpt,
        url: stream.file,
        title: infoMedia.title ?? "",
        subtitle: infoMedia.subtitle ?? "",
        label: infoMedia.label ?? "",
        nameExtractor: infoMedia.nameExtractor ?? undefined,
        image: infoMedia.image ?? undefined,
        idTmdb: infoMedia.idTmdb ?? undefined,
        headers: stream.headers,
        subtitles: stream.subtitles,
        videoFormat: stream.format,
        videoExtension: stream.extension,
        sourceType: "network",
        isCast: true,
        isDownladable: true,
        isCaducable: stream.seconds != null,
        renewal: stream.seconds
          ? { refreshAfterSeconds: stream.seconds * 0.8, ttlSeconds: stream.seconds, obtainedAtMs: Date.now() }
          : undefined,
      },
    ];
  } finally {
    // Runs after success, cancelling and failure alike, so that no id is left behind; an error
    // still reaches the caller.
    openExtractions.delete(_extractorRequestId);
  }
}

export function cancelIfoMediasExtractors({ _extractorRequestId }) {
  openExtractions.delete(_extractorRequestId);
  return null;
}
