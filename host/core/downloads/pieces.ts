import { createHash } from "node:crypto";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import {
  isHlsResource,
  type MediaDownloadResource,
  type MediaSegment,
} from "../../../src/shared/downloads/download_task.ts";
import { playlistToSave } from "../../../src/shared/downloads/playlist_to_save.ts";
import type { HlsPart } from "../../../src/shared/hls/read_hls.ts";

/** A part of a file that one request fetches. Null: from the beginning, to the end. */
export interface Piece {
  readonly url: string;
  readonly start: number | null;
  readonly length: number | null;
  /** It only tells how the others are to be read. */
  readonly isBeginning?: boolean;
}

interface Pieces {
  /** None when the file is there already. */
  readonly pieces: readonly Piece[];
  /** All that the film has, one for each address. They fit together only when they hold the same bytes. */
  readonly beginnings: readonly Piece[];
}

const pieceBytes = 8 * 1024 * 1024;

/** What has to be fetched for a resource. */
export function piecesOf(resource: MediaDownloadResource): Pieces {
  const { pieces, beginnings } = isHlsResource(resource)
    ? piecesOfPlaylist(resource)
    : { pieces: resource.sources.map(pieceOf), beginnings: [] };
  return { pieces: joinNeighbours(pieces), beginnings };
}

function piecesOfPlaylist({ hlsPlaylistUrl, hlsManifest }: { hlsPlaylistUrl: string; hlsManifest: string }): Pieces {
  const { segments, hasEnded } = playlistToSave(hlsPlaylistUrl, hlsManifest);
  if (!hasEnded) throw new DownloadFault("live");
  const found = new Map<string, Piece | null>();
  let last: HlsPart | null | undefined;
  for (const { beginning } of segments) {
    if (beginning === last) continue;
    last = beginning;
    const piece = beginning && { ...pieceOfPart(beginning), isBeginning: true };
    found.set(piece ? keyOf(piece) : "", piece);
  }
  const beginnings = [...found.values()].filter((piece) => piece !== null);
  if (beginnings.length > 0 && beginnings.length < found.size) throw changedCoding();
  return { pieces: [...beginnings.slice(0, 1), ...segments.map(pieceOfPart)], beginnings };
}

/** Pictures of one coding can't be read with the beginning of another. */
export function changedCoding(): DownloadFault {
  return new DownloadFault("not_mergeable", "the playlist changes its coding midway");
}

function pieceOfPart({ url, range }: HlsPart): Piece {
  return { url: url!, start: range?.start ?? null, length: range?.length ?? null };
}

/** Of DASH, where the first of several is the beginning. */
function pieceOf({ url, rangeStart, rangeLength }: MediaSegment, place: number, all: readonly MediaSegment[]): Piece {
  return { url, start: rangeStart, length: rangeLength, isBeginning: place === 0 && all.length > 1 };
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
    if (follows)
      joined[joined.length - 1] = { ...piece, start: last.start, length: piece.length && last.length! + piece.length };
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
