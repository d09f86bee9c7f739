// What the application and the full-screen player tell each other over their channel. Colours are 32-bit ARGB.

export type NativeBufferConfig = {
  minBufferMs: number;
  maxBufferMs: number;
  bufferForPlaybackMs: number;
  bufferForPlaybackAfterRebufferMs: number;
  maxBufferBytes: number;
};

export type NativeSubtitleEntry = {
  uri: string;
  language: string | null;
  label: string | null;
  mimeType: string | null;
  selectedByDefault: boolean;
  /** Named like another video than the one that plays, so that only the viewer chooses it. */
  isOfOtherVideo?: boolean;
};

/** Under which names a player remembers what was chosen for a medium. */
export type RememberedSource = {
  readonly type: "file" | "network" | "memory" | "torrent";
  readonly url: string;
  /** Nothing is remembered of a live stream. */
  readonly liveStream: boolean;
  /** What its progress and choices are remembered under, in place of its address. */
  readonly memoryKey: string | null;
  /** Names the film or series, whatever its source or episode; null when it isn't known. */
  readonly titleKey: string | null;
  /** The chosen sound holds for other titles too. */
  readonly rememberAudio: boolean;
};

/** What opens the player or gives it another medium. */
export type NativePlayerLaunch = {
  uri: string;
  title: string;
  subtitle: string | null;
  headers: Record<string, string>;
  formatHint: "hls" | "dash" | null;
  startPositionMs: number;
  skipSsl: boolean;
  buffer: NativeBufferConfig;
  subtitles: NativeSubtitleEntry[];
  accent: number[];
  hasSources: boolean;
  hasEpisodes: boolean;
  hasPreviousEpisode: boolean;
  hasNextEpisode: boolean;
  /** Labels, in the order of the title's options. */
  sources: string[];
  /** -1: none. */
  currentSource: number;
  /** The application decides on sources, episodes, failures and closing; the player's buttons only ask for it. */
  managed: boolean;
  subtitleSize: number | null;
  subtitleColor: number | null;
  /** Code and name of each language, with a vertical bar between them. */
  translateLanguages: string[];
  torrent: boolean;
  hasTorrentFiles: boolean;
  artwork: string | null;
  /** Play on while the application is in the background. */
  background: boolean;
  drmLicenseUrl: string | null;
  drmHeaders: Record<string, string>;
  scale: string;
  volumeBoost: number;
  /** Forced where a stream has several. */
  quality: "auto" | "low" | "medium" | "high";
  preferredAudioLanguages: string[];
  rememberAudio: boolean;
  embeddedSubtitles: boolean;
  /** Keep what plays and ignore `uri`. */
  adopt: boolean;
  memory: RememberedSource;
};

export type NativePlayerStatus = {
  phase: "none" | "switching" | "failed";
  message?: string | null;
  detail?: string | null;
};

export type NativeTorrentStats = {
  seeders: number;
  leechers: number;
  known: number;
  speedBytes: number;
  /** 0: not known yet. */
  fileBytes: number;
  totalBytes: number;
};

export type NativeCommandName =
  | "back"
  | "retry"
  | "pickSource"
  | "minimize"
  | "episodes"
  | "previousEpisode"
  | "nextEpisode"
  | "torrentFiles"
  | "translate"
  | "expand";

/** What the player tells the application. */
export type NativePlayerReport =
  | { type: "initialized"; durationMs: number; width: number; height: number }
  | { type: "buffering"; on: boolean }
  | { type: "progress"; positionMs: number; durationMs: number; bufferedMs: number }
  | { type: "error"; code: number; name: string; message: string; httpStatus?: number }
  | { type: "authFailure"; code: number }
  | { type: "ended" }
  | { type: "subtitleStyle"; size: number; color: number }
  | { type: "mini"; showing: boolean }
  | { type: "closed"; positionMs: number; durationMs: number }
  | { type: "command"; name: NativeCommandName; index?: number; language?: string; label?: string; content?: string };
