import { buffer } from "node:stream/consumers";
import { isFromTorrent } from "../../../src/shared/managed_folders.ts";
import { MediaFault, type MediaService } from "../../media/index.ts";
import { classifiedBytes, classify } from "../../media/playback/classify.ts";
import { readFileRange } from "../../media/relay/file_body.ts";
import type { HostSource } from "../../media/source_registry.ts";
import { CutFilm } from "./cut_film.ts";
import { DashFilm } from "./dash/dash_film.ts";
import { type ExposedFilm, noFormats, type SegmentFormats } from "./exposed_film.ts";
import { type OtherPlaces, passOnParts } from "./film_parts.ts";
import { GatewayFailure } from "./gateway_failure.ts";
import type { GatewaySession } from "./gateway_session.ts";
import { piecesForGoogleCast } from "./google_cast_media.ts";
import { HlsFilm, type PlaylistText, playlistText } from "./hls/hls_film.ts";
import type { TrackChoice } from "./hls/master_playlist.ts";
import { type OriginAccess, type OriginText, readOrigin } from "./origin.ts";
import { PlainFilm } from "./plain_film.ts";
import { findSegmentFormats, type PlaylistReader } from "./segment_formats.ts";
import { type FileAccess, resolveFile, type SourceArgs } from "./source_args.ts";

const longestPlaylist = 16 * 1024 * 1024;

interface OpenFilmOptions {
  readonly media: MediaService;
  readonly otherPlaces: OtherPlaces;
  readonly choice: TrackChoice;
  /** Some receivers have to be told what segments are. Null: this one hasn't. */
  readonly formats: SegmentFormats | null;
  readonly signal: AbortSignal;
}

/** Looks at a source on the web and makes it a film for the receiver. */
export async function openRemoteFilm(
  session: GatewaySession,
  args: SourceArgs,
  { media, otherPlaces, choice, formats, signal }: OpenFilmOptions,
): Promise<ExposedFilm> {
  const found = await lookAt(session.access, args, signal);
  if (found.kind === "file") {
    const { url, headers, cookies } = session.access;
    const { token } = media.registerFor(session.id, {
      kind: "network",
      url,
      headers: { ...headers },
      isMedium: true,
      cookies,
      contentType: args.mimeType || undefined,
    });
    otherPlaces.set(token, async (status, signal) =>
      (await session.waitForRenewal(status, signal)) ? session.access : null,
    );
    session.closed.addEventListener("abort", () => otherPlaces.delete(token));
    const plain = new PlainFilm(media, token, args.mimeType || null);
    if (formats === null || !found.isForeign) return plain;
    // Perhaps the receiver knows more than is known of it
    const pieces = await orAbort(signal, piecesForGoogleCast(media, token)).catch(() => null);
    if (!pieces) return plain;
    // Pieces are read by another way, which only tells of refusals
    media.onOriginStatus(token, (status) => void session.waitForRenewal(status, session.closed));
    return new CutFilm(pieces, (url, headers) => plain.renew(url, headers));
  }
  const parts = passOnParts({ media, otherPlaces, session });
  const { root } = found;
  if (found.kind === "dash") {
    const readManifest = async (url: string, headers?: Readonly<Record<string, string>>) =>
      manifestText(await readWhole(withHeaders(session.access, headers), url));
    return new DashFilm({ folder: `/${session.id}/`, root, parts, readManifest });
  }
  return new HlsFilm({
    root,
    choice,
    parts,
    formats: formats ? await segmentFormats(root, formats, readPlaylistsOf(session.access, signal)) : noFormats,
    readPlaylist: async (url, headers) => playlistText(await readWhole(withHeaders(session.access, headers), url)),
    isRenewedAfter: (error) => session.isRenewedAfter(error),
  });
}

interface LocalFilmOptions extends Pick<OpenFilmOptions, "media" | "signal"> {
  readonly files: FileAccess;
  readonly isForGoogleCast: boolean;
}

