/*
 * Answers a page's media calls by handing them on to the media service, the stills and the films,
 * and releases the page's owners when it goes. Owner names get a prefix of their own for each
 * attached page, so two pages that choose the same name don't meet in the shared services. Later
 * calls about a registered medium name it by the token that `register` answered. Faults of the
 * media service leave here as errors of the host protocol.
 */
import { fileURLToPath } from "node:url";
import { channelNames } from "../../src/shared/channel_names.ts";
import type { Handlers, HostPeer } from "../../src/shared/channels/index.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import type { MediaCalls, SourceDescription } from "../../src/shared/media_service/index.ts";
import type { FilmStills } from "../media/film_stills.ts";
import { MediaFault, type MediaService } from "../media/index.ts";
import type { FilmsFirst } from "../web/films_first.ts";
import { withRefusals } from "./refusals.ts";

/** A page that has just opened has more urgent things to do. */
const preparedAfterMs = 3000;

/**
 * Shared by all attachments of this process, so that no two of them get the same prefix.
 */
let lastPage = 0;

/**
 * Lets a page use the media service until the answered function is called, which frees all that the page registered.
 * `resolvePath` gives the real path of a file that the page may use, and refuses the others.
 */
export function attachMediaChannel(
  peer: HostPeer,
  media: MediaService,
  { stills, films }: { stills: Pick<FilmStills, "still">; films: FilmsFirst },
  resolvePath: (path: string) => Promise<string>,
): () => void {
  const page = `page ${++lastPage}: `;
  const owners = new Set<string>();
  const release = (owner: string) => {
    films.forgetPlayer(page + owner);
    return media.releaseOwner(page + owner);
  };

  const handlers: Handlers<MediaCalls> = {
    async expect() {
      media.expect();
      return null;
    },
    async register({ owner, source, isMedium }) {
      if (typeof owner !== "string") throw new PlatformError("invalid", "The owner is no text");
      // Resolved before the owner is noted, so a refused file leaves no owner behind.
      const found = source.kind === "file" ? await withRealPath(source, resolvePath) : source;
      owners.add(owner);
      const registration = media.registerFor(page + owner, found);
      if (isMedium) {
        const { token } = registration;
        // The token goes along because all media of the page share this one channel.
        media.onOriginStatus(token, (status) => peer.emit(channelNames.media, { token, status }));
      }
      return registration;
    },
    async release({ owner }) {
      // Taken out before the wait, so that what the player says during the release is already
      // dropped.
      owners.delete(owner);
      await release(owner);
      return null;
    },
    async supply({ owner, address, supply }) {
      // What it says last may come after its release
      if (owners.has(owner)) films.tellPlayer(page + owner, address, supply);
      return null;
    },
    renew: ({ token, url, headers }) => media.renew(token, { url, headers }),
    prepare: ({ token, options }) => media.prepare(token, options),
    fault: async ({ token }) => media.faultOf(token)?.code ?? null,
    cues: ({ token, index, fromMs, toMs }) => media.cues(token, index, fromMs, toMs),
    still: async ({ uri }) => stills.still(await resolvePath(uri)),
    thumbnail: ({ token, positionMs, width }) => media.thumbnail(token, positionMs, width),
  };
  const detach = peer.handle(channelNames.media, withRefusals(handlers, refusalOf));
  // The page can ask sooner through `expect`. A page that closes within the three seconds clears
  // the timer.
  const preparation = setTimeout(() => media.expect(), preparedAfterMs);
  return () => {
    clearTimeout(preparation);
    detach();
    // Not awaited, as detaching is synchronous. The inner `release` leaves the set alone, so the
    // set can be walked here.
    for (const owner of owners) void release(owner);
  };
}

async function withRealPath(source: SourceDescription, resolvePath: (path: string) => Promise<string>) {
  const path = source.url.startsWith("file:") ? fileURLToPath(source.url) : source.url;
  return { ...source, url: await resolvePath(path) };
}

function refusalOf(error: unknown): unknown {
  // Other errors pass unchanged, so the "invalid" of `register` keeps its code.
  return error instanceof MediaFault ? new PlatformError(error.code, error.message) : error;
}
