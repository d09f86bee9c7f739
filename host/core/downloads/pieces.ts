import { createHash } from "node:crypto";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import { isHlsResource, type MediaDownloadResource } from "../../../src/shared/downloads/download_task.ts";
import { playlistToSave } from "../../../src/shared/downloads/playlist_to_save.ts";
import type { HlsPart } from "../../../src/shared/hls/read_hls.ts";

/** A part of a file that one request fetches. Null: from the beginning, to the end. */
export interface Piece {
  readonly url: string;
  readonly start: number | null;
  readonly length: number | null;
}

const pieceBytes = 8 * 1024 * 1024;

/** What has to be fetched for a resource. None when its file is there already. */
export function piecesOf(resource: MediaDownloadResource): Piece[] {
  return joinNeighbours(isHlsResource(resource) ? piecesOfPlaylist(resource) : resource.sources.map(pieceOf));
}

function piecesOfPlaylist({ hlsPlaylistUrl, hlsManifest }: { hlsPlaylistUrl: string; hlsManifest: string }): Piece[] {
  const { segments, hasEnded } = playlistToSave(hlsPlaylistUrl, hlsManifest);
  if (!hasEnded) throw new DownloadFault("live");
  const beginnings = new Map<string, Piece | null>();
  let last: HlsPart | null | undefined;
  for (const { beginning } of segments) {
    if (beginning === last) continue;
    last = beginning;
    const piece = beginning && pieceOfPart(beginning);
    beginnings.set(piece ? keyOf(piece) : "", piece);
  }
  // Pictures of one coding can't be read with the beginning of another
  if (beginnings.size > 1) throw new DownloadFault("not_mergeable", "the playlist changes its coding midway");
  return [...[...beginnings.values()].filter((piece) => piece !== null), ...segments.map(pieceOfPart)];
}

function pieceOfPart({ url, range }: HlsPart): Piece {
  return { url: url!, start: range?.start ?? null, length: range?.length ?? null };
}

function pieceOf(source: { url: string; rangeStart: number | null; rangeLength: number | null }): Piece {
  return { url: source.url, start: source.rangeStart, length: source.rangeLength };
}

function keyOf({ url, start, length }: Piece): string {
  return `${start}+${length} ${url}`;
}

/** Ranges that follow one another in one file are fetched as one. */
function joinNeighbours(pieces: readonly Piece[]): Piece[] {
  const joined: Piece[] = [];
  for (const piece of pieces) {
    const last = joined.at(-1);
    const follows =
      last?.url === piece.url &&
      last.start !== null &&
      last.length !== null &&
      last.start + last.length === piece.start;
    if (follows) joined[joined.length - 1] = { ...last, length: piece.length && last.length! + piece.length };
    else joined.push(piece);
  }
  return joined;
}

/** So that several connections can share a long file, and a broken one costs little. */
export function splitPiece({ url, start, length }: Piece & { readonly length: number }): Piece[] {
  const from = start ?? 0;
  return Array.from({ length: Math.max(1, Math.ceil(length / pieceBytes)) }, (_, index) => ({
    url,
    start: from + index * pieceBytes,
    length: Math.min(pieceBytes, length - index * pieceBytes),
  }));
}

/**
 * Tells whether a later plan wants the same file. Queries are left out where the paths tell the pieces apart: servers put
 * passes into them that are new each time. `about`: what else must be the same.
 */
export function fingerprintOf(pieces: readonly Piece[], about: string): string {
  const withoutQuery = pieces.map((piece) => keyOf({ ...piece, url: new URL(piece.url).pathname }));
  const tellApart = new Set(withoutQuery).size === pieces.length;
  const hash = createHash("sha256").update(about);
  for (const [place, piece] of pieces.entries()) hash.update(`\n${tellApart ? withoutQuery[place] : keyOf(piece)}`);
  return hash.digest("hex");
}
