import type { MediaService } from "../../media/index.ts";
import { CLASSIFIED_BYTES, classify } from "../../media/playback/classify.ts";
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

export interface OpenFilmOptions {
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
    const contentType = args.mimeType;
    const { token } = media.registerFor(session.id, {
      kind: "network",
      url,
      headers: { ...headers },
      isMedium: true,
      ...(cookies && { cookies }),
      ...(contentType && { contentType }),
    });
    otherPlaces.set(token, async (status, signal) =>
      (await session.waitForRenewal(status, signal)) ? session.access : null,
    );
    return new PlainFilm(media, token, contentType || null);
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

/** A file of this device, or what the torrent engine serves. */
export async function openLocalFilm(
  session: GatewaySession,
  args: SourceArgs,
  { media, files, isForGoogleCast }: { media: MediaService; files: FileAccess; isForGoogleCast: boolean },
): Promise<ExposedFilm> {
  const description: HostSource =
    args.kind === "localFile"
      ? { kind: "file", url: await resolveFile(args.source, files) }
      : { kind: "network", url: args.source };
  const contentType = args.mimeType || null;
  const { token } = media.registerFor(session.id, {
    ...description,
    isMedium: true,
    ...(contentType && { contentType }),
  });
  // Renderers play most files; what they are is for them to say
  const pieces = isForGoogleCast ? await piecesForGoogleCast(media, token) : null;
  return pieces ? new CutFilm(pieces) : new PlainFilm(media, token, contentType);
}

type Found = { readonly kind: "file" } | { readonly kind: "hls" | "dash"; readonly root: PlaylistText };

/** Fails when the origin doesn't give the film. */
export async function lookAt(access: OriginAccess, args: SourceArgs, signal: AbortSignal): Promise<Found> {
  const { url } = access;
  if (args.manifest) return { kind: "hls", root: args.manifest };
  if (args.isHls) return { kind: "hls", root: playlistText(await readWhole(access, url, signal)) };
  const start = await readOrigin(access, url, { maxBytes: CLASSIFIED_BYTES, mayBePart: true, signal });
  const kind = classify(start.bytes);
  if (typeof kind === "object") {
    const whole = start.bytes.length < CLASSIFIED_BYTES ? start : await readWhole(access, url, signal);
    return kind.container === "hls"
      ? { kind: "hls", root: playlistText(whole) }
      : { kind: "dash", root: manifestText(whole) };
  }
  if (kind === "other" && /^\s*<(!doctype|html|head|body)\b/i.test(start.bytes.toString("latin1", 0, 200))) {
    throw new GatewayFailure("notMedia", "The source is a web page, not a film.");
  }
  return { kind: "file" };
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
