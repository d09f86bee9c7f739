import { channelNames } from "../channel_names.ts";
import type { NativeBufferConfig } from "../native_player.ts";
import type { OpenedFile, SubtitleFile } from "./folders.ts";

/** A data source as it crosses the channel; which keys there are depends on its kind. Its headers are secret. */
export type DataSourceMap = {
  key: string | null;
  uri?: string | null;
  asset?: string | null;
  package?: string | null;
  formatHint?: "hls" | "dash" | "ss" | "other" | null;
  headers?: Readonly<Record<string, string>> | null;
  useCache?: boolean;
  /** Carried along; certificates are always verified. */
  skipSsl?: boolean | null;
  maxCacheSize?: number;
  maxCacheFileSize?: number;
  cacheKey?: string | null;
  showNotification?: boolean;
  title: string | null;
  author: string | null;
  imageUrl: string | null;
  notificationChannelName?: string | null;
  overriddenDuration?: null;
  initialPosition: number | null;
  licenseUrl?: string | null;
  certificateUrl?: string | null;
  drmHeaders?: Readonly<Record<string, string>> | null;
  activityName?: string | null;
  clearKey?: string | null;
  videoExtension?: string | null;
  disableProgramDateTimeLabel?: boolean;
  programDateTimeMinutes?: number;
  filterDolbyDecoders?: boolean;
  filterHdrDecoders?: boolean;
  decoderMode?: string;
  boostAudioProcessorLevel: number;
};

interface TrackMap {
  readonly index: number | null;
  readonly label: string | null;
  readonly language: string | null;
}

/** `selected`: it is heard; missing where the engine doesn't tell. */
export interface AudioTrackMap extends TrackMap {
  readonly selected?: boolean;
}

export interface SubtitleTrackMap extends TrackMap {
  readonly codec: string | null;
  readonly mimeType: string | null;
  readonly bitmap: boolean;
  readonly forced: boolean;
}

type Texture = { textureId: number };

/** Players in the page. Times in milliseconds. */
export type PlaybackCalls = {
  /** Once, before the first player. */
  init: { args: null; result: null };
  create: { args: Readonly<NativeBufferConfig>; result: Texture };
  /** Answers when the source is accepted; the event "initialized" tells when it is ready. */
  setDataSource: { args: Texture & { dataSource: DataSourceMap }; result: null };
  play: { args: Texture; result: null };
  pause: { args: Texture; result: null };
  setLooping: { args: Texture & { looping: false }; result: null };
  /** 0 to 1. */
  setVolume: { args: Texture & { volume: number }; result: null };
  setSpeed: { args: Texture & { speed: number }; result: null };
  seekTo: { args: Texture & { location: number }; result: null };
  position: { args: Texture; result: number | null };
  /** Since the epoch, for streams with a wall clock. */
  absolutePosition: { args: Texture; result: number | null };
  /** The most that a rendition may have; 0 and null: no limit. */
  setTrackParameters: {
    args: Texture & { width: number | null; height: number | null; bitrate: number | null };
    result: null;
  };
  getAudioTracks: { args: Texture; result: readonly AudioTrackMap[] | null };
  getSubtitleTracks: { args: Texture; result: readonly SubtitleTrackMap[] | null };
  setAudioTrack: { args: Texture & { name: string | null; index: number | null }; result: null };
  /** An empty name and -1: off. */
  setSubtitleTrack: { args: Texture & { name: string | null; index: number }; result: null };
  setSubtitleDelay: { args: Texture & { delay: number }; result: null };
  isPictureInPictureSupported: { args: Texture; result: boolean | null };
  enablePictureInPicture: {
    args: Texture & { top: number; left: number; width: number; height: number };
    result: null;
  };
  enableCast: { args: Texture; result: null };
  disableCast: { args: Texture; result: null };
  retrySource: { args: Texture; result: null };
  /** "applied", "unchanged", "unsupported", "incompatible" and a reason; anything else is a failure. */
  renewDataSource: {
    args: Texture & { url: string; headers: Readonly<Record<string, string>> | null };
    result: string;
  };
  dispose: { args: Texture; result: null };
};

/** Calls in which the user chooses something; null: nothing was chosen. */
export type ChoosingCalls = {
  pickDownloadDirectory: { args: { initialPath?: string | null }; result: { uri: string } | null };
  pickMediaFile: { args: { torrentOnly?: boolean; preferRecent?: boolean }; result: OpenedFile | null };
  pickSubtitleFile: { args: null; result: { name: string; bytes: Uint8Array } | null };
  /** Answers where it was saved. */
  saveSubtitleFile: { args: { name: string; bytes: Uint8Array }; result: string | null };
  /** The page shows the folder itself where the host has no file manager. */
  openDownloadDirectory: DiskCalls["openDownloadDirectory"];
};

/** What a standing notice says about the downloads of one kind. */
export type DownloadNotice = {
  /** How many run or wait; at 0 the notice goes. */
  active: number;
  completed: number;
  /** As text, such as "1.5 MiB/s". */
  speed: string;
  /** At most five. */
  lines: readonly string[];
};

