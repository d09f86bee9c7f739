/*
 * Runs one HTTP server that stands in for the outside services the application talks to, and
 * returns the addresses and public keys to reach them with. Requests below /media/ go to the media
 * routes, which write the response themselves; for the others replyTo picks a route by the first
 * part of the path, and send writes the Reply it returns. Keys are loaded before the server
 * listens, and the port it gets settles the url that the script, the documents and the settings
 * contain.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import { join } from "node:path";
import { adService, adsConfiguration } from "./ads.ts";
import { pictureReply } from "./art/routes.ts";
import { engineScript } from "./engine/script.ts";
import { anyVersion, engineDocument } from "./engine_document.ts";
import { listen } from "./listening.ts";
import { mediaRoutes } from "./media/index.ts";
import { pageReply, videoSiteReply } from "./pages/routes.ts";
import { type Asked, notFound, type Reply, textReply } from "./reply.ts";
import { isOurs } from "./shared_folder.ts";
import { loadOrMakeKey, publicKeyText } from "./signing.ts";
import { siteReply } from "./sites/routes.ts";
import { archiveReply, factsReply, reviewSiteReply, titleDatabaseReply } from "./title_sites/routes.ts";
import { tmdbReply } from "./tmdb/routes.ts";
import { translationReply } from "./translation/routes.ts";
import { type UpdateOffer, updateEntry } from "./updates/update_entry.ts";
import { updatePackage } from "./updates/update_package.ts";

/** Films and posters come out the same each time, so every data folder shares them. */
const sharedFiles = join(import.meta.dirname, "..", ".cache", "sample");

/** Addresses and keys that the application's host needs to live in this world. */
export type SampleSettings = {
  engineUrl: string;
  /**
   * The base64 text that publicKeyText makes, as is updatePublicKey; it belongs to a different
   * key, so the two can't be swapped.
   */
  enginePublicKey: string;
  tmdbApiUrl: string;
  tmdbApiKey: string;
  tmdbImageUrl: string;
  /** Pages of titles at "/movie/ID" and "/tv/ID". */
  tmdbSiteUrl: string;
  wikidataUrl: string;
  filmaffinityUrl: string;
  /** Pages of titles at "/title/ID/". */
  imdbUrl: string;
  updateUrl: string;
  updatePublicKey: string;
  /** Watch pages at "/watch?v=KEY", thumbnails at "/vi/KEY/SIZE.jpg". */
  videoSiteUrl: string;
  videoPictureUrl: string;
  translationUrl: string;
  /** All torrents have their peers here. */
  torrentPeers: "thisMachine";
  /** Null unless asked for. */
  ads: unknown;
};

export type SampleWorld = { url: string; settings: SampleSettings; close: () => Promise<void> };

export type SampleOptions = {
  /** 0 for any free port, the same as last time when it still is free. */
  port: number;
  /**
   * Holds the two private keys and the port file, and the made files too when the shared folder
   * can't be used. Keeping it between runs keeps the public keys the same.
   */
  dataDir: string;
  /** The update that the signed entry offers; none unless asked for. */
  updateOffer?: UpdateOffer;
  /** Whether titles and players show ads; they don't unless asked to. */
  withAds?: boolean;
  /** Whether films are made before somebody wants them; true unless told otherwise. */
  makeMediaAhead?: boolean;
};

