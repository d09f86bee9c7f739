/*
 * Answers requests below "/media/" by matching the path against a table of patterns. `handle`
 * first splits off a title's edition, then runs the first route that fits, with the pattern's
 * groups as its arguments. Films and adaptive streams come from one `MediaFolder`, which makes
 * what is missing; encrypted and live streams are the stored adaptive files, changed on their way
 * out where needed. A route reports something missing by throwing `NotThere`, which `handle` turns
 * into false as long as nothing has been sent.
 */
import { createCipheriv, randomBytes } from "node:crypto";
import type { IncomingMessage, ServerResponse } from "node:http";
import { buffer } from "node:stream/consumers";
import type { Language } from "../catalogue/names.ts";
import { AdaptiveStream } from "./adaptive_stream.ts";
import { guardedReferer } from "./catalogue.ts";
import { bytesContent, type Content, fileContent, NotThere, send, typeOf } from "./content.ts";
import { type Edition, sceneFor, splitEdition } from "./edition.ts";
import { expiringAddress, faults, sendUntil } from "./faults.ts";
import { type FilmName, films } from "./films.ts";
import { liveMaster, livePlaylist, liveSegment, moveSegment } from "./live_stream.ts";
import { MediaFolder } from "./media_folder.ts";
import { cuesOf, type SubtitleFormat, subtitleFile } from "./subtitles.ts";
import { SampleTorrents } from "./torrent.ts";

export type MediaRoutes = {
  /** Answers what is below "/media/" (`path`: without the query). False: there is nothing under this path. */
  handle(request: IncomingMessage, response: ServerResponse, path: string): Promise<boolean>;
  /** Somebody is likely to ask soon for this film or folder. */
  expect(path: string): void;
  close(): Promise<void>;
};

type Visit = {
  request: IncomingMessage;
  response: ServerResponse;
  query: URLSearchParams;
  /** The title that the media are asked for; null for those that tests play. */
  edition: Edition | null;
};
type Route = [pattern: RegExp, answer: (visit: Visit, ...parts: string[]) => Promise<void>];

/**
 * Own names only, so that an inherited one such as "constructor" doesn't count as a film.
 */
const isFilm = (name: string): name is FilmName => Object.hasOwn(films, name);