/** A file of this device, or what the torrent engine serves. */
export async function openLocalFilm(
  session: GatewaySession,
  args: SourceArgs,
  { media, files, isForGoogleCast, signal }: LocalFilmOptions,
): Promise<ExposedFilm> {
  const description: HostSource =
    args.kind === "localFile"
      ? { kind: "file", url: await resolveFile(args.source, files) }
      : { kind: "network", url: args.source };
  // Receivers ask for whatever a playlist names
  if (isFromTorrent(description.url) && (await isPlaylistFile(description.url))) throw new MediaFault("not_media");
  const { token } = media.registerFor(session.id, {
    ...description,
    isMedium: true,
    contentType: args.mimeType || undefined,
  });
  // Renderers play most files; what they are is for them to say
  const pieces = isForGoogleCast ? await orAbort(signal, piecesForGoogleCast(media, token)) : null;
  const plain = new PlainFilm(media, token, args.mimeType || null);
  return pieces ? new CutFilm(pieces, (url, headers) => plain.renew(url, headers)) : plain;
}

async function isPlaylistFile(path: string): Promise<boolean> {
  const { body } = await readFileRange(path, `bytes=0-${classifiedBytes - 1}`, "GET");
  return body !== null && typeof classify(await buffer(body)) === "object";
}

/** `isForeign`: in a container that not all receivers read. */
type Found =
  | { readonly kind: "file"; readonly isForeign: boolean }
  | { readonly kind: "hls" | "dash"; readonly root: PlaylistText };

/** Fails when the origin doesn't give the film. */
export async function lookAt(access: OriginAccess, args: SourceArgs, signal: AbortSignal): Promise<Found> {
  const { url } = access;
  if (args.manifest) return { kind: "hls", root: args.manifest };
  if (args.isHls) return { kind: "hls", root: playlistText(await readWhole(access, url, signal)) };
  const start = await readOrigin(access, url, { maxBytes: classifiedBytes, mayBePart: true, signal });
  const kind = classify(start.bytes);
  if (typeof kind === "object") {
    const whole = start.bytes.length < classifiedBytes ? start : await readWhole(access, url, signal);
    return kind.container === "hls"
      ? { kind: "hls", root: playlistText(whole) }
      : { kind: "dash", root: manifestText(whole) };
  }
  if (kind === "other" && /^\s*<(!doctype|html|head|body)\b/i.test(start.bytes.toString("latin1", 0, 200))) {
    throw new GatewayFailure("notMedia", "The source is a web page, not a film.");
  }
  return { kind: "file", isForeign: isForeignContainer(start.bytes) };
}

/** Matroska, but not WebM, and transport streams. */
function isForeignContainer(start: Buffer): boolean {
  const isMatroska = start.toString("latin1", 0, 4) === "\x1a\x45\xdf\xa3";
  return isMatroska ? start.toString("latin1", 0, 64).includes("matroska") : start[0] === 0x47 && start[188] === 0x47;
}

/** What takes too long is given up, though it goes on until its session ends. */
function orAbort<T>(signal: AbortSignal, work: Promise<T>): Promise<T> {
  const { promise, reject } = Promise.withResolvers<never>();
  const late = () => reject(new MediaFault("timeout"));
  signal.addEventListener("abort", late, { once: true });
  return Promise.race([work, promise]).finally(() => signal.removeEventListener("abort", late));
}

export function readPlaylistsOf(access: OriginAccess, signal: AbortSignal): PlaylistReader {
  return {
    readPlaylist: async (url) => playlistText(await readWhole(access, url, signal)),
    readStart: (url) => readOrigin(access, url, { maxBytes: 512, mayBePart: true, signal }),
  };
}

export async function segmentFormats(
  root: PlaylistText,
  known: SegmentFormats,
  reader: PlaylistReader,
): Promise<SegmentFormats> {
  return known.hlsSegmentFormat || known.hlsVideoSegmentFormat ? known : findSegmentFormats(root, reader);
}

function manifestText({ bytes, url }: OriginText): PlaylistText {
  return { text: bytes.toString().replace(/^\uFEFF/, ""), url };
}

function readWhole(access: OriginAccess, url: string, signal = AbortSignal.timeout(30_000)): Promise<OriginText> {
  return readOrigin(access, url, { maxBytes: longestPlaylist, signal });
}

function withHeaders(access: OriginAccess, headers = access.headers): OriginAccess {
  return { ...access, headers };
}
