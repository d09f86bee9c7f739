/** What is to be played. */
export type Medium = {
  /** An http or https address, a path, a "content://" name or a file address. */
  url: string;
  headers?: Readonly<Record<string, string>>;
  /** Null: found out. */
  format?: "hls" | "dash" | "ss" | "other" | null;
  /** File extension without the dot, where the address doesn't tell. */
  extension?: string | null;
  drm?: {
    licenceUrl: string | null;
    headers?: Readonly<Record<string, string>>;
    /** JSON text: a key set, or pairs of key id and key in hexadecimal digits. */
    clearKey?: string | null;
  } | null;
};

/** `durationMs` is 0 for a live stream, width and height for sound alone. */
export type ReadyMedium = { durationMs: number; width: number; height: number };

export type AudioChoice = { index: number; label: string | null; language: string | null; selected: boolean };

export type SubtitleChoice = {
  index: number;
  label: string | null;
  language: string | null;
  codec: string | null;
  mimeType: string | null;
  /** Pictures instead of text. */
  bitmap: boolean;
  forced: boolean;
};

/** What a rendition may have at most; null: no limit. */
export type QualityLimit = { width: number | null; height: number | null; bitrate: number | null };

export type Quality = { width: number; height: number; bitrate: number; playing: boolean };
