import { createCipheriv, randomBytes } from "node:crypto";
import { readFile } from "node:fs/promises";
import type { IncomingMessage, ServerResponse } from "node:http";
import { join } from "node:path";
import { guardedReferer } from "./catalogue.ts";
import { bytesContent, type Content, fileContent, send, typeOf } from "./content.ts";
import { expiringAddress, faults, sendUntil } from "./faults.ts";
import { type FilmName, films } from "./films.ts";
import { liveMaster, livePlaylist, liveSegment, moveSegment } from "./live_stream.ts";
import { MediaFolder } from "./media_folder.ts";
import { type Language, type SubtitleFormat, subtitleFile } from "./subtitles.ts";
import { SampleTorrent } from "./torrent.ts";

export type MediaRoutes = {
  /** Answers what is below "/media/" (`path`: without the query). False: there is nothing under this path. */
  handle(request: IncomingMessage, response: ServerResponse, path: string): Promise<boolean>;
  close(): Promise<void>;
};

type Visit = { request: IncomingMessage; response: ServerResponse; query: URLSearchParams };
type Route = [pattern: RegExp, answer: (visit: Visit, ...parts: string[]) => Promise<void>];

const isFilm = (name: string): name is FilmName => Object.hasOwn(films, name);

class NotThere extends Error {}

