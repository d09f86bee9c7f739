/*
 * Turns a film that is cut on demand into an HLS film of one playlist, one header and numbered MP4
 * pieces. The playlist is written from the start times alone, so it can be served before any piece
 * exists. The header comes out of the cutting together with a piece, so the first one obtained is
 * kept and later ones are compared with it.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { hlsType } from "../../../src/shared/playlist_types.ts";
import type { FilmPieces } from "../../media/index.ts";
import { type ExposedFilm, sendText } from "./exposed_film.ts";

/** A film whose container the receiver can't read, as HLS. Its pieces are made when they are asked for. */
export class CutFilm implements ExposedFilm {
  readonly fileName = "film.m3u8";
  readonly mimeType = hlsType;
  readonly formats = { hlsSegmentFormat: "fmp4", hlsVideoSegmentFormat: "fmp4" };
  readonly renew: ExposedFilm["renew"];
  readonly #pieces: FilmPieces;
  /**
   * The header that the playlist names; null until a piece has been made, and again after a
   * failure.
   */
  #header: Promise<Uint8Array> | null = null;

  /** `renew`: has the film read from another address, where it may get one. */
  constructor(pieces: FilmPieces, renew: ExposedFilm["renew"] = async () => "failed") {
    this.#pieces = pieces;
    this.renew = renew;
  }

  async serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    if (path === this.fileName) return sendText(request, response, this.#playlist(), hlsType);
    if (path === "header.mp4") return sendMp4(request, response, [await this.#firstHeader()]);
    // "s12.m4s" gives 12. Any other name gives NaN, which is less than nothing, so the next line
    // turns it away together with numbers past the end.
    const index = Number(/^s(\d+)\.m4s$/.exec(path)?.[1] ?? Number.NaN);
    if (!(index < this.#pieces.startsMs.length)) return false;
    const { header, piece } = await this.#pieces.piece(index);
    this.#header ??= Promise.resolve(header);
    // The receiver has read only the kept header. A piece that was made with a different one
    // brings its own along in front.
    const isKnown = Buffer.compare(await this.#header, header) === 0;
    return sendMp4(request, response, isKnown ? [piece] : [header, piece]);
  }

  #firstHeader(): Promise<Uint8Array> {
    const header = (this.#header ??= this.#pieces.piece(0).then((first) => first.header));
    // A failed attempt is forgotten, so that the next request tries again. Whoever waits for this
    // one still gets the error.
    header.catch(() => {
      this.#header = null;
    });
    return header;
  }

  #playlist(): string {
    const { startsMs, durationMs } = this.#pieces;
    // A piece lasts until the next one starts, the last until the end of the film: starts of 0,
    // 4000 and 9000 in 12000 ms give 4, 5 and 3 seconds, and a target duration of 5.
    const seconds = startsMs.map((start, index) => ((startsMs[index + 1] ?? durationMs) - start) / 1000);
    return [
      "#EXTM3U",
      "#EXT-X-VERSION:7",
      `#EXT-X-TARGETDURATION:${Math.ceil(Math.max(...seconds))}`,
      "#EXT-X-PLAYLIST-TYPE:VOD",
      "#EXT-X-INDEPENDENT-SEGMENTS",
      '#EXT-X-MAP:URI="header.mp4"',
      ...seconds.map((length, index) => `#EXTINF:${length.toFixed(3)},\ns${index}.m4s`),
      "#EXT-X-ENDLIST\n",
    ].join("\n");
  }
}

/**
 * A HEAD request gets the same length but no bytes.
 */
function sendMp4(request: IncomingMessage, response: ServerResponse, parts: readonly Uint8Array[]): true {
  const length = parts.reduce((sum, part) => sum + part.length, 0);
  response.writeHead(200, { "content-type": "video/mp4", "content-length": length, "cache-control": "no-store" });
  if (request.method !== "HEAD") for (const part of parts) response.write(part);
  response.end();
  return true;
}
