import { integerOr, objectOrEmpty, textOr } from "./json/value_or_default.ts";

const torrentProgressStates = [
  "unknown",
  "resolvingMetadata",
  "initializing",
  "buffering",
  "ready",
  "preparingEngineSwitch",
  "engineSwitchReady",
  "stopped",
] as const;
export type TarvixTorrentProgressState = (typeof torrentProgressStates)[number];

const torrentSubtitleStates = ["detected", "downloading", "available", "failed"] as const;
export type TarvixTorrentSubtitleState = (typeof torrentSubtitleStates)[number];

/** How far the file that is to play has come. Sizes in bytes. */
export interface TarvixTorrentProgress {
  readonly state: TarvixTorrentProgressState;
  /** 0 to 1, of the initial buffer. */
  readonly progress: number;
  readonly downloadSpeedBytes: number;
  readonly initialBufferBytes: number;
  readonly fileName: string;
  readonly connectedSeeders: number;
  readonly connectedLeechers: number;
  readonly knownPeers: number;
}

export type TarvixTorrentPeerStats = Pick<
  TarvixTorrentProgress,
  "connectedSeeders" | "connectedLeechers" | "knownPeers" | "downloadSpeedBytes"
>;

export const noTorrentPeers: TarvixTorrentPeerStats = {
  connectedSeeders: 0,
  connectedLeechers: 0,
  knownPeers: 0,
  downloadSpeedBytes: 0,
};

/** A subtitle file inside a torrent. */
export interface TarvixTorrentSubtitle {
  readonly fileIndex: number;
  /** Its name, with the folders where others have the same. */
  readonly label: string;
  /** Empty when unknown. */
  readonly language: string;
  readonly format: string;
  /** Empty until it is there. */
  readonly path: string;
  readonly state: TarvixTorrentSubtitleState;
  /** 0 to 1. */
  readonly progress: number;
  /** Named like another video of the torrent than the one that plays. */
  readonly isOfOtherVideo: boolean;
  /** To show unless the viewer chooses. */
  readonly isDefault: boolean;
}

/** The whole copy of the file that plays. */
export interface TarvixTorrentDownloadStatus {
  readonly sourceUrl: string;
  readonly generation: number;
  /** "complete", "finalizing", "insufficientSpace", "cacheInsufficientSpace", "failed: " and a reason, or another. */
  readonly state: string;
  /** Without enough space: what is available. */
  readonly downloadedBytes: number;
  /** Without enough space: what is needed. */
  readonly totalBytes: number;
  readonly path: string | null;
}

export interface TarvixTorrentFile {
  /** -1 when unknown. */
  readonly index: number;
  readonly name: string;
  readonly length: number;
  readonly isVideo: boolean;
  readonly isSubtitle: boolean;
}

/** Without its folders. */
export function fileNameOfPath(name: string): string {
  return name.split(/[\\/]/).at(-1)!;
}

/** The folders of each file, but for those that hold them all; empty for a file right in the last of these. */
export function foldersApart(files: readonly Pick<TarvixTorrentFile, "name">[]): string[] {
  const paths = files.map(({ name }) => name.split(/[\\/]/).slice(0, -1));
  const [first = []] = paths;
  const parting = first.findIndex((folder, depth) => paths.some((path) => path[depth] !== folder));
  return paths.map((path) => path.slice(parting < 0 ? first.length : parting).join("/"));
}

export interface TarvixTorrentMetadata {
  readonly name: string;
  readonly totalSize: number;
  readonly files: readonly TarvixTorrentFile[];
}

export function torrentProgressStateOf(text: string): TarvixTorrentProgressState {
  return torrentProgressStates.find((state) => state === text) ?? "unknown";
}

export function torrentSubtitleStateOf(text: string): TarvixTorrentSubtitleState {
  return torrentSubtitleStates.find((state) => state === text) ?? "detected";
}

export function bufferedBytes({ initialBufferBytes, progress }: TarvixTorrentProgress): number {
  return Math.round(initialBufferBytes * progress);
}

/** As the parameters of the player's event. */
export function torrentProgressToMap(progress: TarvixTorrentProgress) {
  return { ...progress, bufferedBytes: bufferedBytes(progress) };
}

export function isSubtitleReady({ state, path }: TarvixTorrentSubtitle): boolean {
  return state === "available" && path !== "";
}

/** 0 to 1. */
export function progressFraction({ downloadedBytes, totalBytes }: TarvixTorrentDownloadStatus): number {
  return totalBytes < 1 ? 0 : Math.min(1, Math.max(0, downloadedBytes / totalBytes));
}

/** The film has no room, or its whole copy couldn't be kept. */
export function isStorageFault({ state }: TarvixTorrentDownloadStatus): boolean {
  return state === "insufficientSpace" || state === "cacheInsufficientSpace" || state.startsWith("failed:");
}

/** Those that can be chosen and played. */
export function videoFiles({ files }: TarvixTorrentMetadata): TarvixTorrentFile[] {
  return files.filter(({ isVideo, index, name }) => isVideo && index >= 0 && name !== "");
}

export function torrentFileFromMap(map: unknown): TarvixTorrentFile {
  const { index, name, length, isVideo, isSubtitle } = objectOrEmpty(map);
  return {
    index: integerOr(index, -1),
    name: textOr(name, ""),
    length: integerOr(length, 0),
    isVideo: isVideo === true,
    isSubtitle: isSubtitle === true,
  };
}