export async function startSampleWorld(options: SampleOptions): Promise<SampleWorld> {
  const { port, dataDir, updateOffer = "none", withAds = false, makeMediaAhead = true } = options;
  // Both keys are made on the first start and read on later ones. A file that holds something else
  // makes the start fail and isn't overwritten.
  const [engineKey, updateKey] = await Promise.all([
    loadOrMakeKey(join(dataDir, "keys", "engine.pem")),
    loadOrMakeKey(join(dataDir, "keys", "update.pem")),
  ]);
  // Falls back to the data folder when some part of the shared one can't be written, for instance
  // because another user made it.
  const madeFiles = isOurs(sharedFiles) ? sharedFiles : join(dataDir, "made");
  const media = mediaRoutes(madeFiles, { makeAhead: makeMediaAhead });

  const server = createServer((request, response) => {
    answer(request, response).catch((error) => {
      console.error(`${request.method} ${request.url}: ${error instanceof Error ? error.stack : error}`);
      // Once the headers are out the status can't change any more, so cutting the connection is
      // the only way left to show the failure.
      if (response.headersSent) response.destroy();
      else send(response, textReply("The sample world could not answer", "text/plain", 500));
    });
  });
  const url = `http://localhost:${await listen(server, port, join(dataDir, "port"))}`;
  // Made once, so that the text served at /engine/script.js is the very text that each signed
  // document is made from.
  const script = engineScript(url, withAds ? adsConfiguration : null);

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    let asked: Asked;
    try {
      asked = { url: new URL(request.url ?? "/", url), headers: request.headers };
      // The result isn't used: this only finds paths that can't be decoded, such as "/%E0%A4%A",
      // so that they end as a 400 here and not as a 500 in some route.
      decodeURIComponent(asked.url.pathname);
    } catch {
      return send(response, textReply("Bad address", "text/plain", 400));
    }
    // Comes before the check of the method, so the media routes decide for themselves which
    // methods they take. A false result means that nothing was written yet.
    if (asked.url.pathname.startsWith("/media/")) {
      if (!(await media.handle(request, response, asked.url.pathname))) send(response, notFound);
      return;
    }
    if (request.method !== "GET" && request.method !== "HEAD")
      return send(response, textReply("GET only", "text/plain", 405));
    send(response, await replyTo(asked));
  }

  function replyTo(asked: Asked): Reply | Promise<Reply> {
    const { pathname, searchParams } = asked.url;
    // "/3/movie/5001" splits into "", "3", "movie" and "5001", so the part at index 1 names the
    // service. The prefixes in the settings below have to match these cases.
    switch (pathname.split("/")[1]) {
      case "3":
        return tmdbReply(asked);
      case "t":
        return pictureReply(pathname, madeFiles);
      case "sites":
        return siteReply(asked, media.expect);
      case "pages":
        return pageReply(asked);
      case "watch":
      case "embed":
      case "vi":
        return videoSiteReply(asked, madeFiles);
      case "titles":
        return titleDatabaseReply(asked);
      case "archive":
        return archiveReply(asked);
      case "reviews":
        return reviewSiteReply(asked);
      case "facts":
        return factsReply(asked);
      case "translation":
        return translationReply(asked);
      case "engine":
        return engineReply(pathname, searchParams);
      case "updates":
        return updateReply(pathname, searchParams);
      default:
        return notFound;
    }
  }

  function engineReply(pathname: string, query: URLSearchParams): Reply {
    if (pathname === "/engine/script.js") return textReply(script, "text/javascript");
    if (pathname !== "/engine/document.json") return notFound;
    const about = {
      channel: query.get("channel") ?? "stable",
      name: "Lumora sample world",
      url: `${url}/engine/script.js`,
      contract: { min: 1, max: anyVersion },
    };
    return textReply(engineDocument(script, about, engineKey), "application/json");
  }

  function updateReply(pathname: string, query: URLSearchParams): Reply {
    if (pathname === "/updates/lumora.apk") {
      return { status: 200, type: "application/vnd.android.package-archive", body: updatePackage() };
    }
    if (pathname !== "/updates/entry.json") return notFound;
    const asked = query.get("offer");
    // Lets a single request choose its offer. A missing or unknown word falls back to the option
    // given at the start: "?offer=soon" gives "none" in a world started without one.
    const offer = asked === "none" || asked === "optional" || asked === "forced" ? asked : updateOffer;
    return textReply(updateEntry(query.get("channel") ?? "lite", offer, url, updateKey), "application/json");
  }

  return {
    url,
    settings: {
      engineUrl: `${url}/engine/document.json`,
      enginePublicKey: publicKeyText(engineKey),
      tmdbApiUrl: url,
      tmdbApiKey: "sample",
      tmdbImageUrl: url,
      tmdbSiteUrl: `${url}/titles`,
      wikidataUrl: `${url}/facts`,
      filmaffinityUrl: `${url}/reviews`,
      imdbUrl: `${url}/archive`,
      updateUrl: `${url}/updates/entry.json`,
      updatePublicKey: publicKeyText(updateKey),
      videoSiteUrl: url,
      videoPictureUrl: url,
      translationUrl: `${url}/translation`,
      torrentPeers: "thisMachine",
      ads: withAds ? adService(url) : null,
    },
    // server.close() only stops new connections and waits for the open ones, so those are cut to
    // keep it from hanging on a browser's idle connection.
    async close() {
      const closed = new Promise<void>((resolve) => server.close(() => resolve()));
      server.closeAllConnections();
      await Promise.all([closed, media.close()]);
    },
  };
}

function send(response: ServerResponse, reply: Reply): void {
  // Turned into bytes first, because content-length counts bytes: "ñ" is one character but two
  // bytes, and a length that is too small would cut the text.
  const body = typeof reply.body === "string" ? Buffer.from(reply.body) : reply.body;
  response.writeHead(reply.status, { "content-type": reply.type, "content-length": body.length, ...reply.headers });
  // HEAD gets the same headers as GET, the length included, but no body.
  response.end(response.req.method === "HEAD" ? undefined : body);
}