/** Serves the sample's media from `dataDir`, where they are made when they are missing. */
export function mediaRoutes(dataDir: string, { makeAhead = true } = {}): MediaRoutes {
  const media = new MediaFolder(dataDir, makeAhead);
  const torrent = new SampleTorrent(media);
  const secret = { key: randomBytes(16), start: randomBytes(16) };

  const film = async (name: string): Promise<Content> => {
    if (!isFilm(name)) throw new NotThere();
    return fileContent(await media.find(`films/${name}.mp4`));
  };
  const adaptive = async (path: string) => join(await media.find("adaptive"), path);
  const text = async (path: string) => readFile(await adaptive(path), "utf8");
  const sendText = ({ request, response }: Visit, content: string, name: string) =>
    send(request, response, bytesContent(Buffer.from(content), typeOf(name)));

  const encrypted = async (visit: Visit, path: string) => {
    if (path.endsWith("/index.m3u8")) {
      const key = `#EXT-X-KEY:METHOD=AES-128,URI="../key",IV=0x${secret.start.toString("hex")}`;
      await sendText(visit, (await text(path)).replace(/(#EXT-X-MAP:.*)/, `$1\n${key}`), path);
    } else if (path.endsWith(".m4s")) {
      const cipher = createCipheriv("aes-128-cbc", secret.key, secret.start);
      const bytes = Buffer.concat([cipher.update(await readFile(await adaptive(path))), cipher.final()]);
      await send(visit.request, visit.response, bytesContent(bytes, typeOf(path)));
    } else {
      await send(visit.request, visit.response, await fileContent(await adaptive(path)));
    }
  };

  const live = async (visit: Visit, folder: string, file: string) => {
    const stored = await text(`${folder}/index.m3u8`);
    const number = /^(\d+)\.m4s$/.exec(file)?.[1];
    visit.response.setHeader("Cache-Control", "no-cache");
    if (file === "index.m3u8") {
      await sendText(visit, livePlaylist(stored, Date.now()), file);
    } else if (number) {
      const { name, secondsLater } = liveSegment(Number(number), stored);
      const [segment, init] = await Promise.all([
        readFile(await adaptive(`${folder}/${name}`)),
        readFile(await adaptive(`${folder}/init.mp4`)),
      ]);
      await send(visit.request, visit.response, moveSegment(segment, init, secondsLater));
    } else {
      await send(visit.request, visit.response, await fileContent(await adaptive(`${folder}/${file}`)));
    }
  };

  const routes: Route[] = [
    [/^films\/(\w+)\.mp4$/, async ({ request, response }, name) => send(request, response, await film(name!))],
    [
      /^films\/([\w-]+)\.mkv$/,
      async ({ request, response }, name) => {
        if (!isFilm(name!) && name !== "orbita-hevc") throw new NotThere();
        await send(request, response, await fileContent(await media.find(`films/${name}.mkv`)));
      },
    ],
    [
      /^subtitles\/(\w+)\.(es|en)\.(srt|vtt|ass)$/,
      async (visit, name, language, format) => {
        if (!isFilm(name!)) throw new NotThere();
        const content = subtitleFile(format as SubtitleFormat, language as Language, films[name].seconds);
        await sendText(visit, content, `.${format}`);
      },
    ],
    [
      /^(adaptive|guarded)\/((?:[\w-]+\/)?[\w-]+\.\w+)$/,
      async ({ request, response }, area, path) => {
        if (area === "guarded" && !request.headers.referer?.startsWith(guardedReferer)) {
          response.writeHead(403, { "Content-Type": "text/plain" }).end("Not from this page\n");
        } else {
          await send(request, response, await fileContent(await adaptive(path!)));
        }
      },
    ],
    [
      /^encrypted\/key$/,
      async ({ request, response }) => send(request, response, bytesContent(secret.key, typeOf(""))),
    ],
    [/^encrypted\/((?:[\w-]+\/)?[\w-]+\.\w+)$/, (visit, path) => encrypted(visit, path!)],
    [/^live\/master\.m3u8$/, async (visit) => sendText(visit, liveMaster(await text("master.m3u8")), ".m3u8")],
    [/^live\/([\w-]+)\/([\w-]+\.\w+)$/, (visit, folder, file) => live(visit, folder!, file!)],
    [
      /^expiring\/address$/,
      async ({ response, query }) => {
        const clip = query.get("clip") ?? "sierra";
        if (!isFilm(clip)) throw new NotThere();
        const address = expiringAddress(clip, Number(query.get("seconds") ?? 60));
        response.writeHead(200, { "Content-Type": "application/json", "Cache-Control": "no-store" });
        response.end(JSON.stringify(address));
      },
    ],
    [
      /^expiring\/(\w+)\.mp4$/,
      ({ request, response, query }, name) =>
        sendUntil(request, response, Number(query.get("until")), () => film(name!)),
    ],
    [
      /^faults\/(\w+)\.mp4$/,
      async ({ request, response }, name) => {
        const fault = Object.hasOwn(faults, name!) ? faults[name!] : undefined;
        if (!fault) throw new NotThere();
        await fault.answer(request, response, () => film("sierra"));
      },
    ],
    [
      /^torrent\/paisajes\.(torrent|magnet)$/,
      async (visit, form) => {
        const offer = await torrent.offer();
        if (form === "magnet") return sendText(visit, offer.magnet, ".txt");
        const file = bytesContent(Buffer.from(offer.torrent, "base64"), typeOf(".torrent"));
        return send(visit.request, visit.response, file);
      },
    ],
  ];

  return {
    async handle(request, response, path) {
      const below = path.startsWith("/media/") ? path.slice("/media/".length) : "";
      for (const [pattern, answer] of routes) {
        const found = pattern.exec(below);
        if (!found) continue;
        const query = new URL(request.url ?? "/", "http://sample").searchParams;
        try {
          await answer({ request, response, query }, ...found.slice(1));
        } catch (error) {
          const isMissing = error instanceof NotThere || (error as NodeJS.ErrnoException).code === "ENOENT";
          if (isMissing && !response.headersSent) return false;
          if (!isMissing) console.error(`sample media: ${path}:`, error);
          if (response.headersSent) response.destroy();
          else response.writeHead(500, { "Content-Type": "text/plain" }).end("The film can't be made\n");
        }
        return true;
      }
      return false;
    },
    async close() {
      torrent.close();
      media.close();
    },
  };
}