/** Serves the sample's media from `dataDir`, where they are made when they are missing. */
export function mediaRoutes(dataDir: string, { makeAhead = true } = {}): MediaRoutes {
  const media = new MediaFolder(dataDir, makeAhead);
  const torrents = new SampleTorrents(media);
  const adaptive = new AdaptiveStream(media);
  // Made anew with each call of `mediaRoutes` and kept in memory. The playlist, the key route and
  // the segments must agree on them, so a key fetched before a restart doesn't fit segments
  // fetched after it.
  const secret = { key: randomBytes(16), start: randomBytes(16) };

  const film = async (name: string, edition: Edition | null): Promise<Content> => {
    // The name must be known without its ending and codec: "bahia-hevc.mp4" is looked up as
    // "bahia".
    if (!isFilm(name.replace(/(-hevc)?\.\w+$/, ""))) throw new NotThere();
    return fileContent(await media.find(`${edition ? `${edition.name}/` : ""}films/${name}`));
  };
  const bytes = async (content: Content) => buffer(content.read(0, content.size - 1));
  const text = async (visit: Visit, path: string) => `${await bytes(await adaptive.find(visit.edition, path))}`;
  const sendText = ({ request, response }: Visit, content: string, name: string) =>
    send(request, response, bytesContent(Buffer.from(content), typeOf(name)));

  const encrypted = async (visit: Visit, path: string) => {
    const content = await adaptive.find(visit.edition, path);
    if (path.endsWith("/index.m3u8")) {
      // The tag goes behind the map line, since in HLS a key holds for what follows it: the init
      // segment stays uncoded, as the last branch sends it. The IV is written out because a player
      // would otherwise take the segment's sequence number.
      const key = `#EXT-X-KEY:METHOD=AES-128,URI="../key",IV=0x${secret.start.toString("hex")}`;
      await sendText(visit, `${await bytes(content)}`.replace(/(#EXT-X-MAP:.*)/, `$1\n${key}`), path);
    } else if (path.endsWith(".m4s")) {
      const cipher = createCipheriv("aes-128-cbc", secret.key, secret.start);
      // Coded as a whole before sending, as `final` adds the padding: the size to announce is that
      // of the coded bytes, 1 to 16 more than the stored ones.
      const coded = Buffer.concat([cipher.update(await bytes(content)), cipher.final()]);
      await send(visit.request, visit.response, bytesContent(coded, typeOf(path)));
    } else {
      await send(visit.request, visit.response, content);
    }
  };

  const live = async (visit: Visit, folder: string, file: string) => {
    const stored = await text(visit, `${folder}/index.m3u8`);
    // Only a name of digits alone is a numbered segment; "init.mp4" gives undefined and goes to
    // the last branch. Segment "0" passes the test below, being a string and not a number.
    const number = /^(\d+)\.m4s$/.exec(file)?.[1];
    const find = (name: string) => adaptive.find(visit.edition, `${folder}/${name}`);
    visit.response.setHeader("Cache-Control", "no-cache");
    if (file === "index.m3u8") {
      await sendText(visit, livePlaylist(stored, Date.now()), file);
    } else if (number) {
      // The live number becomes the name of a stored segment and the seconds by which its times
      // must be moved. The init segment is read along with it, as `moveSegment` takes both.
      const { name, secondsLater } = liveSegment(Number(number), stored);
      const [segment, init] = await Promise.all([find(name).then(bytes), find("init.mp4").then(bytes)]);
      await send(visit.request, visit.response, moveSegment(segment, init, secondsLater));
    } else {
      await send(visit.request, visit.response, await find(file));
    }
  };

  // The patterns also keep paths within their folders: names take letters, digits, "_" and "-",
  // with a single dot before the ending, so ".." fits none.
  const routes: Route[] = [
    [
      /^films\/([\w-]+\.(?:mp4|mkv))$/,
      async ({ request, response, edition }, name) => send(request, response, await film(name!, edition)),
    ],
    [
      /^subtitles\/(\w+)\.(es|en)\.(srt|vtt|ass)$/,
      async (visit, name, language, format) => {
        if (!isFilm(name!)) throw new NotThere();
        const cues = cuesOf(language as Language, films[name].seconds, visit.edition);
        await sendText(visit, subtitleFile(format as SubtitleFormat, cues), `.${format}`);
      },
    ],
    [
      /^(adaptive|guarded)\/((?:[\w-]+\/)?[\w-]+\.\w+)$/,
      async ({ request, response, edition }, area, path) => {
        // A request without a referer is refused as well, since undefined counts as no match.
        if (area === "guarded" && !request.headers.referer?.startsWith(guardedReferer)) {
          response.writeHead(403, { "Content-Type": "text/plain" }).end("Not from this page\n");
        } else {
          await send(request, response, await adaptive.find(edition, path!));
        }
      },
    ],
    [
      /^encrypted\/key$/,
      async ({ request, response }) => send(request, response, bytesContent(secret.key, typeOf(""))),
    ],
    [/^encrypted\/((?:[\w-]+\/)?[\w-]+\.\w+)$/, (visit, path) => encrypted(visit, path!)],
    [/^live\/master\.m3u8$/, async (visit) => sendText(visit, liveMaster(await text(visit, "master.m3u8")), ".m3u8")],
    [/^live\/([\w-]+)\/([\w-]+\.\w+)$/, (visit, folder, file) => live(visit, folder!, file!)],
    [
      /^expiring\/address$/,
      async ({ response, query }) => {
        const clip = query.get("clip") ?? "sierra";
        if (!isFilm(clip)) throw new NotThere();
        const address = expiringAddress(`/media/films/${clip}.mp4`, Number(query.get("seconds") ?? 60));
        response.writeHead(200, { "Content-Type": "application/json", "Cache-Control": "no-store" });
        response.end(JSON.stringify(address));
      },
    ],
    [
      /^expiring\/(\w+\.mp4)$/,
      ({ request, response, query, edition }, name) =>
        sendUntil(request, response, Number(query.get("until")), () => film(name!, edition)),
    ],
    [
      /^faults\/(\w+)\.mp4$/,
      async ({ request, response, edition }, name) => {
        const fault = Object.hasOwn(faults, name!) ? faults[name!] : undefined;
        if (!fault) throw new NotThere();
        const scene = edition ? sceneFor(edition.title) : "sierra";
        await fault.answer(request, response, () => film(`${scene}.mp4`, edition));
      },
    ],
    [
      /^torrent\/\w+\.(torrent|magnet)$/,
      async (visit, form) => {
        const offer = await torrents.offer(visit.edition);
        if (form === "magnet") return sendText(visit, offer.magnet, ".txt");
        const file = bytesContent(Buffer.from(offer.torrent, "base64"), typeOf(".torrent"));
        return send(visit.request, visit.response, file);
      },
    ],
  ];

  return {
    async handle(request, response, path) {
      const { edition, rest: below } = splitEdition(path.startsWith("/media/") ? path.slice("/media/".length) : "");
      for (const [pattern, answer] of routes) {
        const found = pattern.exec(below);
        if (!found) continue;
        // `request.url` is only a path, which `URL` can't read without a base; the host given here
        // is not used.
        const query = new URL(request.url ?? "/", "http://sample").searchParams;
        try {
          await answer({ request, response, query, edition }, ...found.slice(1));
        } catch (error) {
          const isMissing = error instanceof NotThere || (error as NodeJS.ErrnoException).code === "ENOENT";
          // False is possible only while nothing has been sent, since the caller then writes its
          // own answer.
          if (isMissing && !response.headersSent) return false;
          if (!isMissing) console.error(`sample media: ${path}:`, error);
          // With the headers gone no other status can be sent, so breaking the connection tells
          // the client that the body isn't whole.
          if (response.headersSent) response.destroy();
          else response.writeHead(500, { "Content-Type": "text/plain" }).end("The film can't be made\n");
        }
        return true;
      }
      return false;
    },
    // Cuts off as many characters as "/media/" has without looking, so the path must begin with
    // it.
    expect: (path) => media.expect(path.slice("/media/".length)),
    async close() {
      torrents.close();
      media.close();
    },
  };
}