/** Each call replaces the notice of its kind. */
export type DownloadNoticeCalls = {
  updateTorrentDownloadService: { args: DownloadNotice; result: null };
  /** `progress`: 0 to 1000, of all together. */
  updateWebDownloadService: { args: DownloadNotice & { progress: number; indeterminate: boolean }; result: null };
};

export type PlayerPageCalls = PlaybackCalls &
  ChoosingCalls &
  DownloadNoticeCalls & { setDisplayCutoutMode: { args: { fullscreen: boolean }; result: null } };

/** The folder of one download in a granted one. */
export type DownloadFolder = { directory: string; folderName: string };

export type MediaLibraryEntry = {
  uri: string;
  name: string;
  kind: "video" | "audio";
  mimeType: string;
  /** The folders above it, with a slash at the end. */
  relativePath: string;
  modifiedMs: number;
  sizeBytes: number;
  /** 0: unknown. */
  durationMs: number;
};

/** Sizes in bytes. */
export type DiskCalls = {
  /** It is made when it is missing, unless its drive may be gone: then it stays so. */
  getPublicDownloadDirectory: { args: { folderName: string }; result: string };
  clearCache: { args: Readonly<Record<string, never>>; result: null };
  /** The path may not exist yet. */
  getFreeDiskSpace: { args: { path: string }; result: number };
  /** What it takes on the disk. */
  getAllocatedPathSize: { args: { path: string }; result: number };
  /** Refused with "no_file_manager" where none opens. */
  openDownloadDirectory: { args: { path: string; folderName?: string | null }; result: null };
};

/** Downloads into folders that the user granted, each called a `directory`. Sizes in bytes. */
export type DownloadDocumentCalls = {
  hasDownloadDirectoryAccess: { args: { directory: string }; result: boolean };
  /** Null without access. `fd` names the open document to the host's other parts. */
  prepareSafDownloadTarget: {
    args: DownloadFolder & { targetFileName?: string | null; reuseIncomplete?: boolean };
    result: { fd: number; documentUri: string; treeUri: string } | null;
  };
  /** Renames; answers the new name of the document. */
  finalizeSafDownloadTarget: { args: { documentUri: string; fileName: string }; result: string };
  copyFileToSafDirectory: { args: DownloadFolder & { relativePath: string; sourcePath: string }; result: string };
  /** A size below 1 accepts any length. */
  resolveSafDownloadFile: {
    args: DownloadFolder & { fileName: string; expectedSize: number; preferredUri: string | null };
    result: string | null;
  };
  findCompletedSafDownload: {
    args: DownloadFolder;
    result: { uri: string; fileName: string; sizeBytes: number; subtitles: readonly SubtitleFile[] } | null;
  };
  /** Answers what became free. */
  deleteSafTorrentDownload: { args: DownloadFolder; result: number };
  getSafManagedDownloadSize: { args: { directory: string }; result: number };
  /** `keep`: names of folders that are still written to. */
  clearSafManagedDownloads: { args: { directory: string; keep?: readonly string[] }; result: number };
};

/** The media in the folders that the user approved for the library. */
export type MediaLibraryCalls = {
  queryMediaLibrary: { args: null; result: readonly MediaLibraryEntry[] };
  /** `uri`: of the medium, or of a folder that holds it; there `name` tells which medium is meant. */
  discoverMediaSubtitles: { args: { uri: string; name: string }; result: readonly SubtitleFile[] };
  /** Answers where it was saved. */
  saveSubtitleBesideMedia: { args: { mediaUri: string; fileName: string; content: string }; result: string };
};

export type PlayerHostCalls = DiskCalls & DownloadDocumentCalls & MediaLibraryCalls;

/** Buttons of the notices about downloads: "pauseAll" or "stopAll". */
export type PlayerNoticeCalls = {
  torrentDownloadAction: { args: string; result: null };
  webDownloadAction: { args: string; result: null };
};

/** The stream of what happens in one player. */
export function videoEventsOf(textureId: number) {
  return `${channelNames.player}/videoEvents${textureId}` as const;
}
export type VideoEventsName = ReturnType<typeof videoEventsOf>;

/** What the device decodes of a format; the maxima are 0 when it decodes none of it. */
export type DecoderShortage = {
  codec: string;
  width: number;
  height: number;
  hardwareMaxWidth: number;
  hardwareMaxHeight: number;
  resolutionExceedsHardware: boolean;
};

/** "play", "pause" and "seek" come from outside the application, such as from media keys. */
export type PlayerEvent =
  | {
      event:
        | "completed"
        | "bufferingStart"
        | "bufferingEnd"
        | "play"
        | "pause"
        | "pipStart"
        | "pipStop"
        | "sourceAuthFailure";
    }
  | { event: "initialized"; duration: number; width: number; height: number }
  | { event: "bufferingUpdate"; values: readonly (readonly [start: number, end: number])[] }
  | { event: "seek"; position: number }
  | { event: "subtitle"; texts: readonly string[]; images: readonly Uint8Array[] }
  | ({ event: "hardwareDecoderUnsupported" } & DecoderShortage);
/** With the key of the data source that it belongs to. */
export type KeyedPlayerEvent = PlayerEvent & { key: string | null };
