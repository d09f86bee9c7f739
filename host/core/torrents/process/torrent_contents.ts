import { posix } from "node:path";
import { isSubtitleFileName } from "../../../../src/shared/subtitles/files/subtitle_file_names.ts";
import { partsOfOutsideName } from "../../../channels/allowed_paths.ts";
import { incompleteName, mediaTypeOf } from "../../../channels/folders/media_names.ts";
import type { TorrentAnswers } from "../messages.ts";
import type { ParsedTorrent } from "./library.ts";

export interface TorrentFile {
  readonly index: number;
  /** Below any folder: clean, and different from all other names of the torrent. */
  readonly path: string;
  readonly length: number;
  /** Of its first byte among the bytes of all files. */
  readonly offset: number;
  readonly isVideo: boolean;
  readonly isSubtitle: boolean;
  /** Nothing but zeros, between files that are to begin with a piece of their own. */
  readonly isPadding: boolean;
}

export interface TorrentContents {
  readonly name: string;
  readonly length: number;
  readonly pieceLength: number;
  /** SHA-1 in hexadecimal. */
  readonly hashes: readonly string[];
  readonly files: readonly TorrentFile[];
}

/** Films come in far fewer; listing more would hold up everything else for long. */
const mostFiles = 100_000;
const largestPiece = 256 * 1024 * 1024;
/** File systems take 255, and an unfinished file has a longer name. */
const longestNameBytes = 200;
const deepestFolder = 100;
/** File systems take no longer one. */
const longestPathBytes = 4096;

/** Refuses what no torrent can be, before anything is made of it. */
export function readContents(torrent: ParsedTorrent): TorrentContents {
  const { pieceLength, pieces, files, length } = torrent;
  if (files && files.length > mostFiles) throw new Error("The torrent has too many files.");
  const isSize = (value: unknown): value is number => Number.isSafeInteger(value) && (value as number) >= 0;
  if (
    !isSize(pieceLength) ||
    pieceLength < 1 ||
    pieceLength > largestPiece ||
    !isSize(length) ||
    length < 1 ||
    !files?.every((file) => isSize(file.length) && isSize(file.offset)) ||
    pieces?.length !== Math.ceil(length / pieceLength) ||
    !pieces.every((hash) => hash.length === 40)
  ) {
    throw new Error("The torrent is damaged.");
  }
  const parts = files.map(({ path }) => {
    const clean = cleanParts(path);
    // At the first one: each may be as long as all others together
    if (!canBePath(clean)) throw new Error("The torrent is damaged.");
    return clean;
  });
  const paths = distinctPaths(parts);
  const attributes = torrent.info?.files ?? [];
  return {
    name: cleanParts(torrent.name ?? "").join(" ") || torrent.infoHash,
    length,
    pieceLength,
    hashes: pieces,
    files: files.map((file, index) => {
      const path = paths[index]!;
      const isPadding = `${Buffer.from(attributes[index]?.attr ?? "")}`.includes("p");
      return {
        index,
        path,
        length: file.length,
        offset: file.offset,
        isVideo: !isPadding && mediaTypeOf(path)?.kind === "video",
        isSubtitle: !isPadding && isSubtitleFileName(path) && !/\.txt$/i.test(path),
        isPadding,
      };
    }),
  };
}

/** As the application is told of it. */
export function metadataOf(id: number, { name, files }: TorrentContents): TorrentAnswers["TorrentMetadataSignal"] {
  const shown = files.filter(({ isPadding }) => !isPadding);
  return {
    id,
    name,
    totalSize: BigInt(shown.reduce((sum, { length }) => sum + length, 0)),
    files: shown.map(({ index, path, length, isVideo, isSubtitle }) => ({
      index,
      name: path,
      length: BigInt(length),
      isVideo,
      isSubtitle,
    })),
  };
}

/** The pieces that hold bytes of a file. */
export function piecesOf(contents: TorrentContents, file: TorrentFile, start = 0, end = file.length) {
  const from = Math.floor((file.offset + start) / contents.pieceLength);
  return { from, to: Math.max(from, Math.ceil((file.offset + end) / contents.pieceLength) - 1) };
}

/** The bytes of a piece that belong to a file: where they begin in the piece and in the file. */
export function partOfPiece({ pieceLength }: TorrentContents, file: TorrentFile, index: number) {
  const start = index * pieceLength;
  const from = Math.max(start, file.offset);
  const to = Math.min(start + pieceLength, file.offset + file.length);
  return { inPiece: from - start, inFile: from - file.offset, length: Math.max(0, to - from) };
}

/** Those with bytes in a span of the torrent's, `end` not included. */
export function filesIn({ files }: TorrentContents, start: number, end: number): TorrentFile[] {
  let [first, after] = [0, files.length];
  while (first < after) {
    const middle = (first + after) >> 1;
    if (files[middle]!.offset + files[middle]!.length > start) after = middle;
    else first = middle + 1;
  }
  const found: TorrentFile[] = [];
  for (let index = first; index < files.length && files[index]!.offset < end; index++) {
    if (files[index]!.length > 0) found.push(files[index]!);
  }
  return found;
}

export function lengthOfPiece({ length, pieceLength }: TorrentContents, index: number): number {
  return Math.min(pieceLength, length - index * pieceLength);
}

/** Two files never share a path, not even on file systems that ignore case, nor with an unfinished one. */
function distinctPaths(names: readonly (readonly string[])[]): string[] {
  const files = new Set<string>();
  const folders = new Set<string>();
  const parentsOf = (path: string) => {
    const parts = path.split("/").slice(0, -1);
    return parts.map((_, index) => parts.slice(0, index + 1).join("/"));
  };
  const isFree = (path: string) => !files.has(path) && !folders.has(path);
  /** By name, how often it came: thousands may share one. */
  const counts = new Map<string, number>();
  return names.map((parts, index) => {
    let path = parts.join("/") || `${index + 1}`;
    if (parentsOf(path.toLowerCase()).some((parent) => files.has(parent))) path = parts.join("_");
    const { dir, name: stem, ext } = posix.parse(path);
    const wanted = path.toLowerCase();
    let count = counts.get(wanted) ?? 1;
    while (!isFree(path.toLowerCase()) || !isFree(incompleteName(path).toLowerCase())) {
      path = posix.join(dir, `${stem} (${++count})${ext}`);
    }
    counts.set(wanted, count);
    const key = path.toLowerCase();
    files.add(key).add(incompleteName(key));
    for (const parent of parentsOf(key)) folders.add(parent);
    return path;
  });
}

function canBePath(parts: readonly string[]): boolean {
  return parts.length <= deepestFolder + 1 && Buffer.byteLength(parts.join("/")) <= longestPathBytes;
}

function cleanParts(name: string): string[] {
  return partsOfOutsideName(name).map(shorten);
}

function shorten(name: string): string {
  const { name: stem, ext } = posix.parse(name);
  const ending = Buffer.byteLength(ext) > 20 ? "" : ext;
  const room = longestNameBytes - Buffer.byteLength(ending);
  if (Buffer.byteLength(name) <= longestNameBytes) return name;
  let short = "";
  let bytes = 0;
  for (const letter of stem) {
    bytes += Buffer.byteLength(letter);
    if (bytes > room) break;
    short += letter;
  }
  return short.trim() + ending;
}
